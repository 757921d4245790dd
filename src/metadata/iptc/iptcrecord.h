// Functions on the image library's IPTC record (application record 2 of IPTC-IIM). Any thread.
#pragma once

#include "libzov/core/zov.h"

#include <QByteArrayList>
#include <QStringList>

class TypedPattern;

// Modes 0 and 1 take a file's values from its IPTC block, modes 2 and 3 from its XMP packet.
enum IptcWriteMode { IptcOnly = 0, IptcAndXmp = 1, XmpOnly = 2, XmpAndIptc = 3 };

enum IptcCharsetTarget { IptcConfiguredCharset = 0, IptcUtf8 = 1 };

enum IptcDataset {
    IptcSupplementalCategories = 20,
    IptcKeywords = 25,
    IptcContentLocationName = 27,
    IptcReleaseDate = 30,
    IptcReleaseTime = 35,
    IptcDateCreated = 55,
    IptcTimeCreated = 60,
    IptcDigitizedDate = 62,
    IptcDigitizedTime = 63,
    IptcByline = 80,
    IptcContact = 118,
    IptcDatasetCount = 256,
};

inline constexpr int iptcListDatasets[]
    = { IptcKeywords, IptcSupplementalCategories, IptcContact, IptcContentLocationName };

// A record that starts empty and frees itself.
struct IptcRecord : ZOV_IPTC {
    IptcRecord()
        : ZOV_IPTC{}
    {
    }
    explicit IptcRecord(const ZOV_IPTC &source);
    IptcRecord(const IptcRecord &) = delete;
    IptcRecord &operator=(const IptcRecord &) = delete;
    ~IptcRecord() { zovIptcFree(this); }
};

struct IptcFieldRow {
    int dataset;
    const char *label;
};

// The datasets that the editors offer, in their order.
extern const IptcFieldRow iptcFieldTable[29];
QString iptcFieldLabel(int dataset);
bool isIptcFieldDataset(int dataset);
bool isIptcListDataset(int dataset);

// The stored bytes of a dataset: the items of a list, else the one text or nothing.
QByteArrayList iptcValues(const ZOV_IPTC *record, int dataset);
void setIptcValues(ZOV_IPTC *record, int dataset, const QByteArrayList &values);
// The same of a record in UTF-8.
QStringList iptcTexts(const ZOV_IPTC *record, int dataset);
void setIptcTexts(ZOV_IPTC *record, int dataset, const QStringList &texts);
bool isIptcRecordEmpty(const ZOV_IPTC *record);

// Overwrites the record without freeing it.
void readIptcRecord(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record, int target);
void convertIptcRecordCharset(ZOV_IPTC *record, int target);
// Texts in a code page that neither the file nor the user has named.
QStringList guessedIptcTexts(const ZOV_METADATA_BLOCK *blocks);
// These two expect a record in UTF-8; items are separated by ";". Flag 1 adds to a list.
QString iptcRecordText(const ZOV_IPTC *record, int dataset);
void setIptcRecordDataset(ZOV_IPTC *record, int dataset, const QString &text, int flags);
QString iptcDatasetText(const ZOV_METADATA_BLOCK *blocks, int dataset);
bool iptcRecordMatches(const ZOV_METADATA_BLOCK *blocks, const TypedPattern &pattern);
