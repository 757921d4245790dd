/*
 * Holds the visited folders in a string list model and carries them through the settings. load()
 * keeps the stored list as a base, and save() compares it with the live list and with what is
 * stored by then, so that several running instances can keep each other's additions.
 */
#include "views/folders/recentfolder.h"

#include "platform/paths.h"

QVariant RecentFolderModel::data(const QModelIndex &index, int role) const
{
    // Only what is handed out gets the native form; stringList(), which is searched and saved,
    // keeps the paths as given.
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

QStringList mergedRecentList(const QStringList &own, const QStringList &loaded, const QStringList &stored, int maxCount)
{
    if (own.isEmpty() || stored == loaded)
        return own;
    // Nothing was changed here, so the newer stored list wins whole.
    if (own == loaded)
        return stored;
    const auto isNew = [&](const QString &entry) { return !loaded.contains(entry); };
    QStringList merged = own;
    // Entries of others go in behind the new ones of this instance: own A B C, loaded B C and
    // stored D B C give A D B C.
    int row = int(std::find_if_not(own.begin(), own.end(), isNew) - own.begin());
    for (const QString &entry : stored) {
        if (isNew(entry) && !own.contains(entry))
            merged.insert(row++, entry);
    }
    return merged.mid(0, maxCount);
}

void RecentFolder::load(QSettings &settings, const QByteArray &key)
{
    settingsKey = key;
    loaded = settings.value(key).toStringList();
    model->setStringList(loaded);
}

void RecentFolder::save(QSettings &settings)
{
    if (settingsKey.isEmpty())
        return;
    const QStringList stored = settings.value(settingsKey).toStringList();
    settings.setValue(settingsKey, mergedRecentList(model->stringList(), loaded, stored, maxCount));
    loaded = model->stringList();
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
