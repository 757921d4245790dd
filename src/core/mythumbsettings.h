// Everything the browser and the thumbnail views are configured with. A copyable value.
// The main window loads it, and saves and destroys it at the end.
#pragma once

#include "core/catalogsettings.h"
#include "core/fileviewsettings.h"
#include "core/jobsettings.h"
#include "core/metadataupdateoptions.h"
#include "core/thumbappearance.h"

#include <QSize>

class MyThumbSettings : public SettingsRecord<MyThumbSettings> {
public:
    enum OpenKind { OpenImage, OpenAudio, OpenVideo, OpenText, OpenDocument, OpenArchive, OpenOther, OpenKindCount };
    enum OpenAction { OpenNothing, OpenAssociated, OpenInViewer };

    void load(QSettings &settings);
    void save(QSettings &settings) const;
    // These two work in the current group.
    static void loadBrowserView(FileViewSettings &view, QSettings &settings);
    static void saveBrowserView(const FileViewSettings &view, QSettings &settings);

    // By rating; the user's list may be shorter than six.
    QStringList ratingNames() const;
    QString labelName(int label) const;

    FileViewSettings view;
    ThumbAppearance appearance;
    CatalogSettings catalog;
    MetadataUpdateOptions metadataOptions;

    // "Browser": thumbnails and folders
    bool useThumbSize = true;
    QSize customThumbSize{ 96, 96 };
    QSize thumbSize{ 128, 96 };
    int thumbsPerColumn = 4;
    bool use4Thumb = true;
    bool use4VideoThumb = true;
    QColor folderColor[5]
        = { { 255, 255, 170 }, { 255, 200, 74 }, { 197, 140, 0 }, { 250, 210, 105 }, { 172, 140, 53 } };
    ThemeValue<QColor> prevBackColor{ { 241, 241, 241 }, { 55, 55, 55 }, { 0, 0, 0 } };
    bool useRating = true;
    bool scrollPerThumb = true;
    bool keyDelayedPrev = false;
    bool selectOnEnterFolder = false;
    bool newFilesAtBottom = true;
    int scanHeaders = 0; // 0 always, 1 not on removable media, 2 fixed disks only, 3 never
    bool rotationKeepDate = true;
    bool rotationChangeExif = false;
    bool rotationUseLossless = true;
    int tagReset = 3; // 0 after an operation, 1 after a folder change, 2 on exit, 3 never
    int openAction[OpenKindCount] = { 2, 2, 2, 1, 2, 1, 1 };
    int audioVolume = 100;
    bool templateXMP = false;
    int histogramMode = 2;

    // "Browser": window parts
    bool toolBar = true;
    bool statusBar = true;
    bool smallToolBar = true;
    bool showPaneTitle = true;
    bool stripTookPreview = false; // the preview gets its dock back when the film strip is left
    bool vTabs = true;
    bool noDrag = false;
    int toolbarFlags = 127;
    bool toolBar2Lines = false;
    int littleBarVersion = 0;
    uint statusBarFlags = 11;
    int statusBarDate = 1; // 0 created, 1 modified, 2 EXIF taken, 3 EXIF modified
    int statusBarMargin = 1;
    bool favShowFiles = false;
    bool favSetFocus = false;
    uint searchFlags = 0xFFFF;
    bool catMatchAll = false;
    int catMode = 0; // 0 global, 1 current folder, 2 with its subfolders
    bool catFirst = false;
    QVector<bool> categoryStatus; // which top rows of the catalog filter are expanded
    QStringList ratingLabel;
    QStringList colorLabel;
    QStringList defaultRatingNames;

    // "IPTC" and "Metadata"; the codecs are numbers for codecByIndex()
    int defaultCodec = 0;
    int commentCodec = 0;
    bool useUtf8ForDescription = false;
    bool forceUtf8ForDescription = false;
    int exifCodec = 26;
};
