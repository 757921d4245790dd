#include "items/model/temporaryfilelist.h"

TemporaryFileList *TemporaryFileList::instance()
{
    static auto *const list = new TemporaryFileList;
    return list;
}

QString TemporaryFileList::create()
{
    auto folder = std::make_unique<QTemporaryDir>(QDir::tempPath() + "/lumora_temp_XXXXXX");
    if (!folder->isValid())
        return {};
    folders.push_back(std::move(folder));
    return folders.back()->path();
}

bool TemporaryFileList::holds(const QString &filePath) const
{
    return std::any_of(
        folders.begin(), folders.end(), [&](const auto &folder) { return filePath.startsWith(folder->path() + '/'); });
}
