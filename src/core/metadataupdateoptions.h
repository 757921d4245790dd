// How metadata are written into files, and how catalog data is exchanged with them: the groups "Keywords", "XMP" and
// "ColorLabel", and what others say of it. A value; MyThumbSettings holds the stored one.
#pragma once

#include <QStringList>
#include <QVector>

class QSettings;

// One colour label.
struct MetadataUpdateEntry {
    QString name;           // built in, translated
    QString label;          // the user's
    QStringList readValues; // XMP label texts that mean this label
    QString writeValue;
};

struct MetadataUpdateOptions {
    enum SidecarKind { SidecarJpeg, SidecarPng, SidecarRaw, SidecarVideo, SidecarOther, SidecarKindCount };
    enum ExportFlag : uint { ExportXmp = 1, ExportIptc = 2 };

    void load(QSettings &settings);
    void save(QSettings &settings) const;

    bool importKeywords = true; // key "import"
    bool updateFileChanged = false;
    bool exportKeywords = false; // key "export"
    bool applyParent = false;
    uint exportFlags = ExportXmp;
    bool readHierarchical = true;
    bool writeHierarchical = false;
    uint characters = 0;   // separators of levels: bit 1 "/", 2 backslash, 3 ":", 4 "."
    bool useOther = false; // flat keywords go below "Other" in the catalog
    bool updateSidecar = false;
    bool useFilenameXmp = true; // "a.xmp" rather than "a.jpg.xmp"
    bool importFace = false;
    bool sidecarPreserved = true;
    bool xmpRating = false;
    bool xmpLabel = false;
    bool xmpRatingImport = true;
    bool xmpLabelImport = true;
    bool xmpComment = false;
    bool utf8Save = true;                     // IPTC texts; else in the user's encoding
    QVector<MetadataUpdateEntry> colorLabels; // ten once loaded, by label number
    // -1 follow updateSidecar, 0 embedded only, 1 sidecar unless JPEG, TIFF or PNG, 2 always sidecar
    int updateFlags = -1;
    QVector<bool> sidecarFlags = QVector<bool>(SidecarKindCount, true);
};
