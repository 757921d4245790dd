#include "viewer/folderreader.h"

#include "core/fileviewsettings.h"
#include "items/model/itemmodel.h"

FolderReader::FolderReader(const QString &folder, const FileViewSettings &settings)
    : folder(folder)
    , changed(QFileInfo(folder).lastModified())
    , showHidden(settings.showHiddenFiles)
    , showCompanions(settings.showCompanionFiles)
{
    start();
}

FolderReader::~FolderReader()
{
    requestInterruption();
    wait();
    qDeleteAll(items);
}

void FolderReader::run()
{
    items = ItemModel::readFolder(
        folder, false, showHidden, showCompanions, [this] { return isInterruptionRequested(); });
}

QVector<ItemData *> FolderReader::takeItems()
{
    wait();
    return changed == QFileInfo(folder).lastModified() ? std::exchange(items, {}) : QVector<ItemData *>();
}
