// Keeps the neighbours of the shown image decoded, so that paging to them is instant: at most two
// images, the most recently used last. Lives on the GUI thread and belongs to a viewer window.
#pragma once

#include "image/bitmap.h"
#include "image/fileversion.h"
#include "image/zovfileinfo.h"

#include <QObject>

struct ViewCacheEntry {
    QString filename;
    Bitmap bitmap;
    ZovFileInfo info;
    FileVersion version; // of the file that holds this image
};

class ViewCache : public QObject {
    Q_OBJECT

public:
    explicit ViewCache(QObject *parent = nullptr);
    ~ViewCache() override;

    // A read-ahead goes on meanwhile: the request that usually follows joins it.
    void add(const ViewCacheEntry &entry);
    // An image whose file has been written since is as good as gone.
    bool contains(const QString &filename) const;
    bool take(const QString &filename, Bitmap &bitmap, ZovFileInfo &info);
    void remove(const QString &filename);
    void clear();
    // Lets go now of the image that the next add() would push out.
    void makeRoom();
    // Reads the file ahead, unless it is cached.
    void start(const QString &filename);
    void stopReading();

private:
    struct ReadAhead;

    int indexOf(const QString &filename) const;
    void onRead(const std::shared_ptr<ReadAhead> &reading);
    void traceEntries(const char *prefix) const;

    std::shared_ptr<ReadAhead> current;
    std::vector<ViewCacheEntry> entries;
};
