/*
 * Turns a CatalogRequest into bytes for the settings and back. Both methods must name the fields
 * in the same order, or values land in the wrong ones.
 */
#include "items/categories/catalogrequest.h"

#include "core/recordstream.h"

QByteArray CatalogRequest::toBytes() const
{
    QByteArray bytes;
    RecordStream out(&bytes);
    out << kind << albumId << text << ratings << colorLabels << tagIds << excludedTagIds << tagged << mode << folder
        << matchAll;
    return bytes;
}

CatalogRequest CatalogRequest::fromBytes(const QByteArray &bytes)
{
    CatalogRequest request;
    RecordStream in(bytes);
    in >> request.kind >> request.albumId >> request.text >> request.ratings >> request.colorLabels >> request.tagIds
        >> request.excludedTagIds >> request.tagged >> request.mode >> request.folder >> request.matchAll;
    // Bytes that end too early give the default request of kind Empty, not a half-filled one.
    return in.status() == QDataStream::Ok ? request : CatalogRequest();
}
