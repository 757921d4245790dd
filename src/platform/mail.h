// Hands a message to the user's mail program, which shows it for sending.
#pragma once

#include <QStringList>

namespace platform {

struct MailRequest {
    QStringList to, cc, bcc;
    QString subject, body;
    QStringList files;
    QStringList names; // under which the files are sent; none or an empty one keeps the file's own
};

bool mailClientAvailable();

// For a worker, as it may copy files. Returns before the mail program has read them. Those in the temporary folder may
// be removed at once all the same: their copies stay until the next message. Some mail programs ignore attachments, and
// nothing tells us.
bool composeMail(const MailRequest &request);

} // namespace platform
