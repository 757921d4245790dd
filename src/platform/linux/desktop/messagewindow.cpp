// A window is a socket in the user's private temporary folder, named after its id. Its class name
// is a link to that socket.

#include "platform/messagewindow.h"

#include <QDeadlineTimer>
#include <QDir>

#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>
#include <vector>

using platform::MessageWindow;

namespace {

struct Envelope {
    quint64 sender, dataId, size;
};

class Connection {
public:
    Connection(int descriptor, int timeoutMs)
        : descriptor(descriptor)
    {
        const timeval limit = { timeoutMs / 1000, timeoutMs % 1000 * 1000 };
        for (const int option : { SO_RCVTIMEO, SO_SNDTIMEO })
            setsockopt(descriptor, SOL_SOCKET, option, &limit, sizeof limit);
    }
    ~Connection() { close(descriptor); }
    Q_DISABLE_COPY_MOVE(Connection)

    bool read(void *data, size_t size) const
    {
        return !size || recv(descriptor, data, size, MSG_WAITALL) == ssize_t(size);
    }
    bool write(const void *data, size_t size) const
    {
        return send(descriptor, data, size, MSG_NOSIGNAL) == ssize_t(size);
    }

    const int descriptor;
};

} // namespace

static std::vector<MessageWindow *> ownWindows;

static QByteArray pathOf(const QByteArray &name)
{
    return QFile::encodeName(QDir::tempPath()) + "/window-" + name.toPercentEncoding();
}

static sockaddr_un addressOf(quint64 window)
{
    sockaddr_un address = { AF_UNIX, {} };
    qstrncpy(address.sun_path, pathOf(QByteArray::number(window)).constData(), sizeof address.sun_path);
    return address;
}

static int newSocket()
{
    return socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
}

static bool connectTo(const Connection &connection, quint64 window)
{
    const sockaddr_un address = addressOf(window);
    return connect(connection.descriptor, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0;
}

static bool isSameUser(const Connection &connection)
{
    ucred peer;
    socklen_t size = sizeof peer;
    return getsockopt(connection.descriptor, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

MessageWindow::MessageWindow(Handler handler)
    : handler(std::move(handler))
{
    static quint16 count = 0;
    windowId = quint64(getpid()) << 16 | ++count;
    ownWindows.push_back(this);
}

MessageWindow::~MessageWindow()
{
    ownWindows.erase(std::find(ownWindows.begin(), ownWindows.end(), this));
    if (!namePath.isEmpty())
        unlink(namePath.constData());
    unlink(addressOf(windowId).sun_path);
    close(listener);
}

std::unique_ptr<MessageWindow> MessageWindow::create(const QByteArray &className, Handler handler)
{
    if (findMessageWindow(className))
        return nullptr;
    std::unique_ptr<MessageWindow> window(new MessageWindow(std::move(handler)));
    const sockaddr_un address = addressOf(window->windowId);
    unlink(address.sun_path);
    window->listener = newSocket();
    if (bind(window->listener, reinterpret_cast<const sockaddr *>(&address), sizeof address) != 0
        || listen(window->listener, SOMAXCONN) != 0)
        return nullptr;
    if (className.isEmpty())
        return window;

    // A link that is still there was left by a crash.
    const QByteArray name = pathOf(className);
    unlink(name.constData());
    if (symlink(address.sun_path, name.constData()) != 0)
        return nullptr;
    window->namePath = name;
    return window;
}

int MessageWindow::run()
{
    for (exitCode.reset(); !exitCode;)
        receive();
    return *exitCode;
}

void MessageWindow::destroy()
{
    handler(destroyMessage, 0, 0, {});
}

void MessageWindow::receive()
{
    constexpr int patienceMs = 5000;
    constexpr quint64 largestMessage = 1 << 30;
    const Connection connection(accept4(listener, nullptr, nullptr, SOCK_CLOEXEC), patienceMs);
    Envelope envelope;
    if (!isSameUser(connection) || !connection.read(&envelope, sizeof envelope) || envelope.size > largestMessage)
        return;
    QByteArray data(int(envelope.size), Qt::Uninitialized);
    if (!connection.read(data.data(), envelope.size))
        return;
    const qint64 answer = handler(dataMessage, envelope.sender, envelope.dataId, data);
    connection.write(&answer, sizeof answer);
}

bool MessageWindow::serveUntilReadable(int descriptor, int timeoutMs)
{
    for (const QDeadlineTimer deadline(timeoutMs); !deadline.hasExpired();) {
        std::vector<pollfd> waiting;
        for (const MessageWindow *window : ownWindows)
            waiting.push_back({ window->listener, POLLIN, 0 });
        waiting.push_back({ descriptor, POLLIN, 0 });
        poll(waiting.data(), waiting.size(), int(deadline.remainingTime()));

        const auto ready
            = std::find_if(waiting.begin(), waiting.end(), [](const pollfd &entry) { return entry.revents; });
        if (ready == waiting.end() - 1)
            return true;
        if (ready != waiting.end())
            ownWindows[size_t(ready - waiting.begin())]->receive();
    }
    return false;
}

quint64 platform::findMessageWindow(const QByteArray &className)
{
    const quint64 window = QFile::symLinkTarget(QFile::decodeName(pathOf(className))).section('-', -1).toULongLong();
    return window && connectTo(Connection(newSocket(), 1000), window) ? window : 0;
}

qint64 platform::sendMessageData(quint64 window, quint64 sender, quint64 dataId, const QByteArray &data, int timeoutMs)
{
    const Connection connection(newSocket(), timeoutMs);
    const Envelope envelope = { sender, dataId, quint64(data.size()) };
    qint64 answer;
    const bool answered = connectTo(connection, window) && connection.write(&envelope, sizeof envelope)
        && (data.isEmpty() || connection.write(data.constData(), envelope.size))
        && MessageWindow::serveUntilReadable(connection.descriptor, timeoutMs)
        && connection.read(&answer, sizeof answer);
    return answered ? answer : 0;
}
