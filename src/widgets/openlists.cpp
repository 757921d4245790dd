#include "widgets/openlists.h"

#include <QApplication>
#include <QKeyEvent>

namespace {

// A combo box closes its list as soon as it is asked whether it takes the key, and doesn't say yes. With the list gone,
// the key would be the window's: a tool with the text in it, or a whole tab, would go, too.
class EscapeKeeper : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::ShortcutOverride && QApplication::activePopupWidget()
            && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
            event->accept();
        return false;
    }
};

} // namespace

void keepEscapeForOpenLists()
{
    qApp->installEventFilter(new EscapeKeeper(qApp));
}
