// A photo's texts and marks may stand in the photo, in its sidecar "a.xmp", and in a second one, "a.jpg.xmp", that
// another program writes. Dates can't tell whose are newer: a position written into the photo would bring its old stars
// back. News is what the photo or the second sidecar didn't say yet when we last wrote the first one.
//
// | Of each text                                            | counts                                                |
// |---------------------------------------------------------|-------------------------------------------------------|
// | that the sidecar lacks                                  | the second one's, or else the photo's                 |
// | of which there is no news                               | the sidecar's                                         |
// | of which there is                                       | the news; the second sidecar's, if both have some     |
// | that has also changed in the sidecar                    | the sidecar's                                         |
// | that a new second one has from the first, whole or less | the sidecar's: darktable begins with what it has read |
// | that is first told as "none", or as darktable's 1 star  | the sidecar's: programs say so of each photo          |
// | that has gone from the other place                      | the sidecar's, but single keywords go                 |
//
// For that the sidecar remembers by short checksums what each place has said, in properties of our own. They name the
// photo's extension, since a raw file and its JPEG may share the sidecar. All throw platform::XmpError. Any thread.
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
// Whether there was a second one when the notes were written.
bool hadSecondSidecar(const platform::XmpPacket &sidecar);
void forgetNote(platform::XmpPacket &sidecar);

// Marks, keywords and texts of a sidecar that is only read. What repeats EXIF data or lies on the pixels would stay as
// it is there when the photo is changed.
std::unique_ptr<platform::XmpPacket> textsOf(const platform::XmpPacket &sidecar);

// Lays what only the teller has said anew over the sidecar's. One that says nothing changes nothing. True when the
// sidecar has changed.
bool takeNewer(platform::XmpPacket &sidecar, Teller teller, const platform::XmpPacket &texts, const QString &extension);

} // namespace xmp
