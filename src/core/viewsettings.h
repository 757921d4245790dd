// What the viewer remembers between runs: the group "Viewer". A copyable value whose members are
// named after their keys; the instance lives on the GUI thread. The main window loads it, and saves
// and destroys it at the end.
#pragma once

#include "core/jobsettings.h"
#include "core/themevalue.h"

#include <QColor>
#include <QFont>
#include <QRect>

class QSettings;

class ViewSettings : public SettingsRecord<ViewSettings> {
public:
    void load(QSettings &settings);
    void save(QSettings &settings) const;

    // Fit modes: 0 none, 1 large only, 2 always, 3 width, 4 height, 5 width or height, 6 small only,
    // 7 window to image, 8 image to desktop; -1 in the two defaults: the last used.
    int fit = 1;
    int defaultFit = -1;
    int fullscreenFit = 1;
    int defaultFullscreenFit = -1;
    bool resetFit = true;
    bool resetXY = false;
    bool lockZoom = false;
    bool lockZoomFlag = true;
    bool adjustZoomDpi = true;
    bool hdpiPixel = false;
    int ratio = 0;
    bool useZoom = false; // step by zoomFixed percent instead of the factor zoomRelative
    int zoomFixed = 10;
    double zoomRelative = 1.414213562;
    // -1 none, 0 bilinear, 1 bicubic, 2 Spline 16, 3 Spline 36, 4 Lanczos 3, 5 Lanczos 4
    int outZoomFilter = 0;
    int inZoomFilter = -1;
    QSize prevSize{ 160, 120 }; // invalid: no quick first pass
    bool useAnimation = true;
    bool iconSnapshot = false;

    // Canvas
    ThemeValue<QColor> backColor{ { 241, 241, 241 }, { 55, 55, 55 }, { 0, 0, 0 } };
    ThemeValue<QColor> fullBackColor = backColor;
    bool useChecker = true;
    QColor checkerColor1{ 255, 255, 255 };
    QColor checkerColor2{ 240, 240, 240 };
    int checkBoardSize = 8;
    bool useBorderLine = false;
    QColor borderLineColor{ 0, 0, 0 };
    bool useGamma = false;
    double gamma = 1.2;
    bool useSharpen = false;
    int sharpen = 50;
    bool highlightSelection = true;
    int selectionGrid = 1; // 0 none, 1 thirds, 2 golden ratio
    int cropType = -1;
    bool usePan = true;
    QSize panSize{ 90, 90 };
    bool showRating = true;
    bool hideScrollbar = true;
    int scrollbarValue = 20;
    int keyScrollSpeed = 64;
    bool useAlpha = true;
    bool showRegion = false;
    QColor clearColor{ 0, 0, 0 };
    QRect savedSelection;
    bool pasteKeepRatio = false;

    // Full screen
    bool full2Monitor = false;
    bool full2HideTB = true;
    bool full2HideSB = true;
    bool fullFloatView = true;
    bool fullHideMouse = true;
    bool usePlaybar = true;

    // Information overlay and title
    bool useInfo = true;
    bool infoOnlyFullscreen = true;
    QString infoTemplate = "{File Index} - {Filename}\n"
                           "{Format} - {Size KB} KiB - {Width}x{Height}\n"
                           "({EXIF:Date Taken}) ({EXIF:Make}) ({EXIF:Model}) ({Zoom}%)\n"
                           "({Tag status}) ({Rating}) ({Color label}) ";
    bool infoHTMLTags = true;
    bool infoStretch = false;
    QColor infoColor{ 255, 255, 255 };
    QColor infoBackColor{ 0, 0, 0 };
    int infoOpacity = 50;
    QFont infoFont;
    int infoPosition = 0; // row by row, 0 top left to 8 bottom right
    QString titleTemplate = "{Filename With Ext}";

    // Bars
    bool statusBar = true;
    bool toolBar = true;
    uint statusBarFlags = 0x2B;
    int statusBarDate = 1;
    bool statusLeftInfo = false;
    int printSizeUnit = 0; // 0 inches, 2 millimetres, else centimetres
    int maxCharsFilename = 32;

    // Arrow keys: 0 scroll, 1 previous or next file, 2 automatic, 3 previous or next frame
    int lKeyLR = 1;
    int lKeyUD = 0;
    int spaceKey = 0; // 0 next file, 1 quick slideshow, 2 nothing
    // -1 nothing, 0 pan, 1 select, 2 zoom to a selection, 3 previous or next file, 4 zoom and pan
    int lButtonAction = 1;
    int lButtonCtrlAction = 0;
    int lButtonAltAction = -1;
    int lButtonShiftAction = 4;
    int mButtonAction = 2;
    int rButtonAction = 0;
    int rButtonCtrlAction = -1;
    int rButtonAltAction = -1;
    int rButtonShiftAction = -1;
    // -1 nothing, 0 previous or next file, 1 scroll, 2 zoom
    int wheelAction = 0;
    int wheelCtrlAction = 2;
    int wheelAltAction = -1;
    int wheelShiftAction = -1;

    // Navigation, slideshow and media
    bool useCustomFilter = true;
    uint viewFilter = 0xFFFF; // FileViewSettings::Kind bits
    bool loop = false;
    bool readAhead = true;
    bool cacheBehind = true;
    int slideDelay = 2000;
    int slideDir = 0; // 0 forward, 1 backward, 2 random
    bool autoPlay = false;
    bool loopVideo = false;
    bool videoPlaybar = true;
    double audioVolume = 100;
    bool delayedNav = false;
    bool scanFiles = true;
    bool dirtyWhenDisappear = false;

    // Saving, tabs and panels
    QByteArray defaultFormat = "jpeg";
    QByteArray newPictureFormat = "png"; // of captures and others that are in no file yet
    QString saveFolder;
    bool saveUseOrg = true;
    bool saveasUseFormat = true;
    bool saveCopy = false;
    bool multipleView = false;
    int maxViewTab = 99;
    bool hideTab1 = false;
    QByteArray histoState;
    int autoHidePanelWidth = 320;
    uint autoHidePanelFlags = 0xFFFF;
};
