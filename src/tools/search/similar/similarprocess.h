// The stages of a search for similar files: SimilarProcess1 collects the files, signFiles() reads what the method
// compares, SimilarProcess2 forms the groups. The two processes are threads, which their owner starts one after
// the other; run() may also be called directly. Each stops when it is deleted. The first reads folders, so its
// owner leaves it behind.
#pragma once

#include "tools/search/similar/similarfileentry.h"

#include <QFuture>
#include <QSet>
#include <QStringList>
#include <QThread>

struct ThumbLoadParams;

class SimilarProcess1 : public QThread {
    Q_OBJECT

public:
    struct Item {
        QString path;
        bool recursive; // for a folder
    };

    using QThread::QThread;
    ~SimilarProcess1() override;

    // The extensions are separated by blanks and begin at the first dot of a name. They don't hold for files that
    // are items themselves.
    void setItems(const QList<Item> &items, const QString &ignoredExtensions);
    void run() override;

    const SimilarItemList &result() const { return collected; }

signals:
    void progress(int total, const QString &folder);

private:
    SimilarFiles collectFolder(const QString &folder, bool recursive);
    void append(SimilarFiles *files, const QString &path, qint64 size, qint64 modified);

    std::atomic<bool> stopped{ false };
    QList<Item> items;
    QStringList ignoredExtensions;
    SimilarItemList collected;
    QSet<QPair<quint64, quint64>> known; // one entry for each file, whatever leads to it
    int total = 0;
};

// Reads on all cores. Equal data need equal sizes, so most files are never opened for that method. Once `stop` is
// set, the rest are passed over.
QFuture<void> signFiles(const SimilarFiles &files, SimilarMethod method, const ThumbLoadParams &params,
    const std::shared_ptr<std::atomic<bool>> &stop);

class SimilarProcess2 : public QThread {
    Q_OBJECT

public:
    using Groups = QVector<SimilarFiles>;

    using QThread::QThread;
    ~SimilarProcess2() override;

    void run() override;

    // At least two files each; the first is the one that the others are compared with.
    const Groups &groups() const { return found; }

    SimilarItemList items;
    SimilarMethod method = SameFileName;
    int value = 50; // the least similarity of contents, in percent
    bool sameExtension = false;
    bool betweenFolders = false;

signals:
    void progress(int percent);

private:
    void groupByKey(const SimilarFiles &files, const QVector<int> &keys);
    void groupByName();
    void groupByData();
    void groupByContent();
    void groupByContentBetweenFolders();
    // Calls the last function for each wanted row in turn, with its similarities to all files or only to the later
    // ones. What is wanted may change on the way.
    void compareAll(const SimilarFiles &files, bool onlyLater, const std::function<bool(int row)> &isWanted,
        const std::function<void(int row, const uint8_t *similarities)> &visitRow);
    void report(qint64 done, qint64 all);

    std::atomic<bool> stopped{ false };
    int reported = -1;
    Groups found;
};
