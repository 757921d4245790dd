// Gets the viewer the file that it is about to show, without blocking the GUI thread: for a large
// photo first a reduced preview, then the full image. A newer request leaves the older one behind, and
// a file that is being read ahead is joined, not decoded twice. An archive's entry is extracted first.
// Owned and called by the view host.
#pragma once

#include "image/bitmap.h"
#include "image/zovfileinfo.h"

#include <QObject>

#include <memory>

struct ExtractedEntry;

class BitmapLoadThread : public QObject {
    Q_OBJECT

public:
    explicit BitmapLoadThread(QObject *parent = nullptr);
    ~BitmapLoadThread() override;

    // When the full image is begun. AfterPreview spares the work on it if stop() follows soon.
    enum FullImage { AtOnce, AfterPreview };
    // A preview width of 0 or less means no preview. Video and audio are refused at once.
    void load(const QString &filename, int previewWidth, int previewHeight, FullImage full = AtOnce);
    // Drops the answer. The reading ends when it can.
    void stop();
    // Shown like other long work. False when the user has given up, or nothing is under way.
    bool waitIdle();
    // The oldest result not yet taken: call it once for every successful loaded().
    void takeBitmap(Bitmap &bitmap, ZovFileInfo &info);
    // The file of the current request
    QString filename() const;
    // Empty unless an answer to the current request waits; tells old signals from new ones.
    QString readyFilename() const;
    // What the answer was read from, if that was an archive's entry. Its further pages are there.
    std::shared_ptr<ExtractedEntry> extractedEntry() const;
    // Why the last file could not be loaded, as its reader says; often empty.
    QString failureReason() const;

signals:
    void loaded(const QString &filename, bool ok, bool fullResolution);

private:
    struct Request;

    std::shared_ptr<Request> request;
};
