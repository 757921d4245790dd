#include "widgets/opendialogs.h"

#include <QApplication>
#include <QTimer>

bool isDialogOrMenuOpen()
{
    return QApplication::activeModalWidget() || QApplication::activePopupWidget();
}

void afterDialogsAndMenus(QObject *context, const std::function<void()> &work)
{
    constexpr int pollDelay = 200;
    QTimer::singleShot(isDialogOrMenuOpen() ? pollDelay : 0, context, [context, work] {
        if (isDialogOrMenuOpen())
            afterDialogsAndMenus(context, work);
        else
            work();
    });
}
