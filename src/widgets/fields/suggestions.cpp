#include "widgets/fields/suggestions.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QKeyEvent>

namespace {

class EnterFilter : public QObject {
public:
    explicit EnterFilter(QCompleter *completer)
        : QObject(completer)
        , completer(completer)
    {
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || completer->popup()->currentIndex().isValid())
            return false;
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key != Qt::Key_Return && key != Qt::Key_Enter)
            return false;
        completer->popup()->hide();
        QApplication::sendEvent(completer->widget(), event);
        return true;
    }

private:
    QCompleter *completer;
};

} // namespace

void letEnterThrough(QCompleter *completer)
{
    completer->popup()->installEventFilter(new EnterFilter(completer));
}
