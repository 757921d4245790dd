// What the XMP toolkit can't take or would spoil is changed in the text of a packet before it gets that, and back
// behind it. Only names and languages change, never texts. All packets are in UTF-8.
#pragma once

#include <QByteArray>

namespace platform {

// Names for which the toolkit writes those of today, though other programs go on reading them. Of two that
// differ it would drop the old one.
struct OldXmpName {
    const char *schema, *name;
    const char *newSchema, *newName;
};
inline constexpr OldXmpName oldXmpNames[] = {
    { "http://ns.adobe.com/exif/1.0/", "exif:DateTimeDigitized", "http://ns.adobe.com/xap/1.0/", "xmp:CreateDate" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:DateTime", "http://ns.adobe.com/xap/1.0/", "xmp:ModifyDate" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:Software", "http://ns.adobe.com/xap/1.0/", "xmp:CreatorTool" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:Artist", "http://purl.org/dc/elements/1.1/", "dc:creator" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:Copyright", "http://purl.org/dc/elements/1.1/", "dc:rights" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:ImageDescription", "http://purl.org/dc/elements/1.1/", "dc:description" },
};

// The toolkit leaves a name alone that it doesn't know, so the old ones end with this while it has them.
inline constexpr char xmpDisguise[] = "-kept";

// In a text of exactly two languages the toolkit overwrites the second with the default one, both when it reads and
// when it writes. For these moments such a text has an empty third one.
inline constexpr char emptyXmpLanguage[] = "x-empty";

QByteArray inUtf8(const QByteArray &packet);
// Whether the toolkit would take minutes or all of the stack. To be asked first, as an XML reader takes long, too.
bool isTooIntricate(const QByteArray &packet);
// Most packets need none, and a long sidecar takes three times as long with it.
bool needsDisguise(const QByteArray &packet);
QByteArray disguised(const QByteArray &packet);
QByteArray undisguised(const QByteArray &packet);
// A widespread photo editor copied the EXIF data into the packet each time that it saved the picture, and the toolkit
// refuses a packet that names a property twice. The camera's come first.
QByteArray withoutRepeatedExif(const QByteArray &packet);

} // namespace platform
