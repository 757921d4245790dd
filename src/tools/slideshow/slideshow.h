// The window that plays a slideshow. It shows itself, runs on its own and deletes itself when it is closed.
#pragma once

#include "platform/screenon.h"
#include "tools/slideshow/slideloader.h"
#include "widgets/diskanswer.h"

#include <QElapsedTimer>
#include <QGraphicsScene>
#include <QGraphicsView>
#include <QSet>
#include <QTimer>

class PixmapItem;
class SoundTrack;

// Hides the mouse pointer while it rests.
class MyGraphicsView : public QGraphicsView {
    Q_OBJECT

public:
    explicit MyGraphicsView(QWidget *parent);

    void setCursorAutoHide(bool on);

protected:
    void mouseMoveEvent(QMouseEvent *event) override;

private slots:
    void onCursorTimer();

private:
    QTimer cursorTimer;
    bool autoHide = false;
};

class Slideshow : public QWidget {
    Q_OBJECT

public:
    // With a parent it goes when that goes.
    explicit Slideshow(const SlideshowOptions &options, QWidget *parent = nullptr);
    ~Slideshow() override;

    bool eventFilter(QObject *watched, QEvent *event) override;

protected:
    void resizeEvent(QResizeEvent *event) override;

private slots:
    void onAnimationFinished();
    void onTimeout();
    void onNextFile();
    void onPreviousFile();
    // In the order of the list, also when the show has another.
    void onNextFile2();
    void onPreviousFile2();
    void onPlayPause();
    void onMovieFrameChanged(int frame);
    void onMovieFinished();
    void onInfo();

private:
    // A picture with the sound that begins with it; either may be missing.
    struct Entry {
        QString picture;
        QString sound;
    };
    enum Step { Stay = 0, Forward = 1, Backward = -1 };

    void buildEntries();
    QVector<int> newOrder() const;
    void createView();
    void createShortcuts();
    void placeWindow();
    SlideRenderer renderer() const;

    void step(Step wanted, bool inListOrder = false);
    void stepWhenFree(Step wanted, bool inListOrder = false);
    bool advance(Step step, bool inListOrder);
    void showCurrent();
    void onLoaded(const Slide &slide);
    void present(const Slide &slide);
    void readAhead();
    SlideRequest requestFor(int entry) const;
    int nextTransition(const Slide &slide);
    void playSound(const QString &path, bool repeat);
    void startTimer();
    void dragWindow();

    SlideshowOptions options;
    QVector<Entry> entries;
    QVector<int> order;          // the entries as they are shown
    QVector<int> followingOrder; // when they have all been shown
    int position = -1;           // in the order
    int nextEffect = 0;
    bool playing = true;
    Step pendingStep = Stay; // when the transition has ended
    Step direction = Forward;

    QTimer timer;
    MyGraphicsView *view;
    QGraphicsScene scene;
    PixmapItem *item;
    std::unique_ptr<SlideLoader, LeaveBehind> loader;
    bool waiting = false; // for the picture at the position
    QElapsedTimer waitingTime;
    Slide ahead;
    Slide shown;          // without its picture
    QSet<int> unshowable; // entries with a film, a damaged file or one that is gone
    std::unique_ptr<SoundTrack> sound;

    const platform::ScreenOn screenOn;

    bool dragging = false;
    QPoint dragOrigin;
};
