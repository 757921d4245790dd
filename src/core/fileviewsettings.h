// How one file list is shown, sorted and filtered. The browser works on the record in
// MyThumbSettings, which is the one that is stored; other lists take a copy.
#pragma once

#include <QStringList>

struct FileViewSettings {
    // Bits of customFilter, thumbnailFilter and ViewSettings::viewFilter.
    enum Kind : uint {
        Images = 1,
        Audio = 2,
        Video = 4,
        Text = 16,
        Archives = 32,
        Documents = 64,
        Folders = 128,
        ParentFolder = 256,
        OtherFiles = 512,
        Excluded = 1024,
        Included = 2048,
    };

    // 0 thumbnails, 6 with file names, 1 with labels, 2 with details, 3 icons, 4 list, 5 details
    int viewAs = 1;
    int sort = 0;
    int sortOtherwise = 0;  // while that is the order made by dragging: in folders that have none
    int sortOrder = 0;      // a Qt::SortOrder
    int sortNameMethod = 0; // 0 numeric, 1 normal, 2 alphabetic
    bool mixFileFolder = false;
    bool folderAlphabeticalSorting = false;
    bool allowCustomOrder = true;
    bool useFileDateWhenNoExif = false;
    bool recognizeByExt = true;
    bool showHiddenFiles = false;
    bool showCompanionFiles = true;
    int filter = 4;
    uint customFilter = 0xFEFF;
    uint thumbnailFilter = 0xFFFB;
    QStringList custom1Ext = QString("htm html mht mhtml xml xhtml eml nws url").split(' '); // excluded
    QStringList custom2Ext;                                                                  // included
    bool sizeInBytes = false;
    bool useTooltips = true;
    QString tooltips = "<b>{Filename}</b><br>{Modified Date}<br>{EXIF:Date taken}<br>{Size KB} KiB";
    QString titleBarTemplate;
    bool bypassFilter = false;
    int layout = -1; // 0-7 the layouts, 8 and 9 the film strips, -1 free
    bool onTheFly = false;
};
