#include "tools/actions/dlgconvertpanel.h"

#include <QAbstractSlider>
#include <QAbstractSpinBox>

bool DlgConvertPanel::event(QEvent *event)
{
    if (event->type() == QEvent::Polish) {
        for (QWidget *control : findChildren<QWidget *>()) {
            const bool takesWheel = qobject_cast<QAbstractSpinBox *>(control) || qobject_cast<QComboBox *>(control)
                || (qobject_cast<QAbstractSlider *>(control) && control->focusPolicy() != Qt::NoFocus);
            if (!takesWheel)
                continue;
            control->setFocusPolicy(Qt::StrongFocus);
            control->installEventFilter(this);
        }
    }
    return QWidget::event(event);
}

bool DlgConvertPanel::eventFilter(QObject *control, QEvent *event)
{
    if (event->type() != QEvent::Wheel || static_cast<QWidget *>(control)->hasFocus())
        return QWidget::eventFilter(control, event);
    event->ignore();
    return true;
}

#include "moc_dlgconvertpanel.cpp"
