// Keeps the thumbnails of all lists within a budget: 50,000 of them would take gigabytes. Those
// that were not painted lately are let go, and are fetched again, usually from the catalog, when
// a view asks for them. Their items count as loaded all the while. GUI thread.
#pragma once

#include <QImage>
#include <QObject>

#include <functional>
#include <memory>
#include <vector>

class ArchiveFeed;
class ItemData;

class ThumbnailMemory : public QObject {
    Q_OBJECT

public:
    // Copies of an item share it.
    struct Picture;

    static ThumbnailMemory *instance();

    // Null for a null image. Any thread may call it; only the GUI thread's pictures are ever let go.
    static std::shared_ptr<Picture> keep(const QImage &image);
    // Null while it is being fetched; restored() follows then.
    static const QImage *use(const std::shared_ptr<Picture> &picture, const ItemData &item);

    // Thumbnails are shown in another size now. Each is fetched again when a view asks for it, and serves until then.
    void outdate();

    qint64 budget = 128 << 20; // bytes

signals:
    // The views paint again.
    void restored();

private:
    void put(const std::shared_ptr<Picture> &picture, const QImage &image);
    void trim();
    void fetch(const std::shared_ptr<Picture> &picture, const ItemData &item);
    void startReaders();
    std::shared_ptr<ArchiveFeed> feedOf(const ItemData &item);

    std::vector<std::weak_ptr<Picture>> held; // the oldest first
    qint64 bytes = 0;                         // with those of deleted items, until the next trim
    qint64 bytesAfterTrim = 0;
    int sizes = 0;                              // how many there have been
    std::vector<std::function<void()>> waiting; // to fetch one each
    std::weak_ptr<ArchiveFeed> archive;         // which those that wait read from
    QString archivePath;
    int readers = 0; // that do so and haven't taken long
};
