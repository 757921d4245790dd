// One XMP packet, or none. Properties are addressed by keys of the form prefix.Path ("dc.subject").
// Without a packet every reader answers its empty result and every writer does nothing.
// A local object for one task, on any thread.
#pragma once

#include <QList>
#include <QPair>
#include <QRectF>
#include <QStringList>
#include <QVariantMap>

#include <functional>
#include <memory>
#include <optional>

struct ZOV_IPTC;
struct ZOV_METADATA_BLOCK;

namespace platform {
class XmpPacket;
}

struct XmpEdit {
    enum Kind { CreateStructure = 0, CreateArray = 1, SetValue = 2, Delete = 3 };

    QString key;
    int kind = SetValue;
    QString value;
};

struct FaceRegion {
    bool isInPixels = false; // else relative to the picture
    QRectF rect;
    QString name;
};

// What becomes of a face. Without a rectangle it wasn't there, or goes.
struct FaceChange {
    FaceRegion former, now;
};

// `size` is that of the picture.
QList<FaceRegion> relativeRegions(QList<FaceRegion> regions, const QSize &size);
// Each region has the other's centre, which a pet beside a face has not.
bool isSameFace(const QRectF &a, const QRectF &b);

// Gets a rectangle relative to the old picture and answers it relative to the new one. None: the region goes.
using RegionMove = std::function<std::optional<QRectF>(const QRectF &region)>;
// For a picture that was cut: who lies wholly beside it now is no longer on it.
RegionMove withoutCropped(const RegionMove &move);

class XmpMetadata {
public:
    XmpMetadata();
    explicit XmpMetadata(const ZOV_METADATA_BLOCK *blocks);
    explicit XmpMetadata(const QString &path);
    ~XmpMetadata();
    XmpMetadata(const XmpMetadata &) = delete;
    XmpMetadata &operator=(const XmpMetadata &) = delete;

    // A list without XMP gives an empty packet, a damaged packet none.
    void load(const ZOV_METADATA_BLOCK *blocks);
    void loadFile(const QString &path);
    // Ends the use of the object. False, with the list unchanged, without a packet, when the toolkit has refused
    // one of the changes, or when the packet can't be serialised.
    bool save(ZOV_METADATA_BLOCK **head);
    bool isValid() const { return packet != nullptr; }

    QString value(const QByteArray &key) const;
    QStringList values(const QByteArray &key) const;
    QList<QPair<QString, QString>> properties() const;
    QVariantMap propertyMap() const;
    QStringList allValues() const;

    // An empty value or list deletes the property; one that already reads so is left alone.
    void setValue(const QString &key, const QString &value);
    void setValue(const char *key, const QString &value) { setValue(QString::fromLatin1(key), value); }
    void setList(const QString &key, const QStringList &items);
    void applyEdits(const QList<XmpEdit> &edits);
    void setValues(const QVariantMap &values);

    int rating() const;
    void setRating(int rating);
    void setLabel(const QString &name);
    // Both append to the lists. Levels of a hierarchical keyword are separated by '|'.
    bool keywords(QStringList &flat, QStringList &hierarchical) const;
    static bool readKeywords(const ZOV_METADATA_BLOCK *blocks, QStringList &flat, QStringList &hierarchical);
    void setKeywords(const QStringList &flat, const QStringList &hierarchical);
    void setCategoryPaths(const QStringList &paths);
    bool gpsPosition(double &latitude, double &longitude) const;
    QList<FaceRegion> regions() const;
    // Changes each face where it stands, in every list that has it; all else in them stays. New ones go into the list
    // that most programs read, with all that it lacks. `size` is that of the stored pixels, as the rectangles are.
    void changeFaces(const QList<FaceChange> &changes, const QSize &size);
    // These two in all lists. True when one has a face of exactly that name.
    bool renameFaces(const QString &former, const QString &name);
    void removeFaces(const QStringList &names);
    // For a picture whose size or pixels' places have changed. A region that lies nowhere on it stays as it is. A list
    // that has lost all of its regions stays, as it tells that there are none, whatever a sidecar or an older copy
    // says.
    void moveRegions(const QSize &before, const QSize &after, const RegionMove &move);

    // Each property of the other packet takes the place of this one's.
    void overlay(const XmpMetadata &other);

    // Without `merge` the record is overwritten, not freed. With it, the record must be in UTF-8.
    void toIptcRecord(ZOV_IPTC *record, bool hierarchicalKeywords, bool merge) const;

private:
    void write(const std::function<void()> &change);

    std::unique_ptr<platform::XmpPacket> packet;
    bool writeFailed = false;
};

// Every operation above starts the toolkit when it needs it, so nobody has to call this at start.
void initXmpToolkit();
// At the end of the run, when no worker is left.
void terminateXmpToolkit();

bool xmpSplitKey(const QByteArray &key, QByteArray &schema, QByteArray &path);
// Appends (path, value) of every node with a value, language qualifiers included.
void xmpListProperties(const char *packet, int length, QList<QPair<QByteArray, QByteArray>> &properties);
// What a keyword editor shows: the paths, then the flat keywords that are no level of any path.
QStringList combinedKeywords(const QStringList &flat, const QStringList &hierarchical);
