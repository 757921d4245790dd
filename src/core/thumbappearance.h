// How a thumbnail item is drawn: the group "Appearance". A value; MyThumbSettings holds the stored
// one, and file lists outside the browser take a copy.
#pragma once

#include "core/themevalue.h"

#include <QColor>
#include <QFont>
#include <QHash>
#include <QStringList>
#include <QVector>

class QSettings;

struct ColourLabelInfo {
    QString text; // "[format name]", or an extension as "jpg", ".jpg" or "*.jpg"
    int formatIndex = -1;
    QColor backColor;
    QColor textColor;
};

struct ThumbAppearance {
    enum Overlay : uint {
        ShortcutIcon = 1 << 0,
        EmbeddedThumbnailIcon = 1 << 1,
        AutoRotationIcon = 1 << 2,
        IptcIcon = 1 << 3,
        ExifIcon = 1 << 4,
        XmpIcon = 1 << 5,
        ColorProfileIcon = 1 << 6,
        GpsIcon = 1 << 7,
        TagIcon = 1 << 8,
        RatingIcon = 1 << 9,
        ColorLabelIcon = 1 << 10,
        CategoryIcon = 1 << 11,
        FaceTagIcon = 1 << 12,
        SidecarIcon = 1 << 13,
        CompanionIcon = 1 << 14,
        FrameCountIcon = 1 << 15,
    };

    void load(QSettings &settings);
    void save(QSettings &settings) const;

    void rebuildFormatColors();
    // By extension, else by format; an entry with an empty text when neither has one.
    ColourLabelInfo formatColor(const QString &extension, int formatIndex) const;
    static void defaultFormatColors(QVector<ColourLabelInfo> &colors);

    int displayWidth = 96;
    int displayHeight = 96;
    int itemSpacing = 0;
    ThemeValue<bool> useShadow{ true, false, false };
    int borderSize = 1;
    ThemeValue<QColor> borderColor{ { 172, 172, 172 }, { 38, 38, 38 }, { 25, 25, 25 } };
    QVector<int> thumbLabels{ 1, 55, 2, 39, 54 }; // rows of the info-field table
    QStringList customLabels{ "(({EXIF:Focal Length}mm f/{EXIF:F-Number} {EXIF:Exposure Time}s {EXIF:ISO Value}iso))",
        "{Width}x{Height} - {Size KB}", "", "", "" };
    ThemeValue<QColor> defaultLabelColor{ { 0, 0, 0 }, { 225, 225, 225 }, { 225, 225, 225 } };
    ThemeValue<QColor> defaultLabelBColor{ { 210, 210, 210 }, { 38, 38, 38 }, { 25, 25, 25 } };
    // One for each label line; invalid stands for the default.
    QVector<QColor> labelColors = QVector<QColor>(thumbLabels.size());
    QVector<QColor> labelBColors = QVector<QColor>(thumbLabels.size());
    bool useVideoInfo = false;
    bool useLabelSpacing = false;
    int labelAlign = 1; // 0 left, 1 centre, 2 right
    QFont labelFont;
    int imageAlign = 1; // 0 top, 1 centre, 2 bottom
    bool useThumbBackColor = true;
    ThemeValue<QColor> thumbBackColor{ { 234, 234, 234 }, { 38, 38, 38 }, { 25, 25, 25 } };
    int thumbBorderSize = 3;
    ThemeValue<QColor> thumbBorderColor{ { 255, 255, 255 }, { 38, 38, 38 }, { 25, 25, 25 } };
    int thumbPadding = 10;
    uint overlayIcons = 0xFFFF;
    bool interactive = true;
    QColor selectedColor{ 10, 36, 106 };
    bool useFormatColor = true;
    QVector<ColourLabelInfo> formatColors;
    QHash<QString, ColourLabelInfo> formatColorHash;
    bool detailColoredRating = false;
    int labelLineHeight = -1; // cached by the views; computed when not above 0
};
