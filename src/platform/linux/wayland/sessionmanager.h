// Hears from the desktop that the user logs out, so that he is asked to save first, and may stay. Qt does that on X11
// alone. The application owns it. GUI thread.
#pragma once

#include <qpa/qplatformsessionmanager.h>

#include <QEventLoop>

#include <memory>

struct _SmcConn;
class QSocketNotifier;

namespace platform {

class WaylandSessionManager : public QPlatformSessionManager {
public:
    WaylandSessionManager(const QString &id, const QString &key);
    ~WaylandSessionManager() override;

    bool allowsInteraction() override;
    void cancel() override { isCancelled = true; }

private:
    void connect();
    void describeProgram();
    void readMessages();
    void saveYourself(int what, bool isLogout, int dialogs);
    void onCancelled();

    _SmcConn *connection = nullptr; // null where the desktop manages no sessions
    std::unique_ptr<QSocketNotifier> notifier;
    QEventLoop turn; // until the other programs have asked
    bool mayAsk = false, isAsking = false, isCancelled = false;
};

} // namespace platform
