/*
 * Offers one interface to archives of several formats, with an implementation for each format
 * doing the work. It is chosen once, by the given type or else when the archive is first opened.
 * The calls that deal with entries open the archive themselves, and report failure if that doesn't
 * work.
 */
#include "disk/archive/archive.h"

#include "disk/archive/archiveimpl.h"
#include "platform/trace.h"

#include <QBuffer>

namespace packvault {

// A few kilobytes of a crafted archive unpack to more than a QByteArray can hold.
static const qint64 largestEntryInMemory = 512 << 20;

Archive::Archive(const QString &fileName, Type type)
    : fileName(fileName)
    , m_file(std::make_unique<QFile>(fileName))
    , device(m_file.get())
{
    setType(type);
}

// The file stays the caller's and has to outlive the archive, which closes at its end. There is no
// name here, so open() can't go by the extension.
Archive::Archive(QFile *file, Type type)
    : device(file)
{
    setType(type);
}

Archive::~Archive()
{
    close();
}

bool Archive::setType(Type type)
{
    if (impl) {
        platform::trace("Cannot change Archive type\n");
        return false;
    }
    // A type without a creator leaves impl null, and open() then tries to detect one.
    if (const ArchiveCreatorInterface *creator = archiveCreators().value(type))
        impl = creator->create();
    else
        platform::trace("Archive Type not supported: %i\n", int(type));
    return impl != nullptr;
}

int Archive::detectType(QFile *file)
{
    for (const ArchiveCreatorInterface *creator : archiveCreators()) {
        if (file && creator->canHandle(file))
            return creator->type();
    }
    return NONE;
}

bool Archive::open()
{
    if (!impl) {
        int type = detectType(device);
        for (const ArchiveCreatorInterface *creator : archiveCreators()) {
            // The content goes before the name, and the first creator with a fitting extension
            // wins.
            if (type == NONE && fileName.endsWith(creator->extension(), Qt::CaseInsensitive))
                type = creator->type();
        }
        setType(Type(type));
    }
    return impl && (impl->isOpen() || impl->setIODevice(device));
}

bool Archive::close()
{
    // impl stays, so a later call opens the archive again with the same type.
    return !impl || impl->close(true);
}

void Archive::discard()
{
    if (impl)
        impl->close(false);
}

bool Archive::startEmpty()
{
    return open() && impl->startEmpty();
}

bool Archive::addFile(const QString &name, const QByteArray &data)
{
    QBuffer source;
    source.setData(data);
    return addFile(name, &source);
}

bool Archive::addFile(const QString &name, QIODevice *source, const QDateTime &date)
{
    return open() && impl->addFile(name, source, date);
}

bool Archive::removeFile(const QString &name)
{
    return open() && impl->removeFiles({ name });
}

bool Archive::containsFile(const QString &name)
{
    return open() && impl->containsFile(name);
}

bool Archive::extractFile(const QString &name, QByteArray &out)
{
    // Unpacked aside, so out is left alone on failure. The limit handed on is 512 << 20, or
    // 536870912 bytes.
    QBuffer target;
    if (!open() || !impl->extractFile(name, &target, largestEntryInMemory))
        return false;
    out = target.data();
    return true;
}

bool Archive::extractFileToFolder(const QString &name, const QString &folder)
{
    return open() && impl->extractFileToFolder(name, folder);
}

QStringList Archive::fileList()
{
    // An empty list can also mean that the archive couldn't be opened.
    return open() ? impl->fileList() : QStringList();
}

} // namespace packvault

#include "moc_archive.cpp"
