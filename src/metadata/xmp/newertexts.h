// Which of a photo and its sidecar has the newer text. Dates can't tell: a position written into the photo would bring
// its old stars back. So the sidecar remembers by short checksums what both said when we last wrote it, in a property
// of our own; what only the photo has said anew since counts. That names the photo's extension, since a raw file and
// its JPEG may share the sidecar. Another program's second sidecar counts like the photo. All throw platform::XmpError.
// Any thread.
#pragma once

#include "metadata/xmp/xmpchange.h"
#include "platform/xmptoolkit.h"

namespace xmp {

inline constexpr char noteName[] = "lastWritten";

// Each has a note of its own: when one goes or falls silent, the other has said nothing anew. The texts of a photo are
// those of the file itself, IPTC data included.
enum class Teller { Photo, SecondSidecar };

// Stars, label, keywords, the names of faces and each text, but nothing that repeats EXIF data. With `onlyChanged` the
// sidecar hasn't been asked what is newer, so only what it says anew is noted anew. Nothing is noted of what the photo
// has `unread`.
void noteTexts(platform::XmpPacket &sidecar, Teller teller, const platform::XmpPacket &texts,
    const std::vector<Property> &unread, const QString &extension, bool onlyChanged);
bool hasNote(const platform::XmpPacket &sidecar);
void forgetNote(platform::XmpPacket &sidecar);

// Marks, keywords and texts of a sidecar that is only read. What repeats EXIF data or lies on the pixels would stay as
// it is there when the photo is changed.
std::unique_ptr<platform::XmpPacket> textsOf(const platform::XmpPacket &sidecar);

// Lays what only the teller has said anew over the sidecar's. One that says nothing changes nothing. True when the
// sidecar has changed.
bool takeNewer(platform::XmpPacket &sidecar, Teller teller, const platform::XmpPacket &texts, const QString &extension);

} // namespace xmp
