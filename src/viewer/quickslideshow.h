// Steps through a viewer's list by itself. A picture gets its time from when it is on the screen;
// films and animations are played to their end. A part of the window.
#pragma once

#include "platform/screenon.h"

#include <memory>

class AbstractViewWindow;

class QuickSlideShow : public QObject {
    Q_OBJECT

public:
    explicit QuickSlideShow(AbstractViewWindow *window);

    bool isRunning() const { return running; }
    void setRunning(bool on);

signals:
    void runningChanged(bool running);

private:
    void step();
    void waitForShownFile();

    AbstractViewWindow *const window;
    QTimer timer;
    bool running = false;
    std::unique_ptr<platform::ScreenOn> screenOn;
};
