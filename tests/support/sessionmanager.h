// A desktop's session manager. Programs that are started while it exists are asked before the session ends.
#pragma once

#include <QtDBus/QDBusVirtualObject>

struct _IceListenObj;
struct _SmsConn;

namespace testing {

class SessionManager : public QDBusVirtualObject {
public:
    SessionManager();
    ~SessionManager() override;

    // With one program in the session. When it has answered, the session ends or goes on.
    void logOut();
    void end();
    void goOn();
    // With "-session" and this, the next login starts it again.
    QString programId() const;

    void askToSave(int what, bool isLogout, int dialogs);

    _SmsConn *program = nullptr;
    bool isSaving = false, isRefused = false, hasAsked = false;
    bool isInhibited = false; // its own question names the program, and some desktops wait until it doesn't

private:
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &bus) override;
    void accept(_IceListenObj *listener);

    int listenerCount = 0;
    _IceListenObj **listeners = nullptr;
};

} // namespace testing
