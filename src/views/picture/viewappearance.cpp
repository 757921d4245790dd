/*
 * Copies stored settings into the bitmap view, its scrolling widget and the host. The settings
 * hold plain numbers from the user's choices, and the small helpers turn these into the ratios,
 * modes and bits that the view takes, with a fallback for numbers out of range. applyViewSettings
 * does the whole job by way of the other functions, which can also be called alone for a part of
 * it.
 */
#include "views/picture/viewappearance.h"

#include "core/viewsettings.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"
#include "views/picture/myview.h"

static double pixelAspectRatio(int choice)
{
    static const double ratios[] = { 1.0, 0.91, 0.95, 1.09, 1.2, 1.46, 1.9, 2.0, 1.33, 1.5 };
    // The cast turns a negative choice into a huge number, so one comparison covers both ends.
    // Choice 4 gives 1.2, while -1 and 10 give 1.0.
    return uint(choice) < std::size(ratios) ? ratios[choice] : 1.0;
}

static int keyMode(int setting)
{
    // Both 1 and 3 hand the keys on as signals, 2 scrolls when possible, and all other numbers
    // scroll.
    if (setting == 1 || setting == 3)
        return MyBitmapWidget::KeySignals;
    return setting == 2 ? MyBitmapWidget::KeyScrollsWhenPossible : MyBitmapWidget::KeyScrolls;
}

static void applyCanvas(MyBitmapView *view, const ViewSettings &settings)
{
    view->setUseChecker(settings.useChecker);
    view->setCheckerboard(settings.checkerColor1, settings.checkerColor2, settings.checkBoardSize);
    view->setBorderLine(settings.useBorderLine, settings.borderLineColor);
    // A feature that is off is set to its neutral value, not skipped, so that switching it off
    // undoes what was applied before.
    view->setGamma(settings.useGamma ? settings.gamma : 1);
    view->setDisplaySharpen(settings.useSharpen ? settings.sharpen : 0);
    view->setGuideLines(settings.selectionGrid);
    view->setUseAnimation(settings.useAnimation);
    view->setNavigatorVisible(settings.usePan);
}

void applyZoomSettings(MyBitmapView *view, const ViewSettings &settings)
{
    if (settings.useZoom)
        view->setZoomLevelsFixed(settings.zoomFixed);
    else
        view->setZoomLevelsRelative(settings.zoomRelative);
    view->setZoomFilters(settings.outZoomFilter, settings.inZoomFilter);
    view->setAdjustZoomDpi(settings.adjustZoomDpi);
    view->setPixelAspectRatio(pixelAspectRatio(settings.ratio));
}

// The settings number the button actions, the view gives each a bit.
static int viewAction(int storedAction)
{
    // The first two are swapped: stored action 0 becomes 2, and 1 becomes 1. Numbers outside the
    // table give 0, which has no bit set.
    static const int codes[] = { 2, 1, 4, 8, 16 };
    return storedAction >= 0 && storedAction < int(std::size(codes)) ? codes[storedAction] : 0;
}

void applyMouseActions(MyBitmapView *view, const ViewSettings &settings)
{
    // The slot is the position in this list: 0 to 3 for the left button, 4 for the middle one, 5
    // to 8 for the right one. For left and right the order is plain, Ctrl, Alt, Shift. Changing
    // the order would bind actions to other buttons.
    int slot = 0;
    for (int action : { settings.lButtonAction, settings.lButtonCtrlAction, settings.lButtonAltAction,
             settings.lButtonShiftAction, settings.mButtonAction, settings.rButtonAction, settings.rButtonCtrlAction,
             settings.rButtonAltAction, settings.rButtonShiftAction })
        view->setButtonAction(slot++, viewAction(action));

    const auto setWheel = [view](Qt::KeyboardModifier modifier, int action) {
        // Only 0, 1 and 2 are passed on as they are; other numbers become -1.
        view->setWheelAction(modifier, action >= 0 && action <= 2 ? action : -1);
    };
    setWheel(Qt::NoModifier, settings.wheelAction);
    setWheel(Qt::ControlModifier, settings.wheelCtrlAction);
    setWheel(Qt::AltModifier, settings.wheelAltAction);
    setWheel(Qt::ShiftModifier, settings.wheelShiftAction);
}

void applyScreenSettings(MyView *host, const ViewSettings &settings, bool fullScreen)
{
    host->bitmapView()->setBackgroundColor(fullScreen ? settings.fullBackColor : settings.backColor);
    // The pointer is hidden only in full screen. The call is made for a window too, which switches
    // the hiding off on the way back.
    host->bitmapView()->setAutoHideCursor(fullScreen && settings.fullHideMouse, 1500);
    host->bitmapWidget()->setScrollBarsHidden(fullScreen ? settings.full2HideSB : settings.hideScrollbar);
}

void applyViewSettings(MyView *host, const ViewSettings &settings, bool fullScreen, bool toolOpen)
{
    MyBitmapView *view = host->bitmapView();
    if (!toolOpen) {
        // Has to be read before the flags are set, since setting them drops the selection.
        const QRect selected = view->selectionRect();
        // Only the two info displays survive from the old flags. The rest are built anew from the
        // settings.
        const int kept = view->interactionFlags() & (MyBitmapView::PixelInfoShown | MyBitmapView::InfoShown);
        view->setInteractionFlags(kept | MyBitmapView::RectangleDrags
            | (settings.highlightSelection ? MyBitmapView::ShadeOutsideSelection : 0));
        // The flags of a view without a tool drop it.
        if (!selected.isEmpty())
            view->setSelection(selected);
    }
    // From here on everything is applied whether a tool is open or not.
    applyScreenSettings(host, settings, fullScreen);
    applyCanvas(view, settings);
    view->setIgnoreDevicePixelRatio(settings.hdpiPixel);
    applyZoomSettings(view, settings);
    applyMouseActions(view, settings);

    host->setResetPosition(settings.resetXY);
    host->setPlaybarVisible(settings.videoPlaybar);
    host->setAutoPlay(settings.autoPlay);
    host->setLoopVideo(settings.loopVideo);
    host->setScrollStep(settings.scrollbarValue);
    host->bitmapWidget()->horizontalKeyMode = keyMode(settings.lKeyLR);
    host->bitmapWidget()->verticalKeyMode = keyMode(settings.lKeyUD);
    host->bitmapWidget()->keyScrollStep = settings.keyScrollSpeed;
}
