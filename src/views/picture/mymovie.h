// Plays an animated image once. All frames are decoded in the constructor and kept; a timer tells
// the owner which one to show. GUI thread.
#pragma once

#include "image/bitmap.h"

#include <QTimer>
#include <QVector>

struct MovieFrame {
    Bitmap bitmap;
    int delay = 0; // milliseconds
};

class MyMovie : public QObject {
    Q_OBJECT

public:
    // A file that cannot be read gives an empty player, which does nothing.
    MyMovie(const QString &filename, int formatIndex);
    ~MyMovie() override;

    static bool isAnimatedFormat(int formatIndex);

    bool isEmpty() const { return frames.isEmpty(); }
    int frameCount() const { return frames.size(); }
    int currentFrame() const { return current; } // -1 before the first start()
    Bitmap currentBitmap() const { return frameBitmap(current); }
    Bitmap frameBitmap(int index) const { return frames.value(index).bitmap; }

    // Goes on from the current frame, or begins again after the last.
    void start();
    void stop();
    void firstFrame() { goTo(0); }
    void lastFrame() { goTo(frameCount() - 1); }
    void nextFrame() { goTo(current + 1); }
    void previousFrame() { goTo(current - 1); }

signals:
    void frameChanged(int frameNumber);
    void started();
    void finished();
    void ended();

private slots:
    void onFrameUpdate();

private:
    void goTo(int index);
    void play(int index);

    QVector<MovieFrame> frames;
    QTimer timer{ this }; // goes with it to another thread
    int current = -1;
};
