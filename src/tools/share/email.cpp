#include "tools/share/email.h"

#include "core/displaytext.h"
#include "tools/share/mailattachments.h"
#include "tools/share/mapimail.h"
#include "tools/share/qxtsmtp.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QProgressDialog>

// The message is built in memory. No server takes one that comes near this.
constexpr qint64 MaxAttachedBytes = 500 << 20;
constexpr int namesInMessage = 20;

static QByteArray contentTypeOf(const QString &name)
{
    static const QHash<QString, QByteArray> types
        = { { "jpg", "image/jpeg" }, { "jpeg", "image/jpeg" }, { "png", "image/png" }, { "gif", "image/gif" } };
    return types.value(QFileInfo(name).suffix().toLower(), "application/octet-stream");
}

bool Email::send(
    const QStringList &files, const QString &extraText, const MailParameters &parameters, const SmtpAccount &account)
{
    const std::unique_ptr<MailAttachments, LeaveThread> preparing(new MailAttachments(files, parameters));
    if (!execReaderWithProgress(preparing.get(), parent))
        return false;
    const MailAttachments &attachments = *preparing;
    if (attachments.wasCancelled() || !confirmAttachments(attachments))
        return false;

    QxtMailMessage message;
    message.sender = account.address;
    message.recipients = splitMailAddresses(parameters.recipient);
    message.subject = parameters.subject;
    message.body = parameters.text + "\n----------------\n" + extraText + "\n";

    QString error;
    if (!attachments.failed.isEmpty())
        error = notAttachedText(attachments.failed);
    else if (parameters.useDefaultClient)
        error = sendByClient(message, attachments);
    else if (error = readAttachments(message, attachments); error.isEmpty())
        error = sendBySmtp(message, account);
    if (error.isEmpty())
        return !aborted;
    showMessage(parent, tr("Email"), error);
    return false;
}

bool Email::confirmAttachments(const MailAttachments &attachments) const
{
    const auto list = [](const QString &title, const QStringList &lines) {
        return title + "\n\n" + firstNames(lines, namesInMessage) + "\n\n";
    };
    QString text;
    if (!attachments.uncleaned.isEmpty())
        text += list(
            tr("The metadata of these files can't be deleted and would go out with them:"), attachments.uncleaned);
    if (!attachments.reduced.isEmpty())
        text += list(tr("As JPEG images, these files lose:"), attachments.reduced);
    if (text.isEmpty() || !attachments.failed.isEmpty())
        return true;
    return confirmWarning(parent, tr("Email"), text + tr("Do you want to send them?"));
}

QString Email::notAttachedText(const QStringList &files)
{
    return tr("Nothing was sent, because these files could not be attached:") + "\n\n"
        + firstNames(files, namesInMessage);
}

QString Email::readAttachments(QxtMailMessage &message, const MailAttachments &attachments)
{
    qint64 total = 0;
    for (int i = 0; i < attachments.paths.size(); ++i) {
        QFile file(attachments.paths[i]);
        total += file.size();
        if (total > MaxAttachedBytes)
            return tr("The files are too large for an email.");
        const QByteArray content = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        if (file.error())
            return notAttachedText({ file.fileName() });
        message.attachments.append({ attachments.names[i], contentTypeOf(attachments.names[i]), content });
    }
    return QString();
}

QString Email::sendByClient(const QxtMailMessage &message, const MailAttachments &attachments)
{
    MapiMail mail;
    platform::MailRequest request;
    request.to = message.recipients;
    request.subject = message.subject;
    request.body = message.body;
    request.files = attachments.paths;
    request.names = attachments.names;
    mail.logon();
    return mail.send(request) ? QString() : tr("The mail client could not be started.");
}

QString Email::sendBySmtp(const QxtMailMessage &message, const SmtpAccount &account)
{
    const QMap<QxtSmtp::Result, QString> failures = {
        { QxtSmtp::ConnectionFailed, tr("Connection failed: ") },
        { QxtSmtp::AuthenticationFailed, tr("Authentication failed: ") },
        { QxtSmtp::SenderRejected, tr("Sender rejected: ") },
        { QxtSmtp::RecipientRejected, tr("Recipient rejected: ") },
        { QxtSmtp::MailFailed, tr("Sending of email failed: ") },
    };
    QPointer<QProgressDialog> progress = new QProgressDialog(tr("Sending..."), tr("Abort"), 0, 0, parent);
    progress->setWindowTitle(tr("Email"));
    progress->setWindowModality(Qt::WindowModal);
    QString error;
    QxtSmtp smtp(account);
    QObject::connect(&smtp, &QxtSmtp::finished, progress, [&](QxtSmtp::Result result, const QString &reason) {
        if (result != QxtSmtp::Sent)
            error = failures[result] + reason;
        progress->accept();
    });
    smtp.send(message);
    aborted = progress->exec() != QDialog::Accepted;
    delete progress;
    return error;
}
