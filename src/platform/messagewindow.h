// An invisible window that takes messages from other programs of the same user. It needs no event
// loop; all windows of a process belong to one thread.
#pragma once

#include <QByteArray>

#include <functional>
#include <memory>
#include <optional>

namespace platform {

enum : quint32 { destroyMessage = 0x2, dataMessage = 0x4A };

class MessageWindow {
public:
    using Handler = std::function<qint64(quint32 message, quint64 sender, quint64 dataId, const QByteArray &data)>;

    // Null when the name is in use or there is no way to listen. A window that only takes replies needs no name.
    static std::unique_ptr<MessageWindow> create(const QByteArray &className, Handler handler);
    ~MessageWindow();
    Q_DISABLE_COPY_MOVE(MessageWindow)

    quint64 id() const { return windowId; }

    // Handles messages until quit() and answers its code.
    int run();
    void quit(int code) { exitCode = code; }

    // Hands destroyMessage to the handler.
    void destroy();

private:
    explicit MessageWindow(Handler handler);
    void receive();
    static bool serveUntilReadable(int descriptor, int timeoutMs);
    friend qint64 sendMessageData(quint64, quint64, quint64, const QByteArray &, int);

    Handler handler;
    quint64 windowId;
    int listener = -1;
    QByteArray namePath;
    std::optional<int> exitCode;
};

// 0 when there is none.
quint64 findMessageWindow(const QByteArray &className);

// The answer of the window's handler, or 0 when there is none in time. Meanwhile this process's
// own windows take their messages, so the receiver may send back.
qint64 sendMessageData(quint64 window, quint64 sender, quint64 dataId, const QByteArray &data, int timeoutMs);

} // namespace platform
