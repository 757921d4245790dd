/*
 * Hands the stored mouse and wheel actions to a picture view.
 */
#include "core/viewsettings.h"

#include "views/picture/mybitmapview.h"

// The settings number the button actions, the view gives each a bit.
static int viewAction(int storedAction)
{
    // The stored number is the index: 0 gives 2, 1 gives 1, 3 gives 8. Anything outside, such as
    // -1, gives 0.
    static const int codes[] = { 2, 1, 4, 8, 16 };
    return storedAction >= 0 && storedAction < int(std::size(codes)) ? codes[storedAction] : 0;
}

void ViewSettings::applyTo(MyBitmapView *view) const
{
    // A slot is a place in this list, from 0 to 8, so the order has to be the one the view
    // expects.
    int slot = 0;
    for (int action : { lButtonAction, lButtonCtrlAction, lButtonAltAction, lButtonShiftAction, mButtonAction,
             rButtonAction, rButtonCtrlAction, rButtonAltAction, rButtonShiftAction })
        view->setButtonAction(slot++, viewAction(action));

    const auto setWheel = [view](Qt::KeyboardModifier modifier, int action) {
        view->setWheelAction(modifier, action >= 0 && action <= 2 ? action : -1);
    };
    setWheel(Qt::NoModifier, wheelAction);
    setWheel(Qt::ControlModifier, wheelCtrlAction);
    setWheel(Qt::AltModifier, wheelAltAction);
    setWheel(Qt::ShiftModifier, wheelShiftAction);
}
