/*
 * Adjusts finished forms: one function moves widgets to the end of their window's Tab order, the
 * other gives the fields of each form layout a common minimum width.
 */
#include "app/widgets/forms.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QFormLayout>

// The list must not be empty, and its parts must share one window. With the order A, B, C, D and B
// inside the only part, the result is A, C, D, B.
void moveToEndOfTabOrder(const QWidgetList &parts)
{
    QWidget *window = parts.first()->window();
    // The stops are collected first, because setTabOrder() changes the ring that the loop walks.
    QWidgetList stops;
    for (const QWidget *part : parts) {
        for (QWidget *stop = window->nextInFocusChain(); stop != window; stop = stop->nextInFocusChain()) {
            if (stop->focusPolicy() != Qt::NoFocus && part->isAncestorOf(stop))
                stops << stop;
        }
    }
    // The order is a ring. Without a second marker, what comes first would count as being behind the end already.
    QWidget end(window), beyond(window);
    // setTabOrder() ignores widgets that take no focus, so the marker needs a policy.
    end.setFocusPolicy(Qt::TabFocus);
    beyond.setFocusPolicy(Qt::TabFocus);
    QWidget *previous = &end;
    for (QWidget *stop : qAsConst(stops))
        QWidget::setTabOrder(std::exchange(previous, stop), stop);
}

void alignFields(const QWidget *form)
{
    for (const QFormLayout *layout : form->findChildren<QFormLayout *>()) {
        QWidgetList fields;
        int widest = 0;
        for (int row = 0; row < layout->rowCount(); ++row) {
            QLayoutItem *item = layout->itemAt(row, QFormLayout::FieldRole);
            QWidget *field = item ? item->widget() : nullptr;
            if (qobject_cast<QComboBox *>(field) || qobject_cast<QAbstractSpinBox *>(field)) {
                fields << field;
                widest = std::max(widest, field->sizeHint().width());
            }
        }
        // Hints of 80 and 120 give both fields a minimum of 120; a larger minimum that was already
        // set stays.
        for (QWidget *field : qAsConst(fields))
            field->setMinimumWidth(std::max(widest, field->minimumWidth()));
    }
}
