// Block lists with a hand-written XMP packet, for the tests of everything that reads or writes metadata.
#pragma once

#include "libzov/core/zov.h"
#include "metadata/metadatablocks.h"

#include <QByteArrayList>

namespace testing {

// `form` is "Bag" or "Seq".
inline QByteArray xmpArray(const QByteArray &name, const QByteArray &form, const QByteArrayList &items)
{
    // Without items this still gives one empty rdf:li, so it can't build an empty array.
    return '<' + name + "><rdf:" + form + "><rdf:li>" + items.join("</rdf:li><rdf:li>") + "</rdf:li></rdf:" + form
        + "></" + name + '>';
}

// Owns the block list behind head and frees it at the end of its life. Saving into &head replaces
// the packet, so tests read it afresh through packet() afterwards.
struct Blocks {
    Blocks() = default;
    explicit Blocks(const QByteArray &properties)
    {
        // The properties go in as raw XML, so a test may close this rdf:Description and open
        // another. The addresses of ms and exifTool differ in the last slash alone, which makes
        // them two namespaces.
        setPacket(
            "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
            "<rdf:Description rdf:about='' xmlns:dc='http://purl.org/dc/elements/1.1/'"
            " xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:exif='http://ns.adobe.com/exif/1.0/'"
            " xmlns:tiff='http://ns.adobe.com/tiff/1.0/'"
            " xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' xmlns:lr='http://ns.adobe.com/lightroom/1.0/'"
            " xmlns:ms='http://ns.microsoft.com/photo/1.0/' xmlns:acdsee='http://ns.acdsee.com/iptc/1.0/'"
            " xmlns:digiKam='http://www.digikam.org/ns/1.0/' xmlns:exifTool='http://ns.microsoft.com/photo/1.0'>"
            + properties + "</rdf:Description></rdf:RDF></x:xmpmeta>");
    }
    // A copy would free the same list a second time.
    Blocks(const Blocks &) = delete;
    ~Blocks() { zovFreeMetadataBlocks(&head); }

    void setPacket(const QByteArray &text) { zovSetMetadataBlock(&head, ZOV_BLOCK_XMP, text.constData(), text.size()); }
    QByteArray packet() const { return blockCopy(head, ZOV_BLOCK_XMP); }

    ZOV_METADATA_BLOCK *head = nullptr;
};

} // namespace testing
