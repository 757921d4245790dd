// Makes the pictures of a slideshow ready for the screen on a thread of its own, so that the next one is there when
// its time comes. Owned and called by the window of the show, which leaves it behind.
#pragma once

#include "tools/slideshow/slideshowoptions.h"

#include <QImage>
#include <QMutex>
#include <QThread>
#include <QWaitCondition>

#include <atomic>
#include <memory>

class Bitmap;
class MyMovie;

struct SlideRequest {
    bool operator==(const SlideRequest &other) const { return entry == other.entry && withText == other.withText; }

    int entry = -1;
    bool withText = false;
    QString path;
};

struct Slide {
    SlideRequest request;
    QImage picture; // of the screen's size, with its text; null if the file can't be shown
    QString text;
    std::shared_ptr<MyMovie> movie; // of an animated picture; belongs to the GUI thread
};

// Any thread.
struct SlideRenderer {
    QImage render(const Bitmap &bitmap, const QString &text, bool withText) const;

    SlideshowOptions options;
    QSize size; // in the screen's own pixels
    double pixelRatio = 1;
    double gamma = 1;
    int count = 0; // of the show's entries

private:
    QImage scaled(const Bitmap &bitmap) const;
    void drawText(QPainter *painter, const QString &text) const;
};

class SlideLoader : public QThread {
    Q_OBJECT

public:
    explicit SlideLoader(const SlideRenderer &renderer);
    ~SlideLoader() override;

    // Gives up an earlier request, unless it is the same.
    void load(const SlideRequest &request);

signals:
    void loaded(const Slide &slide);

protected:
    void run() override;

private:
    Slide makeSlide(const SlideRequest &request) const;
    void interrupt();

    const SlideRenderer renderer;
    QMutex mutex;
    QWaitCondition changed;
    SlideRequest wanted;  // entry -1: nothing
    SlideRequest current; // the same
    bool quitRequested = false;
    std::atomic<bool> stopRequested{ false };
};
