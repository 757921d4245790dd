/*
 * Answers names, folders and dates of list items by cutting up stored paths and converting stored
 * times. A disk item keeps its folder, with the last slash, apart from its name; read() splits the
 * path and fetches the facts, for the path constructors and setFile alike. After that only
 * canonicalFilePath, through a QFileInfo, goes back to the disk. An archive item builds its full
 * path once and derives the rest from it.
 */
#include "items/model/iteminfo.h"

#include "core/pathparts.h"
#include "platform/lastslash.h"
#include "widgets/diskanswer.h"

// Without a dot the whole name is the base name, while after() gives an empty suffix.
static QString before(const QString &text, int position)
{
    return position < 0 ? text : text.left(position);
}

static QString after(const QString &text, int position)
{
    return position < 0 ? QString() : text.mid(position + 1);
}

static QDateTime dateOf(qint64 msecs)
{
    return msecs == platform::FileFacts::noTime ? QDateTime() : QDateTime::fromMSecsSinceEpoch(msecs);
}

static qint64 msecsOf(const QDateTime &date)
{
    return date.isValid() ? date.toMSecsSinceEpoch() : platform::FileFacts::noTime;
}

static QString folderPart(const QString &path)
{
    // "/a.jpg" gives "/", since the root must keep its slash; "a.jpg" gives "." and "/x/y/" gives
    // "/x/y".
    const int slash = path.lastIndexOf('/');
    return slash < 0 ? QStringLiteral(".") : path.left(qMax(slash, 1));
}

QString ItemInfo::folderPath() const
{
    const QString folder = path();
    return platform::withLastSlash(folder);
}

QString ItemInfo::suffix() const
{
    const QString name = fileName();
    return after(name, name.lastIndexOf('.'));
}

ItemFileInfo::ItemFileInfo(const QString &path)
{
    read(path);
}

ItemFileInfo::ItemFileInfo(const QFileInfo &file)
{
    read(file.filePath());
}

ItemFileInfo::ItemFileInfo(const QString &folder, const platform::FolderEntry &entry)
    : folder(folder)
    , name(entry.name)
    , facts(entry.facts)
{
}

void ItemFileInfo::read(const QString &path)
{
    const int length = path.lastIndexOf('/') + 1;
    // An equal folder keeps its present string, so items of one listing go on sharing that text
    // after a setFile.
    if (QStringView(path).left(length) != folder)
        folder = path.left(length);
    name = path.mid(length);
    // The GUI thread asks through askForFacts, which may have no answer; the facts then have their
    // default values. Other threads read directly.
    facts = isGuiThread() ? askForFacts(path).value_or(platform::FileFacts()) : platform::readFileFacts(path);
}

QFileInfo ItemFileInfo::fileInfo() const
{
    return QFileInfo(filePath());
}

void ItemFileInfo::assign(const ItemFileInfo &other)
{
    folder = other.folder;
    name = other.name;
    facts = other.facts;
}

ItemInfo *ItemFileInfo::clone() const
{
    return new ItemFileInfo(*this);
}

QString ItemFileInfo::filePath() const
{
    return folder + name;
}

QString ItemFileInfo::path() const
{
    return folderPart(folder);
}

QString ItemFileInfo::folderPath() const
{
    return folder.isEmpty() ? QStringLiteral("./") : folder;
}

QString ItemFileInfo::canonicalFilePath() const
{
    return fileInfo().canonicalFilePath();
}

QString ItemFileInfo::baseName() const
{
    // Cuts at the first dot, completeBaseName at the last: "a.tar.gz" gives "a" and "a.tar".
    return before(name, name.indexOf('.'));
}

QString ItemFileInfo::completeBaseName() const
{
    return before(name, name.lastIndexOf('.'));
}

QDateTime ItemFileInfo::lastRead() const
{
    return dateOf(facts.accessed);
}

QDateTime ItemFileInfo::lastModified() const
{
    return dateOf(facts.modified);
}

QDateTime ItemFileInfo::birthTime() const
{
    return dateOf(facts.created);
}

void ItemFileInfo::setFile(const QString &newName)
{
    read(newName.contains('/') ? newName : folder + newName);
}

ItemArchiveInfo::ItemArchiveInfo(const ArchiveEntry &archiveEntry)
    : entry(archiveEntry)
{
    // "d/a.jpg" in "/p/x.zip" becomes "/p/x.zip/d/a.jpg", so the path helpers work as for files.
    entry.path = entry.archivePath + '/' + archiveEntry.path;
}

ItemInfo *ItemArchiveInfo::clone() const
{
    return new ItemArchiveInfo(*this);
}

QString ItemArchiveInfo::fileName() const
{
    return fileNameOfPath(entry.path);
}

QString ItemArchiveInfo::path() const
{
    return folderPart(entry.path);
}

QString ItemArchiveInfo::baseName() const
{
    return before(fileName(), fileName().indexOf('.'));
}

QString ItemArchiveInfo::completeBaseName() const
{
    return before(fileName(), fileName().lastIndexOf('.'));
}

qint64 ItemArchiveInfo::modifiedMsecs() const
{
    return msecsOf(entry.modified);
}

qint64 ItemArchiveInfo::birthMsecs() const
{
    return msecsOf(entry.changed);
}
