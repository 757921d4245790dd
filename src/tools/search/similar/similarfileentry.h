// One file among those that are compared. The lists of a search share it by pointer; while a stage of the
// search runs, its threads alone may touch it, afterwards the GUI thread.
#pragma once

#include "tools/search/similar/imagesignature.h"

#include <QIcon>
#include <QImage>
#include <QPair>
#include <QString>
#include <QVector>

#include <atomic>
#include <memory>

struct ThumbLoadParams;

// Stored by number.
enum SimilarMethod { SameFileName = 0, SameFileData = 1, SimilarImageContent = 2 };

struct SimilarFileEntry {
    SimilarFileEntry(const QString &path, qint64 size, qint64 modified)
        : path(path)
        , size(size)
        , modified(modified)
    {
    }

    // The file name; without the extension it ends before its last dot: "2015.07.14 Paris".
    QString name(bool withExtension) const;
    // What the method compares. Any thread.
    void computeSignature(SimilarMethod method, const ThumbLoadParams &params, const std::atomic<bool> &stop);
    // Still the file that was compared.
    bool isUnchanged() const;

    QString path;
    qint64 size;
    qint64 modified;   // milliseconds since 1970; 0 when the file is missing
    bool read = false; // all of it, for its data
    quint32 crc = 0;   // of the data, or of the thumbnail's pixels
    int similarity = 0;
    ImageSignature signature;

    // For the list of results.
    QImage preview;
    bool previewRequested = false;
    bool previewDone = false; // there may be none
    QIcon icon;
};

using SimilarFile = std::shared_ptr<SimilarFileEntry>;
using SimilarFiles = QVector<SimilarFile>;
// The files of each row of the user's list, with the row's folder.
using SimilarItemList = QList<QPair<QString, SimilarFiles>>;

SimilarFiles collectAllEntries(const SimilarItemList &items);
