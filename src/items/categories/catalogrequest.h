// What the Catalog Filter asks of the catalog. A plain value: the file list keeps the last one and runs it again.
#pragma once

#include <QByteArray>
#include <QList>
#include <QMetaType>
#include <QString>

struct CatalogRequest {
    enum Kind { Uncategorized = 0, AllImages = 1, Person = 2, Album = 3, TaggedFiles = 4, Filter = 5, Empty = 6 };

    CatalogRequest() = default;
    CatalogRequest(const QList<int> &ratings, const QList<int> &colorLabels, const QList<int> &tagIds, bool tagged,
        bool matchAll, int mode, const QString &folder)
        : kind(Filter)
        , ratings(ratings)
        , colorLabels(colorLabels)
        , tagIds(tagIds)
        , tagged(tagged)
        , mode(mode)
        , folder(folder)
        , matchAll(matchAll)
    {
    }

    // The album whose files these are, or -1.
    int album() const { return kind == Album ? albumId : -1; }

    // For the settings.
    QByteArray toBytes() const;
    static CatalogRequest fromBytes(const QByteArray &bytes);

    int kind = Empty;
    int albumId = -1;
    QString text; // the person's name
    QList<int> ratings;
    QList<int> colorLabels;
    QList<int> tagIds;
    QList<int> excludedTagIds; // left out of what the others find
    bool tagged = false;
    int mode = 0; // a CDB::FolderScope
    QString folder;
    bool matchAll = false;
};

Q_DECLARE_METATYPE(CatalogRequest)
