// One search, in a folder tree or in the catalog, on a thread of its own. The dialog makes it, starts it once and
// leaves it behind. Nobody changes the conditions until the search is over.
#pragma once

#include "core/catalogsettings.h"

#include <QElapsedTimer>
#include <QStringList>
#include <QThread>

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

class SearchFileValues;
class SearchItem;

struct SearchOptions {
    // Why the pattern is no regular expression, or empty.
    QString patternError() const;

    QString folder;  // with its last "/"
    QString pattern; // for the names; empty or "**" for all
    bool matchAll = false;
    bool subfolders = false;
    bool regularExpression = false;
    bool catalogOnly = false;
    bool caseSensitive = false;
    bool folderNames = false;
    bool hiddenFiles = false;
    CatalogSettings catalog = catalogSettings(); // so make the options on the GUI thread
};

using SearchConditions = std::vector<std::shared_ptr<const SearchItem>>;

class SearchProcess : public QThread {
    Q_OBJECT

public:
    using QThread::QThread;
    ~SearchProcess() override;

    void start(const SearchOptions &options, const SearchConditions &conditions);
    void requestStop() { stopped = true; } // finished() follows soon

signals:
    void pathnameChanged(const QString &path); // the folder that is being searched
    void filenameFound(const QStringList &paths);

protected:
    void run() override;

private:
    using Test = std::function<bool(int index)>;

    void searchFolder();
    void searchCatalog();
    void testFiles(int count, int toOpen, const Test &matches, const std::function<QString(int index)> &path);
    bool asksFor(int source) const; // a SearchItem::Source
    bool matches(SearchFileValues &file) const;
    void tellFolder(const QString &folder);
    void addHit(const QString &path);
    void sendHits();

    SearchOptions options;
    SearchConditions conditions;
    QList<const SearchItem *> items; // to be tested file by file
    std::atomic<bool> stopped{ false };
    QString toldFolder;
    QStringList batch;
    QElapsedTimer sinceBatch;
};
