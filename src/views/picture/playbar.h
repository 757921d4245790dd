// The strip with previous, play and next that slides up over a full-screen image while the mouse
// moves, and away again when it rests. A child of the view.
#pragma once

#include <QTimer>
#include <QWidget>

class QAbstractButton;

class PlayBar : public QWidget {
    Q_OBJECT

public:
    explicit PlayBar(QWidget *parent);

    void showBar(bool animated);
    void hideBar(bool animated);

public slots:
    // These two only choose between the play and the pause button.
    void play();
    void stop();

signals:
    void previousPressed();
    void playPressed();
    void stopPressed();
    void nextPressed();

protected:
    void mouseMoveEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QAbstractButton *addButton(const QString &picture, int x, void (PlayBar::*signal)());
    void moveTo(int top);
    int restingTop() const;
    void onUpdate();
    void onHide();

    bool slidingOut = false;
    QTimer motionTimer;
    QTimer hideTimer;
    QAbstractButton *playButton;
    QAbstractButton *pauseButton;
};
