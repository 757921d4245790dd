/*
 * Turns pictures into mail attachments and passes them on, either to the user's mail program or to
 * the SMTP server of the account. The attachments are prepared first, then the user confirms what
 * is lost or left in them, and one message is built that serves both ways. Each way answers an
 * error text and sets the shared flag for an abort, because an empty text alone doesn't mean that
 * the mail went out. Errors are shown in one place, at the end of the sending.
 */
#include "tools/share/email.h"

#include "core/displaytext.h"
#include "core/unsavedwork.h"
#include "platform/mail.h"
#include "tools/share/mailattachments.h"
#include "tools/share/qxtsmtp.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QProgressDialog>

constexpr int namesInMessage = 20;

Email::Result Email::send(const PictureSources &pictures, const MailParameters &parameters, const SmtpAccount &account)
{
    // Shared, because the job holds its own reference and the attachments must live as long as
    // either side uses them.
    const auto prepared = std::make_shared<MailAttachments>(pictures, parameters);
    const auto prepare = [prepared](LongWork &work) { prepared->prepare(work); };
    const MailAttachments &attachments = *prepared;
    // The lists to confirm are filled by the preparation, so the question comes only after that
    // has succeeded.
    if (!waitForDisk(prepare, Patience::UserDecides, tr("Preparing the files...")) || !confirmAttachments(attachments))
        return NotSent;

    QxtMailMessage message;
    message.sender = account.address;
    message.recipients = splitMailAddresses(parameters.recipient);
    message.subject = parameters.subject;
    message.body = parameters.text + "\n----------------\n\n";
    message.attachments = attachments.contents;

    QString error;
    // One file that fails stops the whole mail; the recipients never get an incomplete set.
    if (!attachments.failed.isEmpty())
        error = tr("Nothing was sent, because these files could not be attached:") + "\n\n"
            + firstNames(attachments.failed, namesInMessage);
    else if (attachments.tooLarge)
        error = tr("The files are too large for an email.");
    else
        error = parameters.useDefaultClient ? sendByClient(message, prepared) : sendBySmtp(message, account);
    // The flag is read only here, where one of the two ways has run and has set it.
    if (error.isEmpty())
        return aborted ? NotSent : parameters.useDefaultClient ? InMailProgram : AcceptedByServer;
    showMessage(parent, tr("Email"), error);
    return NotSent;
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
    // With failed files the question is left out, since the caller then refuses to send anyway.
    if (text.isEmpty() || !attachments.failed.isEmpty())
        return true;
    return confirmWarning(parent, tr("Email"), text + tr("Do you want to send them?"));
}

QString Email::sendByClient(const QxtMailMessage &message, const std::shared_ptr<const MailAttachments> &attachments)
{
    platform::MailRequest request;
    request.to = message.recipients;
    request.subject = message.subject;
    request.body = message.body;
    request.files = attachments->paths;
    request.names = attachments->names;
    const auto started = askDisk([request, attachments] { return platform::composeMail(request); });
    aborted = !started;
    // No answer counts as an abort: the flag is set and the error stays empty, so no message
    // appears. Only a definite false gives the error text.
    return started.value_or(true) ? QString() : tr("The mail client could not be started.");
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
    // The dialog belongs to the parent window and can be destroyed with it while exec() runs; the
    // pointer then becomes null and the delete below does nothing.
    QPointer<QProgressDialog> progress = new QProgressDialog(tr("Sending..."), tr("Abort"), 0, 0, parent);
    progress->setWindowTitle(tr("Email"));
    progress->setWindowModality(Qt::WindowModal);
    QString error;
    QxtSmtp smtp(account);
    QObject::connect(&smtp, &QxtSmtp::finished, progress, [&](QxtSmtp::Result result, const QString &reason) {
        if (result != QxtSmtp::Sent)
            error = failures[result] + reason;
        // Failures accept the dialog too. A result other than Accepted therefore means an abort,
        // and a failure keeps its text.
        progress->accept();
    });
    smtp.send(message);
    const UnsavedWork unsavedWork([] { return true; }, UnsavedWork::Runs);
    aborted = progress->exec() != QDialog::Accepted;
    delete progress;
    return error;
}
