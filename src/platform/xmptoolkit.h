// The XMP toolkit: packets that can be parsed, walked, changed and serialised. All texts are UTF-8.
// The toolkit starts itself at its first use. Any thread may call it; one object belongs to one thread.
// A call that fails throws XmpError.
#pragma once

#include <QByteArrayList>
#include <QString>
#include <QVector>

#include <optional>
#include <vector>

namespace platform {

struct XmpError {
    int id = 0;
    QString message;
};

enum XmpOption : quint32 {
    xmpHasQualifiers = 0x10,
    xmpIsQualifier = 0x20,
    xmpStructure = 0x100,
    xmpArray = 0x200,
    xmpOrdered = 0x400,
    xmpAlternative = 0x800,
    xmpAltText = 0x1000,
    xmpAlias = 0x10000,
    xmpSchemaNode = 0x80000000,
    xmpForms = xmpStructure | xmpArray | xmpOrdered | xmpAlternative | xmpAltText,
};

struct XmpNode {
    QByteArray schema;
    QByteArray path;
    QByteArray value;
    quint32 options = 0;
};

// The toolkit keeps the first prefix that it learns for a namespace.
void registerXmpNamespace(const char *uri, const char *prefix);
// For the end of the run: no packet may be alive, and none may be made afterwards.
void shutDownXmpToolkit();

enum class XmpLayout { Readable, Compact }; // the first takes up to twice the room

class XmpPacket {
public:
    XmpPacket();
    XmpPacket(const char *text, size_t length);
    ~XmpPacket();
    XmpPacket(const XmpPacket &) = delete;
    XmpPacket &operator=(const XmpPacket &) = delete;

    // `isChecked` makes sure that it can be read again, as nobody must store any other. What has only been read and
    // joined needs no check, which takes longer than all else.
    QByteArray serialize(bool isChecked = true, XmpLayout layout = XmpLayout::Readable) const;

    std::optional<XmpNode> property(const char *schema, const QByteArray &path) const;
    // The values of an array's items; none when it is missing. A simple value counts as one item.
    QByteArrayList arrayItems(const char *schema, const QByteArray &path) const;
    // Everything, or one property followed by all that it holds.
    QVector<XmpNode> nodes(const char *schema = "", const QByteArray &path = QByteArray()) const;

    // With xmpStructure or xmpArray the value is empty; a structure or array that exists is emptied.
    void setProperty(const char *schema, const QByteArray &path, const QByteArray &value, quint32 options = 0);
    // A missing array is made as an unordered one; one that exists keeps its form.
    void appendArrayItem(const char *schema, const QByteArray &path, const QByteArray &value);
    void removeProperty(const char *schema, const QByteArray &path);

private:
    struct OldText;
    void takeOldTexts();
    void putBack(const std::vector<OldText> &texts);

    void *handle = nullptr;
    std::vector<OldText> oldTexts;
    bool isDisguised = false; // for the toolkit, which would spoil some names and languages
};

} // namespace platform
