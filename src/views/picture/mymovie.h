// Plays an animated image once. It begins with the first frame, while the others are still read; a timer tells the
// owner which one to show. GUI thread.
#pragma once

#include "image/bitmap.h"

#include <QTimer>

#include <memory>

class MovieReel;

class MyMovie : public QObject {
    Q_OBJECT

public:
    // A file that cannot be read gives an empty player, which does nothing.
    MyMovie(const QString &filename, int formatIndex);
    ~MyMovie() override;

    static bool isAnimatedFormat(int formatIndex);

    bool isEmpty() const { return framesUpTo(1) == 0; }
    // Waits until all have been read.
    int frameCount() const;
    int currentFrame() const { return current; } // -1 before the first start()
    Bitmap currentBitmap() const { return frameBitmap(current); }
    Bitmap frameBitmap(int index) const;

    // Goes on from the current frame, or begins again after the last.
    void start();
    void stop();
    // While nobody sees it.
    void pause();
    void resume();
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
    // How many there are, after waiting for so many if there are.
    int framesUpTo(int count) const;
    void goTo(int index);
    void play(int index);

    const std::shared_ptr<MovieReel> reel;
    QTimer timer{ this }; // goes with it to another thread
    int current = -1;
    bool paused = false;
};
