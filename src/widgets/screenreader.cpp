#include "widgets/screenreader.h"

#include <QAbstractItemView>
#include <QAccessible>

static QAccessible::UpdateHandler nextHandler = nullptr; // the desktop's

static void report(QAccessibleEvent *event);

static void passOn(QAccessibleEvent *event)
{
    QAccessible::installUpdateHandler(nextHandler);
    QAccessible::updateAccessibility(event);
    QAccessible::installUpdateHandler(report);
}

static bool isAboutRows(QAccessible::Event event)
{
    return event == QAccessible::Focus || event == QAccessible::Selection || event == QAccessible::SelectionAdd
        || event == QAccessible::SelectionRemove;
}

// The toolkit takes each new current row for the focus, wherever that is, and names none when a list gets the focus.
static void report(QAccessibleEvent *event)
{
    const auto *view = qobject_cast<QAbstractItemView *>(event->object());
    if (event->type() == QAccessible::TableModelChanged || (view && isAboutRows(event->type()) && !view->hasFocus()))
        return; // the first is for the table alone, which has it by now
    if (view && event->type() == QAccessible::Focus && event->child() < 0 && view->currentIndex().isValid()) {
        const QPoint place = view->viewport()->mapToGlobal(view->visualRect(view->currentIndex()).center());
        if (QAccessibleInterface *row = event->accessibleInterface()->childAt(place.x(), place.y())) {
            QAccessibleEvent current(row, QAccessible::Focus);
            return passOn(&current);
        }
    }
    passOn(event);
}

void serveScreenReaders()
{
    nextHandler = QAccessible::installUpdateHandler(report);
}

void setSpokenName(QWidget *widget, const QString &name)
{
    if (name == widget->accessibleName())
        return;
    widget->setAccessibleName(name);
    if (!QAccessible::isActive() || !widget->hasFocus())
        return;
    // Readers speak of what gets the focus, not of what has it and changes its name. So to them it becomes another
    // thing, with another number than before, which the placeholder sees to.
    QWidget placeholder;
    QAccessible::queryAccessibleInterface(&placeholder);
    QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(QAccessible::queryAccessibleInterface(widget)));
    QAccessibleEvent focus(widget, QAccessible::Focus);
    QAccessible::updateAccessibility(&focus);
}
