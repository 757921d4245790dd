// Sees to it that the program ends soon and with the user's settings, tabs and catalog stored, also
// when the system ends it or the display is lost. Lives within the life of the main window. GUI thread.
#pragma once

#include <QTimer>

class Lumora;
class ProgramServices;
class QSessionManager;
class SingleApplication;

namespace platform {
class ProcessEnd;
}

class Shutdown : public QObject {
public:
    Shutdown(
        SingleApplication &application, platform::ProcessEnd &processEnd, Lumora &window, ProgramServices &services);

    // When the event loop has ended, before the windows go and wait for their workers.
    void begin();

private:
    void onLogout(QSessionManager &manager);
    bool mayLogOut();
    void onEndRequested();
    void leaveDialogs();
    void onDisplayLost();
    bool storeState();

    SingleApplication &application;
    Lumora &window;
    ProgramServices &services;
    QTimer leaveTimer;
    bool endRequested = false;
};
