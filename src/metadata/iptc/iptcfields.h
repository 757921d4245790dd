// The IPTC-IIM values of one file or one template, as the editors hold them. A plain value.
#pragma once

#include <QMap>
#include <QSet>
#include <QStringList>
#include <QVariant>

class QTextCodec;
class QXmlStreamReader;
struct ZOV_IPTC;
struct ZOV_METADATA_BLOCK;

class IptcFields {
public:
    QString text(int dataset, const QString &separator) const;
    QStringList list(int dataset) const { return fields.value(dataset).toStringList(); }
    QStringList allValues() const;
    // Lists and authors are split at ";".
    void setText(int dataset, const QString &text);
    void setList(int dataset, const QStringList &values);
    void clear();
    // The other's single texts replace ours; with mode 1 its lists are appended to ours, else they replace them.
    void merge(const IptcFields &other, int mode);

    // Takes the place of what the map holds. Empty without an IPTC block.
    void fromMetadata(const ZOV_METADATA_BLOCK *blocks);
    // Adds to what the map holds.
    void fromRecord(const ZOV_IPTC *record, bool utf8);
    // Null means UTF-8.
    static QTextCodec *codec(bool utf8);

    // Adds the values of an ".iptc" file. False, with the map unchanged, when it is no readable template.
    bool loadTemplate(const QString &path);
    bool saveTemplate(const QString &path) const;

    int loaded = 0;
    // Dataset number to a QStringList (20, 25, 27, 118 and several authors) or a QString.
    QMap<int, QVariant> fields;
    // Datasets that the user has changed, perhaps into what the IPTC data say already and only XMP doesn't.
    QSet<int> changed;

private:
    void readTemplateTag(QXmlStreamReader &xml, int dataset);
    void readTemplateList(QXmlStreamReader &xml, int dataset);
};
