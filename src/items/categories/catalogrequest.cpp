#include "items/categories/catalogrequest.h"

#include <QDataStream>

QByteArray CatalogRequest::toBytes() const
{
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(QDataStream::Qt_5_12);
    out << kind << albumId << text << ratings << colorLabels << tagIds << excludedTagIds << tagged << mode << folder
        << matchAll;
    return bytes;
}

CatalogRequest CatalogRequest::fromBytes(const QByteArray &bytes)
{
    CatalogRequest request;
    QDataStream in(bytes);
    in.setVersion(QDataStream::Qt_5_12);
    in >> request.kind >> request.albumId >> request.text >> request.ratings >> request.colorLabels >> request.tagIds
        >> request.excludedTagIds >> request.tagged >> request.mode >> request.folder >> request.matchAll;
    return in.status() == QDataStream::Ok ? request : CatalogRequest();
}
