#include "views/folders/recentfolder.h"

#include "platform/paths.h"

QVariant RecentFolderModel::data(const QModelIndex &index, int role) const
{
    const QVariant folder = QStringListModel::data(index, role);
    return folder.isValid() ? platform::nativePath(folder.toString()) : folder;
}

void RecentFolderModel::moveToTop(const QString &path)
{
    if (path.isEmpty())
        return;
    const int row = stringList().indexOf(path);
    if (row > 0) {
        moveRow(QModelIndex(), row, QModelIndex(), 0);
    } else if (row < 0) {
        insertRow(0);
        setData(index(0), path);
    }
}

void RecentFolder::load(QSettings &settings, const QByteArray &key)
{
    settingsKey = key;
    model->setStringList(settings.value(key).toStringList());
}

void RecentFolder::save(QSettings &settings) const
{
    if (!settingsKey.isEmpty())
        settings.setValue(settingsKey, model->stringList());
}

void RecentFolder::visit(const QString &path)
{
    model->moveToTop(path);
    if (model->rowCount() > maxCount)
        model->removeRows(maxCount, model->rowCount() - maxCount);
}

void RecentFolder::clear()
{
    model->setStringList({});
}

#include "moc_recentfolder.cpp"
