// An SMTP client that delivers one message. It switches to TLS whenever the server offers it, and
// gives up on a certificate that can't be verified. It never blocks; deleting it aborts the sending.
#pragma once

#include "tools/share/qxtmailmessage.h"
#include "tools/share/smtpaccount.h"

#include <QSslSocket>
#include <QTimer>

class QxtSmtp : public QObject {
    Q_OBJECT

public:
    enum Result { Sent, ConnectionFailed, AuthenticationFailed, SenderRejected, RecipientRejected, MailFailed };
    Q_ENUM(Result)

    explicit QxtSmtp(const SmtpAccount &account);
    ~QxtSmtp() override;

    void send(const QxtMailMessage &mail);

signals:
    // Once, and never from within send(). The reason is in the server's or the socket's words.
    void finished(QxtSmtp::Result result, const QString &reason);

private:
    enum State { Greeting, Ehlo, Helo, StartTls, Handshake, Login, Sender, Recipient, Data, Body, Done };

    void onReadyRead();
    void onReply(int code, const QByteArrayList &lines);
    void advance(const QByteArrayList &lines);
    void command(State next, const QByteArray &line);
    QByteArray clientName() const;
    void useExtensions(const QByteArrayList &lines);
    void logIn(const QByteArrayList &mechanisms);
    void beginMail();
    void finish(Result result, const QString &reason = QString());

    const SmtpAccount account;
    QxtMailMessage message;
    QSslSocket socket;
    QTimer silence;
    State state = Greeting;
    QByteArrayList replyLines;
    QByteArrayList loginAnswers; // to the server's next challenges
    int recipientsNamed = 0;
};
