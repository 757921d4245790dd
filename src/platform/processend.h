// The ways in which a program ends without the user closing it: the system asks it to (a shutdown,
// Ctrl+C in a terminal), or the display goes away. main() makes one before the application object.
// GUI thread.
#pragma once

#include <QObject>

#include <functional>

namespace platform {

class ProcessEnd {
public:
    ProcessEnd();
    // After a request, the process ends here, in the way that tells its parent of the request.
    ~ProcessEnd();
    Q_DISABLE_COPY_MOVE(ProcessEnd)

    // Both are called only while the receiver lives. Until then a request ends the process at once.
    // requested: from the event loop, once; the time limit is running.
    // displayLost: from the middle of any call to the toolkit. It must show nothing and run no event
    // loop; the process ends when it returns.
    void watch(QObject *receiver, const std::function<void()> &requested, const std::function<void()> &displayLost);

    // As the system would.
    static void request();
    // Nobody answers questions then: a dialog that is told to close drops its changes.
    static bool isRequested();

    // In ten seconds the process ends, whatever it is waiting for. A second call adds no time.
    static void startTimeLimit();
};

} // namespace platform
