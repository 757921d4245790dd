// The size and place of the main window from one start to the next, kept for each screen: that of a laptop, and the
// large one on the desk. A child of the main window.
#pragma once

#include <QObject>
#include <QSize>

class QScreen;

class WindowPlace : public QObject {
    Q_OBJECT

public:
    explicit WindowPlace(QWidget *window);

    static QRect roomFor(const QWidget *window);
    // Before the window is shown.
    void restore();
    // What QWidget::saveGeometry() gives.
    void store(const QByteArray &geometry) const;

signals:
    // The window has just been shown, and once more for another screen.
    void shownAgain();

protected:
    bool eventFilter(QObject *, QEvent *event) override;

private:
    void restoreOn(QScreen *screen);
    void followScreen();

    QWidget *const window;
    QSize screenSize;       // that the window is made for
    bool isForeign = false; // on another screen, where it has to stay as it is in this run
};
