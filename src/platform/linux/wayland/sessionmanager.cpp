#include "platform/linux/wayland/sessionmanager.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusReply>
#include <QFile>
#include <QSocketNotifier>
#include <QWidget>

#include <qpa/qwindowsysteminterface.h>

#include <X11/SM/SMlib.h>

#include <cstdlib>
#include <pwd.h>
#include <unistd.h>

using platform::WaylandSessionManager;

// While windows still ask before a logout, KDE refuses new clients, and the library would wait for ever.
static bool isKdeLoggingOut()
{
    constexpr int timeoutMs = 2000;
    QDBusMessage call = QDBusMessage::createMethodCall(
        "org.kde.ksmserver", "/KSMServer", "org.kde.KSMServerInterface", "isShuttingDown");
    call.setAutoStartService(false);
    return QDBusReply<bool>(QDBusConnection::sessionBus().call(call, QDBus::Block, timeoutMs)).value();
}

WaylandSessionManager::WaylandSessionManager(const QString &id, const QString &key)
    : QPlatformSessionManager(id, key)
{
    if (!qEnvironmentVariableIsEmpty("SESSION_MANAGER") && !isKdeLoggingOut())
        connect();
}

WaylandSessionManager::~WaylandSessionManager()
{
    if (connection)
        SmcCloseConnection(connection, 0, nullptr);
}

void WaylandSessionManager::connect()
{
    // The library's own handler ends the program when the manager goes.
    IceSetIOErrorHandler([](IceConn) {});

    SmcCallbacks callbacks = {};
    callbacks.save_yourself.client_data = callbacks.shutdown_cancelled.client_data = this;
    callbacks.save_yourself.callback = [](SmcConn, SmPointer self, int what, int isLogout, int dialogs, int) {
        // Until this has returned, the library lets nobody know that the logout was cancelled.
        const auto save = [=] { static_cast<WaylandSessionManager *>(self)->saveYourself(what, isLogout, dialogs); };
        QMetaObject::invokeMethod(qApp, save, Qt::QueuedConnection);
    };
    callbacks.shutdown_cancelled.callback
        = [](SmcConn, SmPointer self) { static_cast<WaylandSessionManager *>(self)->onCancelled(); };
    callbacks.save_complete.callback = [](SmcConn, SmPointer) {};
    callbacks.die.callback = [](SmcConn, SmPointer) {
        QWindowSystemInterface::handleApplicationTermination<QWindowSystemInterface::SynchronousDelivery>();
    };

    constexpr unsigned long all
        = SmcSaveYourselfProcMask | SmcDieProcMask | SmcSaveCompleteProcMask | SmcShutdownCancelledProcMask;
    QByteArray former = m_sessionId.toLatin1();
    char *id = nullptr, error[256];
    connection = SmcOpenConnection(nullptr, nullptr, SmProtoMajor, SmProtoMinor, all, &callbacks,
        former.isEmpty() ? nullptr : former.data(), &id, sizeof error, error);
    if (!connection)
        return;
    m_sessionId = QString::fromLatin1(id);
    std::free(id);
    describeProgram();
    notifier = std::make_unique<QSocketNotifier>(
        IceConnectionNumber(SmcGetIceConnection(connection)), QSocketNotifier::Read);
    QObject::connect(notifier.get(), &QSocketNotifier::activated, notifier.get(), [this] { readMessages(); });
}

// With this the next login starts the program again, where the user wants that.
void WaylandSessionManager::describeProgram()
{
    QByteArray program = QFile::encodeName(QCoreApplication::applicationFilePath()), option = "-session",
               id = m_sessionId.toLatin1();
    const passwd *entry = getpwuid(geteuid());
    QByteArray user = entry ? entry->pw_name : "";
    const auto value = [](QByteArray &text) { return SmPropValue{ text.size(), text.data() }; };
    SmPropValue command[] = { value(program), value(option), value(id) }, owner = value(user);
    const auto property = [](const char *name, const char *type, int count, SmPropValue *values) {
        return SmProp{ const_cast<char *>(name), const_cast<char *>(type), count, values };
    };
    SmProp properties[] = { property(SmProgram, SmARRAY8, 1, command), property(SmUserID, SmARRAY8, 1, &owner),
        property(SmCloneCommand, SmLISTofARRAY8, 1, command), property(SmRestartCommand, SmLISTofARRAY8, 3, command) };
    SmProp *pointers[std::size(properties)];
    std::transform(std::begin(properties), std::end(properties), pointers, [](SmProp &one) { return &one; });
    SmcSetProperties(connection, int(std::size(pointers)), pointers);
}

void WaylandSessionManager::readMessages()
{
    if (IceProcessMessages(SmcGetIceConnection(connection), nullptr, nullptr) == IceProcessMessagesSuccess)
        return;
    notifier->setEnabled(false);
    turn.exit(false);
}

void WaylandSessionManager::saveYourself(int what, bool isLogout, int dialogs)
{
    isAsking = isCancelled = false;
    mayAsk = dialogs == SmInteractStyleAny;
    if (isLogout && what != SmSaveLocal)
        appCommitData(); // asks the user
    if (what != SmSaveGlobal && !isCancelled)
        appSaveState();
    if (std::exchange(isAsking, false))
        SmcInteractDone(connection, isCancelled);
    SmcSaveYourselfDone(connection, !isCancelled);
}

// GNOME lets the user cancel while we ask.
void WaylandSessionManager::onCancelled()
{
    turn.exit(false);
    QWidget *question = std::exchange(isAsking, false) ? QApplication::activeModalWidget() : nullptr;
    if (question)
        question->close();
}

bool WaylandSessionManager::allowsInteraction()
{
    const auto onTurn = [](SmcConn, SmPointer self) { static_cast<WaylandSessionManager *>(self)->turn.exit(true); };
    if (std::exchange(mayAsk, false) && SmcInteractRequest(connection, SmDialogNormal, onTurn, this))
        isAsking = turn.exec();
    return isAsking;
}
