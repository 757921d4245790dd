/*
 * Plays the manager's side of the X session protocol inside the test process, and answers on the
 * session bus for a desktop's manager. The constructor opens the sockets and publishes their
 * addresses in the environment, so programs started later find them. Socket notifiers then lead
 * from accept() to the protocol messages, and the callbacks turn these into isSaving, hasAsked and
 * isRefused. A test calls logOut(), reads the flags and goes on with end() or goOn(). These calls
 * go to the program that registered last, so one must have registered before.
 */
#include "tests/support/sessionmanager.h"

#include "tests/support/desktop.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QSocketNotifier>

#include <X11/SM/SMlib.h>

using testing::SessionManager;

// Accepts a client whatever its host name, so that programs need no entry in an ICE authority
// file.
static int letIn(char *)
{
    return true;
}

static SessionManager *of(SmPointer manager)
{
    return static_cast<SessionManager *>(manager);
}

SessionManager::SessionManager()
{
    // The library's default handler would end the whole test process when a connection breaks.
    IceSetIOErrorHandler([](IceConn) {}); // a program that ends
    // Static, so that onNewClient can use it without a capture and still convert to a plain
    // function pointer. A later manager overwrites it with its own address.
    static SmsCallbacks callbacks;
    callbacks.register_client = { [](SmsConn client, SmPointer self, char *formerId) -> Status {
                                     SmsRegisterClientReply(client, formerId ? formerId : SmsGenerateClientID(client));
                                     of(self)->program = client;
                                     // The protocol wants a local save right after a client
                                     // without a former ID has registered. It needs the program
                                     // set above.
                                     if (!formerId)
                                         of(self)->askToSave(SmSaveLocal, false, SmInteractStyleNone);
                                     return true;
                                 },
        this };
    callbacks.interact_request = { [](SmsConn client, SmPointer self, int) {
                                      of(self)->hasAsked = true;
                                      SmsInteract(client);
                                  },
        this };
    callbacks.interact_done = { [](SmsConn client, SmPointer self, int isCancelled) {
                                   // True when the user cancelled the logout in the program's
                                   // dialog. isSaving stays set until the program also reports
                                   // that its save is done.
                                   of(self)->isRefused = isCancelled;
                                   if (isCancelled)
                                       SmsShutdownCancelled(client);
                               },
        this };
    callbacks.save_yourself_done = { [](SmsConn, SmPointer self, int) { of(self)->isSaving = false; }, this };
    // The mask below announces these messages too, so the library needs a function for them even
    // where nothing is to be done.
    callbacks.save_yourself_request.callback = [](SmsConn, SmPointer, int, int, int, int, int) {};
    callbacks.save_yourself_phase2_request.callback = [](SmsConn, SmPointer) {};
    callbacks.close_connection.callback = [](SmsConn, SmPointer, int, char **) {};
    callbacks.set_properties.callback = [](SmsConn, SmPointer, int, SmProp **) {};
    callbacks.delete_properties.callback = [](SmsConn, SmPointer, int, char **) {};
    callbacks.get_properties.callback = [](SmsConn, SmPointer) {};
    const SmsNewClientProc onNewClient
        = [](SmsConn, SmPointer, unsigned long *mask, SmsCallbacks *wanted, char **) -> Status {
        *mask = (SmsGetPropertiesProcMask << 1) - 1; // all
        *wanted = callbacks;
        return true;
    };

    char error[256];
    SmsInitialize("test", "1", onNewClient, nullptr, letIn, sizeof error, error);
    IceListenForConnections(&listenerCount, &listeners, sizeof error, error);
    for (int i = 0; i < listenerCount; ++i) {
        IceSetHostBasedAuthProc(listeners[i], letIn);
        auto *notifier = new QSocketNotifier(IceGetListenConnectionNumber(listeners[i]), QSocketNotifier::Read, this);
        connect(notifier, &QSocketNotifier::activated, this, [this, i] { accept(listeners[i]); });
    }
    // Only possible once the listeners exist, as the addresses come from them.
    qputenv("SESSION_MANAGER", IceComposeNetworkIdList(listenerCount, listeners));
    QDBusConnection bus = QDBusConnection::sessionBus();
    bus.registerVirtualObject("/org/gnome/SessionManager", this);
    bus.registerService("org.gnome.SessionManager");
}

SessionManager::~SessionManager()
{
    qunsetenv("SESSION_MANAGER");
    // The notifiers go first, because their handlers use the listeners and watch descriptors that
    // are closed with them.
    qDeleteAll(findChildren<QSocketNotifier *>());
    IceFreeListenObjs(listenerCount, listeners);
}

bool SessionManager::handleMessage(const QDBusMessage &call, const QDBusConnection &bus)
{
    // Each other call that arrives here clears the flag, so it tells whether the latest call was
    // an inhibition.
    isInhibited = call.member() == "Inhibit";
    return bus.send(isInhibited ? call.createReply(1u) : call.createReply());
}

void SessionManager::accept(IceListenObj listener)
{
    IceAcceptStatus status;
    const IceConn connection = IceAcceptConnection(listener, &status);
    if (!connection)
        return;
    auto *notifier = new QSocketNotifier(IceConnectionNumber(connection), QSocketNotifier::Read, this);
    // A closed socket stays readable, so without switching the notifier off it would fire without
    // end.
    connect(notifier, &QSocketNotifier::activated, this, [=] {
        if (IceProcessMessages(connection, nullptr, nullptr) != IceProcessMessagesSuccess)
            notifier->setEnabled(false);
    });
}

void SessionManager::askToSave(int what, bool isLogout, int dialogs)
{
    isSaving = true;
    SmsSaveYourself(program, what, isLogout, dialogs, false);
}

void SessionManager::logOut()
{
    // The save after the registration may still be running. Its end would otherwise pass for the
    // answer to the logout, and its flags would mix with the new ones.
    eventually([this] { return !isSaving; });
    isRefused = hasAsked = false;
    askToSave(SmSaveBoth, true, SmInteractStyleAny);
}

QString SessionManager::programId() const
{
    return SmsClientID(program);
}

void SessionManager::end()
{
    SmsDie(program);
}

void SessionManager::goOn()
{
    SmsShutdownCancelled(program);
}
