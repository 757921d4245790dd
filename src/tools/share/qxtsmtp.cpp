#include "tools/share/qxtsmtp.h"

#include "platform/trace.h"

#include <QHostAddress>
#include <QNetworkProxy>

// Servers may scan a large message for minutes before they answer.
constexpr int SilenceLimitMs = 5 * 60 * 1000;
constexpr int MaxReplyLines = 200;
constexpr int MaxLineLength = 4096;

QxtSmtp::QxtSmtp(const SmtpAccount &account)
    : account(account)
{
    socket.setProxy(account.networkProxy());
    silence.setInterval(SilenceLimitMs);
    connect(&silence, &QTimer::timeout, this, [this] { finish(ConnectionFailed, tr("The server does not answer.")); });
    connect(&socket, &QSslSocket::readyRead, this, &QxtSmtp::onReadyRead);
    connect(&socket, &QSslSocket::bytesWritten, &silence, qOverload<>(&QTimer::start));
    connect(&socket, &QSslSocket::encryptedBytesWritten, &silence, qOverload<>(&QTimer::start));
    connect(&socket, &QSslSocket::errorOccurred, this, [this] { finish(ConnectionFailed, socket.errorString()); });
    connect(&socket, &QSslSocket::encrypted, this, [this] {
        if (state == Handshake)
            command(Ehlo, "EHLO " + clientName());
    });
}

QxtSmtp::~QxtSmtp()
{
    socket.disconnect();
    socket.abort();
}

void QxtSmtp::send(const QxtMailMessage &mail)
{
    message = mail;
    silence.start();
    QTimer::singleShot(0, this, [this] {
        if (account.secure)
            socket.connectToHostEncrypted(account.server, quint16(account.port));
        else
            socket.connectToHost(account.server, quint16(account.port));
    });
}

void QxtSmtp::onReadyRead()
{
    while (state != Done && socket.canReadLine()) {
        const QByteArray line = socket.readLine(MaxLineLength).trimmed();
        replyLines << line.mid(4);
        if (line.mid(3, 1) != "-")
            onReply(line.left(3).toInt(), std::exchange(replyLines, {}));
        else if (replyLines.size() > MaxReplyLines)
            break;
    }
    if (replyLines.size() > MaxReplyLines || socket.bytesAvailable() > MaxLineLength)
        finish(ConnectionFailed, tr("This is not a mail server."));
}

void QxtSmtp::onReply(int code, const QByteArrayList &lines)
{
    // Only replies are traced: the commands hold the password.
    platform::trace("SMTP %d %s\n", code, lines.last().constData());
    if (state == Data ? code == 354 : code / 100 == 2)
        return advance(lines);
    if (state == Login && code == 334 && !loginAnswers.isEmpty())
        return command(Login, loginAnswers.takeFirst().toBase64());
    if (state == Ehlo && code / 100 == 5)
        return command(Helo, "HELO " + clientName());

    const QString reason = QString("%1 %2").arg(code).arg(QString::fromUtf8(lines.join('\n')));
    switch (state) {
    case Login:
        return finish(AuthenticationFailed, reason);
    case Sender:
        return finish(SenderRejected, reason);
    case Recipient:
        return finish(RecipientRejected, reason);
    case Data:
    case Body:
        return finish(MailFailed, reason);
    default:
        return finish(ConnectionFailed, reason);
    }
}

// The server agreed to the last command.
void QxtSmtp::advance(const QByteArrayList &lines)
{
    switch (state) {
    case Greeting:
        return command(Ehlo, "EHLO " + clientName());
    case Ehlo:
    case Helo:
        return useExtensions(lines.mid(1));
    case StartTls:
        // What came in the clear after this reply must not pass for a part of the encrypted session.
        socket.readAll();
        state = Handshake;
        return socket.startClientEncryption();
    case Login:
        return beginMail();
    case Sender:
    case Recipient:
        if (recipientsNamed < message.recipients.size())
            return command(Recipient, "RCPT TO:<" + bareMailAddress(message.recipients[recipientsNamed++]) + '>');
        return command(Data, "DATA");
    case Data:
        socket.write(message.rfc2822());
        return command(Body, ".");
    case Body:
        return finish(Sent);
    case Handshake:
    case Done:
        return;
    }
}

void QxtSmtp::command(State next, const QByteArray &line)
{
    state = next;
    socket.write(line + "\r\n");
}

QByteArray QxtSmtp::clientName() const
{
    QHostAddress address = socket.localAddress();
    address.setScopeId(QString());
    if (address.isNull())
        return "localhost";
    return (address.protocol() == QAbstractSocket::IPv6Protocol ? "[IPv6:" : "[") + address.toString().toLatin1() + ']';
}

void QxtSmtp::useExtensions(const QByteArrayList &lines)
{
    QByteArrayList mechanisms;
    for (const QByteArray &line : lines) {
        // Old servers write "AUTH=LOGIN".
        const QByteArrayList words = line.toUpper().replace('=', ' ').split(' ');
        if (words.first() == "STARTTLS" && !socket.isEncrypted())
            return command(StartTls, "STARTTLS");
        if (words.first() == "AUTH")
            mechanisms += words;
    }
    if (account.auth == SmtpAccount::UserAndPassword)
        logIn(mechanisms);
    else
        beginMail();
}

static bool isOnThisMachine(const SmtpAccount &account)
{
    return account.proxy == SmtpAccount::NoProxy
        && (account.server == "localhost" || QHostAddress(account.server).isLoopback());
}

void QxtSmtp::logIn(const QByteArrayList &mechanisms)
{
    const QByteArray user = account.user.toUtf8(), password = account.password.toUtf8();
    // Whoever sits on the line can hide the offer of STARTTLS, and would then be told the password.
    if (!socket.isEncrypted() && !isOnThisMachine(account)) {
        finish(AuthenticationFailed, tr("The server offers no encryption, so the password was not sent."));
    } else if (mechanisms.contains("PLAIN")) {
        command(Login, "AUTH PLAIN " + QByteArrayList{ QByteArray(), user, password }.join('\0').toBase64());
    } else if (mechanisms.contains("LOGIN")) {
        loginAnswers = QByteArrayList{ user, password };
        command(Login, "AUTH LOGIN");
    } else {
        finish(AuthenticationFailed, tr("The server offers no login with user name and password."));
    }
}

void QxtSmtp::beginMail()
{
    command(Sender, "MAIL FROM:<" + bareMailAddress(message.sender) + '>');
}

void QxtSmtp::finish(Result result, const QString &reason)
{
    if (std::exchange(state, Done) == Done)
        return;
    silence.disconnect();
    if (result != ConnectionFailed) {
        socket.write("QUIT\r\n");
        socket.flush();
    }
    emit finished(result, reason);
}

#include "moc_qxtsmtp.cpp"
