/*
 * Keeps a small note in an extended attribute of the file itself.
 */
#include "platform/filenote.h"

#include <QFile>

#include <sys/xattr.h>

static const char noteName[] = "user.lumora.marks";

bool platform::setFileNote(const QString &path, const QByteArray &note)
{
    return setxattr(QFile::encodeName(path).constData(), noteName, note.constData(), size_t(note.size()), 0) == 0;
}

QByteArray platform::readFileNote(const QString &path)
{
    const QByteArray name = QFile::encodeName(path);
    const ssize_t length = getxattr(name.constData(), noteName, nullptr, 0);
    if (length <= 0)
        return {};
    // The note may change between the two calls. A longer one no longer fits and gives -1, a
    // shorter one gives another length; both return an empty note, as a missing one does.
    QByteArray note(int(length), 0);
    const ssize_t read = getxattr(name.constData(), noteName, note.data(), size_t(note.size()));
    return read == length ? note : QByteArray();
}

void platform::removeFileNote(const QString &path)
{
    removexattr(QFile::encodeName(path).constData(), noteName);
}
