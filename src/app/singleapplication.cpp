// On the socket everything travels as frames: a 64-bit length, then the body, each confirmed by one
// byte. The first frame of a connection says who is calling; the others are messages.

#include "app/singleapplication.h"

#include "app/instanceblock.h"
#include "platform/process.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QLocalServer>
#include <QLocalSocket>
#include <QRandomGenerator>
#include <QtEndian>

#include <optional>

namespace {

enum ConnectionType : qint8 { NewInstance = 1, SecondaryInstance, Reconnect };

struct ConnectionInfo {
    std::optional<qint64> announcedLength;
    std::optional<quint32> instanceId; // known from the first frame on
};

} // namespace

class SingleApplicationPrivate {
public:
    explicit SingleApplicationPrivate(SingleApplication *owner)
        : owner(owner)
    {
    }

    void generateBlockServerName(const QString &extraKeyData);
    void startPrimary();
    bool connectToPrimary(const QDeadlineTimer &deadline, ConnectionType type);
    void writeMessage(const QByteArray &message, const QDeadlineTimer &deadline);

    SingleApplication *const owner;
    int options = 0;
    QString key;
    std::unique_ptr<InstanceBlock> block;
    std::unique_ptr<QLocalSocket> socket;
    std::unique_ptr<QLocalServer> server;

private:
    void writeFrame(const QByteArray &bytes, const QDeadlineTimer &deadline);
    void slotConnectionEstablished();
    void slotDataAvailable(QLocalSocket *client, ConnectionInfo *info);
    bool takeBody(const QByteArray &body, ConnectionInfo *info);
    bool readInitMessage(const QByteArray &body, ConnectionInfo *info);
};

void SingleApplicationPrivate::generateBlockServerName(const QString &extraKeyData)
{
    QString identity = "SingleApplication" + QCoreApplication::applicationName() + QCoreApplication::organizationName()
        + QCoreApplication::organizationDomain() + extraKeyData;
    if (!(options & SingleApplication::AnyVersion))
        identity += QCoreApplication::applicationVersion();
    if (!(options & SingleApplication::AnyPath))
        identity += QCoreApplication::applicationFilePath().toLower();
    if (options & SingleApplication::UserMode)
        identity += platform::userName();
    key = QCryptographicHash::hash(identity.toUtf8(), QCryptographicHash::Sha256).toBase64().replace('/', '_');
}

void SingleApplicationPrivate::startPrimary()
{
    QLocalServer::removeServer(key);
    server = std::make_unique<QLocalServer>();
    server->setSocketOptions(
        options & SingleApplication::UserMode ? QLocalServer::UserAccessOption : QLocalServer::WorldAccessOption);
    server->listen(key);
    QObject::connect(server.get(), &QLocalServer::newConnection, server.get(), [this] { slotConnectionEstablished(); });
}

// False when nobody listens.
bool SingleApplicationPrivate::connectToPrimary(const QDeadlineTimer &deadline, ConnectionType type)
{
    if (!socket)
        socket = std::make_unique<QLocalSocket>();
    if (socket->state() == QLocalSocket::ConnectedState)
        return true;

    for (socket->connectToServer(key); !socket->waitForConnected(int(deadline.remainingTime()));) {
        if (deadline.hasExpired())
            return false;
        // Spreads processes that were started at the same moment.
        QThread::msleep(QRandomGenerator::global()->bounded(8, 18));
        socket->connectToServer(key);
    }

    QByteArray greeting;
    QDataStream out(&greeting, QIODevice::WriteOnly);
    out.setVersion(QDataStream::Qt_5_6);
    out << key.toLatin1() << qint8(type) << block->instanceNumber();
    out << qChecksum(greeting.constData(), uint(greeting.size()));
    writeMessage(greeting, deadline);
    return true;
}

void SingleApplicationPrivate::writeMessage(const QByteArray &message, const QDeadlineTimer &deadline)
{
    QByteArray header(sizeof(qint64), Qt::Uninitialized);
    qToBigEndian<qint64>(message.size(), header.data());
    writeFrame(header, deadline);
    writeFrame(message, deadline);
}

// Waits for the confirmation, but not for ever: what a busy primary hasn't read yet waits in the socket.
void SingleApplicationPrivate::writeFrame(const QByteArray &bytes, const QDeadlineTimer &deadline)
{
    socket->write(bytes);
    socket->flush();
    if (socket->bytesAvailable() || socket->waitForReadyRead(int(deadline.remainingTime())))
        socket->getChar(nullptr);
}

void SingleApplicationPrivate::slotConnectionEstablished()
{
    while (QLocalSocket *client = server->nextPendingConnection()) {
        const auto onData
            = [this, client, info = std::make_shared<ConnectionInfo>()] { slotDataAvailable(client, info.get()); };
        QObject::connect(client, &QLocalSocket::readyRead, client, onData);
        QObject::connect(client, &QLocalSocket::disconnected, client, &QObject::deleteLater);
    }
}

// The caller may have sent everything at once and gone, and answering it would then end the connection.
// So all that is there is read first.
void SingleApplicationPrivate::slotDataAvailable(QLocalSocket *client, ConnectionInfo *info)
{
    QByteArray confirmations;
    while (client->bytesAvailable() >= info->announcedLength.value_or(sizeof(qint64))) {
        if (!info->announcedLength)
            info->announcedLength = qFromBigEndian<qint64>(client->read(sizeof(qint64)).constData());
        else if (!takeBody(client->read(*std::exchange(info->announcedLength, std::nullopt)), info))
            return client->close();
        confirmations += '\n';
    }
    client->write(confirmations);
    client->flush();
}

bool SingleApplicationPrivate::takeBody(const QByteArray &body, ConnectionInfo *info)
{
    if (!info->instanceId)
        return readInitMessage(body, info);
    // Queued: the receiver may open a dialog, and the socket may go meanwhile.
    QTimer::singleShot(0, owner, [this, id = *info->instanceId, body] { emit owner->receivedMessage(id, body); });
    return true;
}

bool SingleApplicationPrivate::readInitMessage(const QByteArray &body, ConnectionInfo *info)
{
    QDataStream in(body);
    in.setVersion(QDataStream::Qt_5_6);
    QByteArray callersKey;
    qint8 type;
    quint32 instanceId;
    quint16 checksum;
    in >> callersKey >> type >> instanceId >> checksum;
    if (in.status() != QDataStream::Ok || QLatin1String(callersKey) != key
        || checksum != qChecksum(body.constData(), uint(body.size()) - sizeof checksum))
        return false;

    info->instanceId = instanceId;
    if (type == NewInstance || (type == SecondaryInstance && options & SingleApplication::NotifyOfSecondaries))
        emit owner->instanceStarted();
    return true;
}

SingleApplication::SingleApplication(int &argc, char **argv)
    : QApplication(argc, argv)
    , d(std::make_unique<SingleApplicationPrivate>(this))
{
}

SingleApplication::~SingleApplication() = default;

void SingleApplication::init(bool allowSecondary, int options, int timeoutMs, const QString &extraKeyData)
{
    d->options = options;
    d->generateBlockServerName(extraKeyData);
    d->block = std::make_unique<InstanceBlock>(d->key);
    if (!d->block->join([this] { d->startPrimary(); }))
        abortOnError();
    if (d->block->isPrimary())
        return;

    if (!allowSecondary) {
        d->connectToPrimary(QDeadlineTimer(timeoutMs), NewInstance);
        d.reset();
        ::exit(EXIT_SUCCESS);
    }
    if (options & NotifyOfSecondaries)
        d->connectToPrimary(QDeadlineTimer(timeoutMs), SecondaryInstance);
}

void SingleApplication::abortOnError()
{
    qCritical("SingleApplication: %s", qUtf8Printable(d->block->errorText()));
    d.reset();
    ::exit(EXIT_FAILURE);
}

bool SingleApplication::isSecondary() const
{
    return !d->server;
}

qint64 SingleApplication::primaryPid() const
{
    return d->block ? d->block->primaryPid() : -1;
}

void SingleApplication::leave()
{
    if (isSecondary())
        return;
    // In this order: closing the server removes its address, which may be the next primary's by then.
    d->server.reset();
    d->block.reset();
}

bool SingleApplication::sendMessage(const QByteArray &message, int timeoutMs, SendMode mode)
{
    const QDeadlineTimer deadline(timeoutMs);
    if (!d->block || !isSecondary() || !d->connectToPrimary(deadline, Reconnect))
        return false;
    d->writeMessage(message, deadline);
    if (d->socket->state() != QLocalSocket::ConnectedState)
        return false;
    if (mode == BlockUntilPrimaryExit)
        d->socket->waitForDisconnected(-1);
    return true;
}

#include "moc_singleapplication.cpp"
