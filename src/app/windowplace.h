// The size and place of the main window from one start to the next, on whatever screen that is. A child of the main
// window.
#pragma once

#include <QObject>

class WindowPlace : public QObject {
public:
    explicit WindowPlace(QWidget *window);

    static QRect roomFor(const QWidget *window);
    // Before the window is shown.
    void restore();
    // When it has just been shown for the first time.
    void followScreen();
    // What QWidget::saveGeometry() gives.
    void store(const QByteArray &geometry) const;

private:
    bool fitToScreen(); // false when it fits

    QWidget *const window;
    int formerScreenWidth = 0; // at the last start
    bool isFitted = false; // to a smaller screen than that of the last start
    QByteArray fittedGeometry;
};
