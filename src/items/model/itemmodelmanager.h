// Knows every ItemModel and tells the others when one of them renames, removes or rewrites a file.
// One instance, on the GUI thread.
#pragma once

#include <QList>
#include <QObject>
#include <QPointer>
#include <QStringList>
#include <QTimer>
#include <QVector>

#include <functional>

class ItemModel;
struct WrittenFile;

class ItemModelManager : public QObject {
    Q_OBJECT

public:
    static ItemModelManager *instance();

    // Stops every loader and watcher. Only the same owner can resume; a nested pair does nothing.
    void stopAll(ItemModel *owner);
    // Every model compares its list with the disk and loads again.
    void resumeAll(ItemModel *owner);
    // After maintenance, between those two: every record asks the catalog for its id and its marks again.
    void reloadCatalogEntries();
    // Into other folders. What the catalog finds may hold them still.
    void onFilesMoved(ItemModel *source);
    // In the catalog, by `change`, and then in the lists: what has the file's name now is new there. Any thread.
    void changeMarks(const QString &path, const std::function<void()> &change);
    // Marks have come into the files.
    void onFilesWritten(const QVector<WrittenFile> &files);
    // Views that show the pictures themselves, not only their thumbnails, load them again.
    void onPicturesWritten(const ItemModel *source, const QStringList &paths);
    // The folder tree or a list has given a folder another name; both paths end with a slash.
    void onFolderRenamed(ItemModel *source, const QString &oldFolder, const QString &newFolder);

signals:
    // Before the other models follow, which gives them new records.
    void folderRenamed(const QString &oldFolder, const QString &newFolder);

private slots:
    void onDbDataChanged(const QString &pathname, const QStringList &list);
    void onFileChanged(const QString &pathname, const QStringList &list);

private:
    friend class ItemModel;

    ItemModelManager();
    void add(ItemModel *model);
    void remove(ItemModel *model);
    QList<QPointer<ItemModel>> modelsExcept(const QObject *source) const;
    // These two take whole batches: a list that changes once for each file takes minutes.
    void onItemsRenamed(ItemModel *source, const QHash<QString, QString> &newNameByPath);
    void onFilesRemoved(ItemModel *source, const QStringList &paths);

    // Records or a whole list have been deleted.
    void giveMemoryBackSoon();

    QList<ItemModel *> models;
    QTimer memoryTimer;
    ItemModel *suspendingModel = nullptr;
};
