/*
 * Puts one event filter, owned by the form, on its controls that react to the wheel.
 */
#include "core/wheelguard.h"

#include <QAbstractSlider>
#include <QAbstractSpinBox>

namespace {

class WheelGuard : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject *control, QEvent *event) override
    {
        if (event->type() != QEvent::Wheel || static_cast<QWidget *>(control)->hasFocus())
            return false;
        // Returning true keeps the event from the control; being ignored, it goes on to the
        // parent, which can scroll.
        event->ignore();
        return true;
    }
};

} // namespace

void guardFromWheel(QWidget *form)
{
    auto *guard = new WheelGuard(form);
    for (QWidget *control : form->findChildren<QWidget *>()) {
        // Scroll bars are sliders too, but take no focus by default, and so keep working.
        const bool takesWheel = qobject_cast<QAbstractSpinBox *>(control) || qobject_cast<QComboBox *>(control)
            || (qobject_cast<QAbstractSlider *>(control) && control->focusPolicy() != Qt::NoFocus);
        if (!takesWheel)
            continue;
        // Unlike WheelFocus, this doesn't let the wheel itself give the focus.
        control->setFocusPolicy(Qt::StrongFocus);
        control->installEventFilter(guard);
    }
}
