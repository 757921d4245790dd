// Sends files by mail, through the user's mail program or straight to the server. GUI thread.
#pragma once

#include "image/picturesource.h"

#include <QCoreApplication>
#include <QPointer>
#include <QWidget>

#include <memory>

class MailAttachments;
struct MailParameters;
struct QxtMailMessage;
struct SmtpAccount;

class Email {
    Q_DECLARE_TR_FUNCTIONS(Email)

public:
    explicit Email(QWidget *parent)
        : parent(parent)
    {
    }

    // A mail program tells nothing of what becomes of the mail.
    enum Result { NotSent, InMailProgram, AcceptedByServer };

    // Returns when it is done or aborted, and has told the user what went wrong.
    Result send(const PictureSources &pictures, const MailParameters &parameters, const SmtpAccount &account);

private:
    // Asks about what the recipients would get too much of, or too little.
    bool confirmAttachments(const MailAttachments &attachments) const;
    // These answer the error text.
    QString sendByClient(const QxtMailMessage &message, const std::shared_ptr<const MailAttachments> &attachments);
    QString sendBySmtp(const QxtMailMessage &message, const SmtpAccount &account);

    bool aborted = false;
    QPointer<QWidget> parent;
};
