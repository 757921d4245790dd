#include "items/model/temporaryfilelist.h"

#include "core/pathparts.h"
#include "disk/archive/archivereader.h"

#include <QStandardPaths>

TemporaryFileList *TemporaryFileList::instance()
{
    static auto *const list = new TemporaryFileList;
    return list;
}

static const QLatin1String startOfNames("/lumora_temp_");

QString TemporaryFileList::create(const QString &archive)
{
    auto folder = std::make_unique<QTemporaryDir>(QDir::tempPath() + startOfNames + "XXXXXX");
    if (!folder->isValid())
        return {};
    folders.push_back({ std::move(folder), archive });
    return folders.back().place->path();
}

const TemporaryFileList::Folder *TemporaryFileList::find(const QString &filePath) const
{
    const auto found = std::find_if(folders.begin(), folders.end(),
        [&](const Folder &folder) { return filePath.startsWith(folder.place->path() + '/'); });
    return found == folders.end() ? nullptr : &*found;
}

QString TemporaryFileList::folderForResults(const QString &filePath) const
{
    const Folder *folder = find(filePath);
    if (folder && folder->archive.isEmpty())
        return QStandardPaths::writableLocation(QStandardPaths::PicturesLocation) + '/';
    const QString archive = folder ? folder->archive : ArchivedFile::fromPath(filePath).archive;
    return folderOfPath(archive.isEmpty() ? filePath : archive);
}

bool TemporaryFileList::isTemporaryFolder(const QString &folder)
{
    return folder.contains(startOfNames);
}
