#include "widgets/forms.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QFormLayout>

static void moveToEnd(QWidget *stop)
{
    // The order is a ring. Without a second marker, what comes first would count as being behind the end already.
    QWidget end(stop->window()), beyond(stop->window());
    end.setFocusPolicy(Qt::TabFocus);
    beyond.setFocusPolicy(Qt::TabFocus);
    QWidget::setTabOrder(&end, stop);
}

void moveToEndOfTabOrder(const QWidgetList &parts)
{
    QWidget *window = parts.first()->window();
    QWidgetList stops;
    for (const QWidget *part : parts) {
        for (QWidget *stop = window->nextInFocusChain(); stop != window; stop = stop->nextInFocusChain()) {
            if (part->isAncestorOf(stop))
                stops << stop;
        }
    }
    for (QWidget *stop : qAsConst(stops)) {
        // The toolkit moves only what takes the focus itself. A button box that stayed behind would still hand the
        // focus to its buttons from there, past everything in between.
        QWidget *const proxy = stop->focusProxy();
        const Qt::FocusPolicy policy = stop->focusPolicy();
        stop->setFocusProxy(nullptr);
        stop->setFocusPolicy(Qt::TabFocus);
        moveToEnd(stop);
        stop->setFocusPolicy(policy);
        stop->setFocusProxy(proxy);
    }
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
        for (QWidget *field : qAsConst(fields))
            field->setMinimumWidth(std::max(widest, field->minimumWidth()));
    }
}
