// Keeps the program to one instance: the first process (the primary) listens, and later ones
// (secondaries) hand it their messages. Nothing happens before init(). GUI thread.
#pragma once

#include <QApplication>

#include <memory>

class SingleApplicationPrivate;

class SingleApplication : public QApplication {
    Q_OBJECT

public:
    enum Option {
        UserMode = 0x01, // only processes of the same user meet
        NotifyOfSecondaries = 0x04,
        AnyVersion = 0x08,
        AnyPath = 0x10,
    };
    enum SendMode { NonBlocking, BlockUntilPrimaryExit };

    SingleApplication(int &argc, char **argv);
    ~SingleApplication() override;

    // Without `allowSecondary` a later process ends here, with 0. One that gets no shared memory ends with 1.
    void init(bool allowSecondary, int options, int timeoutMs, const QString &extraKeyData = QString());
    bool isSecondary() const;
    qint64 primaryPid() const;
    // A primary that ends may take long, and would lose what it is told. Later processes start for themselves.
    void leave();

    // False when nobody listens, or no longer. A busy primary reads it when it finds the time.
    bool sendMessage(const QByteArray &message, int timeoutMs, SendMode mode = NonBlocking);

signals:
    void instanceStarted();
    void receivedMessage(quint32 instanceId, const QByteArray &message);

private:
    [[noreturn]] void abortOnError();

    std::unique_ptr<SingleApplicationPrivate> d;
};
