// What a copy or move is going to do: which file goes where, and under which name, so that each photo keeps its own
// sidecar also beside others of the same name. A worker makes the plan, since each file has to be looked up on the
// disk; the GUI thread then hands it to the copier and waits for nothing. Planning already changes one thing on the
// disk: see makeRoomForRawFile().
//
//     CopyPlan plan;
//     plan.addCopies(paths, sources, "/photos/", work);
//     plan.complete();
//     for (const CopyPlan::File &file : qAsConst(plan.files))
//         copier->submit(file.requests);
#pragma once

#include "views/files/copier/qtfilecopier.h"
#include "views/files/descriptioncarrier.h"

#include <QHash>
#include <QSet>
#include <QStringList>
#include <QVector>

#include <memory>

struct LongWork;

struct CopyPlan {
    struct File {
        int place; // in the selection
        CopyRequests requests;
        bool move;
        int shot;               // number of the one that it moves with, or -1
        bool isNew;             // nothing has its name yet
        bool describes = false; // it holds the descriptions of its folder
    };

    // The sources are the paths, or what was extracted for those in an archive.
    void addCopies(const QStringList &paths, const QStringList &sources, const QString &folder, const LongWork &work);
    // A target that ends with "/" is the folder to go into.
    void addCopiesAs(
        const QStringList &paths, const QStringList &sources, const QStringList &targets, const LongWork &work);
    // Companions are those that were not chosen themselves. What lies in an archive (archived: its places) stays.
    void addMoves(const QStringList &paths, const QVector<bool> &companions, const QSet<int> &archived,
        const QString &folder, const LongWork &work);
    // See MyFileDialog::transferFiles().
    void addTransfer(int place, const QString &source, const QString &target, bool move, bool stays);
    // Once, when all files have been added.
    void complete();

    QVector<File> files;
    int movedShotCount = 0;              // of those with several files
    QHash<QString, bool> catalogFolders; // by target folder: whether the catalog takes what lies there
    std::shared_ptr<DescriptionCarrier> descriptions = std::make_shared<DescriptionCarrier>();

private:
    void add(int place, const QString &path, const QString &target, bool move, int shot = -1);
    CopyRequests spelledAsOnDisk(CopyRequests tree);
    void leaveDescriptionFiles();
    void addSidecarsBehindLinks();

    QHash<QString, QMultiHash<QString, QString>> namesIn; // by target folder, then in lower case
};

// What goes along with these files and is no picture itself: sidecars and the like, with a move also backups.
QStringList sidecarsBeside(const QStringList &paths, bool move, const LongWork &work);

// The shots among the files, by their places in the list; what is no photo's goes by itself.
QVector<QVector<int>> shotsAmong(const QStringList &paths);
