/*
 * Loads and saves the viewer's settings through one list of fields. Loading goes in layers, and
 * their order matters: the defaults, then the print unit usual in the country, then what is
 * stored, and last the corrections for settings of older versions. Saving runs the same list the
 * other way, on a copy.
 */
#include "core/viewsettings.h"

#include "core/appsettings.h"
#include "core/fileviewsettings.h"
#include "core/settingsfields.h"

#include <QLocale>

// In the user's country
static int usualPrintSizeUnit()
{
    const QLocale locale = QLocale::system();
    // Gives 1, centimetres, for a metric country and 0, inches, for others. The C locale names no
    // country, so it is left at inches whatever measurement system it reports.
    return locale.language() != QLocale::C && locale.measurementSystem() == QLocale::MetricSystem ? 1 : 0;
}

// A member that has no line here is neither loaded nor saved, and starts from its default each
// time. The strings are the stored keys, so they have to stay as they are even if a member is
// renamed.
static void listFields(QSettings &settings, SettingsFields::Direction direction, ViewSettings &s)
{
    SettingsFields f(settings, direction, "Viewer");
    f.field("fit", s.fit);
    f.field("defaultFit", s.defaultFit);
    f.field("fullscreenFit", s.fullscreenFit);
    f.field("defaultFullscreenFit", s.defaultFullscreenFit);
    f.field("resetFit", s.resetFit);
    f.field("resetXY", s.resetXY);
    f.field("lockZoom", s.lockZoom);
    f.field("lockZoomFlag", s.lockZoomFlag);
    f.field("adjustZoomDpi", s.adjustZoomDpi);
    f.field("hdpiPixel", s.hdpiPixel);
    f.field("ratio", s.ratio);
    f.field("useZoom", s.useZoom);
    f.field("zoomFixed", s.zoomFixed);
    f.field("zoomRelative", s.zoomRelative);
    // For settings from before 1.4.5, load() replaces both filters after this list has run.
    f.field("outZoomFilter", s.outZoomFilter);
    f.field("inZoomFilter", s.inZoomFilter);
    f.field("prevSize", s.prevSize);
    f.field("useAnimation", s.useAnimation);
    f.field("iconSnapshot", s.iconSnapshot);
    f.field("backColor", s.backColor);
    // Its default is a copy of backColor's default, made before anything is read. A stored
    // backColor therefore doesn't carry over to full screen.
    f.field("fullBackColor", s.fullBackColor);
    f.field("useChecker", s.useChecker);
    f.color("checkerColor1", s.checkerColor1, true);
    f.color("checkerColor2", s.checkerColor2, true);
    f.field("checkBoardSize", s.checkBoardSize);
    f.field("useBorderLine", s.useBorderLine);
    f.color("borderLineColor", s.borderLineColor);
    f.field("useGamma", s.useGamma);
    f.field("gamma", s.gamma);
    f.field("useSharpen", s.useSharpen);
    f.field("sharpen", s.sharpen);
    f.field("highlightSelection", s.highlightSelection);
    f.field("selectionGrid", s.selectionGrid);
    f.field("cropType", s.cropType);
    f.field("usePan", s.usePan);
    f.field("panSize", s.panSize);
    f.field("showRating", s.showRating);
    f.field("hideScrollbar", s.hideScrollbar);
    f.field("scrollbarValue", s.scrollbarValue);
    f.readOnly("keyScrollSpeed", s.keyScrollSpeed);
    f.field("useAlpha", s.useAlpha);
    f.field("showRegion", s.showRegion);
    f.color("clearColor", s.clearColor);
    f.field("savedSelection", s.savedSelection);
    f.field("pasteKeepRatio", s.pasteKeepRatio);
    f.field("full2Monitor", s.full2Monitor);
    f.field("full2HideTB", s.full2HideTB);
    f.field("full2HideSB", s.full2HideSB);
    f.field("fullFloatView", s.fullFloatView);
    f.field("fullHideMouse", s.fullHideMouse);
    f.field("usePlaybar", s.usePlaybar);
    f.field("useInfo", s.useInfo);
    f.field("infoOnlyFullscreen", s.infoOnlyFullscreen);
    f.field("infoTemplate", s.infoTemplate);
    f.field("infoHTMLTags", s.infoHTMLTags);
    f.field("infoStretch", s.infoStretch);
    f.color("infoColor", s.infoColor);
    f.color("infoBackColor", s.infoBackColor);
    f.field("infoOpacity", s.infoOpacity);
    f.field("infoFont", s.infoFont);
    f.field("infoPosition", s.infoPosition);
    f.field("titleTemplate", s.titleTemplate);
    f.field("statusBar", s.statusBar);
    f.field("toolBar", s.toolBar);
    f.field("statusBarFlags", s.statusBarFlags);
    f.field("statusBarDate", s.statusBarDate);
    f.readOnly("statusLeftInfo", s.statusLeftInfo);
    // When loading, s already holds the unit of the user's country here, not the 0 from the
    // header.
    f.field("printSizeUnit", s.printSizeUnit);
    f.readOnly("maxCharsFilename", s.maxCharsFilename);
    f.field("lKeyLR", s.lKeyLR);
    f.field("lKeyUD", s.lKeyUD);
    f.field("spaceKey", s.spaceKey);
    // These are the settings' own action numbers. applyTo() translates them for the view, so the
    // view's codes can change without touching what is stored.
    f.field("lButtonAction", s.lButtonAction);
    f.field("lButtonCtrlAction", s.lButtonCtrlAction);
    f.field("lButtonAltAction", s.lButtonAltAction);
    f.field("lButtonShiftAction", s.lButtonShiftAction);
    f.field("mButtonAction", s.mButtonAction);
    f.field("rButtonAction", s.rButtonAction);
    f.field("rButtonCtrlAction", s.rButtonCtrlAction);
    f.field("rButtonAltAction", s.rButtonAltAction);
    f.field("rButtonShiftAction", s.rButtonShiftAction);
    // Not checked against a range here; applyTo() turns whatever isn't 0 to 2 into -1.
    f.field("wheelAction", s.wheelAction);
    f.field("wheelCtrlAction", s.wheelCtrlAction);
    f.field("wheelAltAction", s.wheelAltAction);
    f.field("wheelShiftAction", s.wheelShiftAction);
    f.field("useCustomFilter", s.useCustomFilter);
    f.field("viewFilter", s.viewFilter);
    f.field("loop", s.loop);
    f.field("readAhead", s.readAhead);
    f.field("cacheBehind", s.cacheBehind);
    f.field("slideDelay", s.slideDelay);
    f.field("slideDir", s.slideDir);
    f.field("autoPlay", s.autoPlay);
    f.field("loopVideo", s.loopVideo);
    f.field("videoPlaybar", s.videoPlaybar);
    f.field("audioVolume", s.audioVolume);
    f.readOnly("delayedNav", s.delayedNav);
    f.readOnly("scanFiles", s.scanFiles);
    f.readOnly("dirtyWhenDisappear", s.dirtyWhenDisappear);
    f.field("defaultFormat", s.defaultFormat);
    f.field("newPictureFormat", s.newPictureFormat);
    f.field("saveFolder", s.saveFolder);
    f.field("saveUseOrg", s.saveUseOrg);
    f.field("saveasUseFormat", s.saveasUseFormat);
    f.field("saveCopy", s.saveCopy);
    f.field("multipleView", s.multipleView);
    f.field("maxViewTab", s.maxViewTab);
    f.field("hideTab1", s.hideTab1);
    f.field("histoState", s.histoState);
    f.field("autoHidePanelWidth", s.autoHidePanelWidth);
    f.field("autoHidePanelFlags", s.autoHidePanelFlags);
}

// Before 1.4.5 one filter was stored, and in which direction it was used.
static void readOldZoomFilters(const QSettings &settings, ViewSettings &view)
{
    // The keys carry their group, so this has to run outside any group. With neither key stored,
    // quality 1 and filter 0 give 0 for zooming out and -1 for zooming in, the same as the
    // defaults of the two members.
    const int quality = settings.value("Viewer/zoomQuality", 1).toInt();
    const int filter = settings.value("Viewer/resizeFilter", 0).toInt();
    // Quality 1 used the filter only for zooming out, 2 only for zooming in, and 3 for zooming in
    // with bilinear for zooming out; any other value means none. So filter 4 with quality 3 gives
    // 0 out and 4 in.
    view.outZoomFilter = quality == 1 ? filter : quality == 3 ? 0 : -1;
    view.inZoomFilter = quality == 2 || quality == 3 ? filter : -1;
}

void ViewSettings::load(QSettings &settings)
{
    *this = ViewSettings();
    // Has to come after the reset, which would undo it, and before the reading, so that a unit the
    // user has chosen replaces it.
    printSizeUnit = usualPrintSizeUnit();
    listFields(settings, SettingsFields::Load, *this);

    const AppSettings *app = AppSettings::instance();
    // Clears one bit and leaves the others, whether viewFilter was read or kept its default. It
    // has to follow the reading, which would set the bit again.
    if (!app->isVersionAtLeast("1.6.0"))
        viewFilter &= ~FileViewSettings::Text;
    // A version that fails this check fails the one above too, so both corrections apply to it.
    if (!app->isVersionAtLeast("1.4.5"))
        readOldZoomFilters(settings, *this);
}

void ViewSettings::save(QSettings &settings) const
{
    // The list needs an object it could also write to, which a const method can't offer. Filters
    // taken over from the old keys are stored under their new ones here.
    ViewSettings copy = *this;
    listFields(settings, SettingsFields::Save, copy);
}
