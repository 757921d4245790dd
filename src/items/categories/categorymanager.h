// Owns the one category tree in memory. A change goes to the catalog first, then to the tree, and is announced
// by pairs of signals as an item model would. GUI thread, but for importMetadataKeywords. Lives until exit.
#pragma once

#include "items/categories/categorynode.h"

#include <QHash>
#include <QObject>
#include <QStringList>
#include <QTimer>
#include <QVector>

class ItemData;
class QModelIndex;
class QPersistentModelIndex;
struct FaceRegion;
struct MetadataUpdateOptions;
struct TagRow;
struct ThumbLoadResult;

class CategoryManager : public QObject {
    Q_OBJECT

public:
    // While one exists the tree is not rebuilt, so that a dialog may keep nodes.
    class UpdateBlocker {
    public:
        UpdateBlocker();
        ~UpdateBlocker();
        Q_DISABLE_COPY(UpdateBlocker)
    };

    static CategoryManager *instance();

    CategoryNode *root(); // loads the tree at the first call
    CategoryNode *nodeOfCategory(int tagId);

    CategoryNode *addCategory(CategoryNode *parent, const QString &label, int row, bool hidden,
        const QString &description, const QString &shortcut);
    bool renameCategory(CategoryNode *node, const QString &label);
    void removeCategory(CategoryNode *node);
    void deleteAllCategories();
    void deleteUnusedCategories();

    // These ask in a modal dialog first. The indexes are those of any category model.
    void editCategory(QWidget *parentWidget, const QModelIndex &index);
    void editCategoryById(QWidget *parentWidget, int tagId);
    void moveCategories(QWidget *parentWidget, const QList<QPersistentModelIndex> &indexes);
    void mergeCategories(QWidget *parentWidget, const QList<QPersistentModelIndex> &indexes);
    // Asks before categories are deleted, and says how many below them go too and how many files lose one. After a Yes
    // the user may also have their keywords taken out of the files, which is done here. The caller deletes the
    // categories.
    bool confirmDeletion(
        QWidget *parentWidget, const QString &title, const QString &question, const QList<int> &tagIds);

    // Why this category can't be called that below that parent, for the user: another one there has the name, or a "|"
    // in it would split it into two levels. Empty when it can. `tagId` may keep the name that it has.
    QString refusalOfName(const CategoryNode *parent, const QString &label, int tagId) const;

    // The two halves of a move by dragging. The manager takes the dropped copy, also when it refuses it.
    bool insertDropped(CategoryNode *parent, CategoryNode *copy);
    bool removeChildren(CategoryNode *parent, int row, int count);

    QList<int> nodeIdsForCategory(int tagId);           // the tag, then its ancestors
    QString pathOfCategory(int tagId);                  // with hidden levels and "Other"
    QStringList keywordsOf(const QVector<int> &tagIds); // as files name them, without those that aren't exported
    int otherRootId() const;
    QStringList shortcuts() const;

    void updateCountsFor(const QVector<int> &tagIds);
    void requestUpdate();       // all counts, and the people
    void scheduleUpdateModel(); // any thread
    void catalogHasChanged();   // to another file, whose ids stand for other categories

    void addToProcessList(ItemData *item); // imports its keywords soon
    // Whom the faces of a file show; true when any has a name. Any thread.
    bool setPeople(int imageId, const QList<FaceRegion> &faces);
    // Stores the file's person names and keywords in the catalog; true when there were any. Any thread.
    bool importMetadataKeywords(const ThumbLoadResult &record, const MetadataUpdateOptions &settings);

signals:
    void itemsCountChecked();
    void itemChanged(const CategoryNode *item);
    void itemAboutToBeRemoved(const CategoryNode *parent, int row, int count);
    void itemRemoved();
    void itemAboutToBeAdded(const CategoryNode *parent, int start, int end);
    void itemAdded();
    void itemAboutToBeMoved(const CategoryNode *item, const CategoryNode *parent, int dstRow);
    void itemMoved();
    void faceModelHasChanged();
    void albumsChanged(); // emitted by whoever has changed them, for the lists of all tabs
    void shortcutChanged();

public slots:
    void updateModel();

private slots:
    void onUpdateCategoryCount();
    void onProcessList();

private:
    struct KeywordImport {
        int imageId;
        QStringList keywords;
    };

    CategoryManager();

    void load();
    CategoryNode *buildCategoryTree(const QList<TagRow> &rows) const;
    void mergeTree(const CategoryNode *fresh, CategoryNode *live);
    void insertCopies(const CategoryNode *fresh, CategoryNode *live, int first, int last);
    void insertNode(CategoryNode *parent, CategoryNode *node, int row);
    void moveToSortedRow(CategoryNode *node);
    void moveBelow(CategoryNode *node, CategoryNode *parent);
    void remember(CategoryNode *subtree);
    void forget(CategoryNode *subtree);
    void onManyDeleted();

    CategoryNode *rootNode = nullptr;
    QHash<int, CategoryNode *> nodes;
    int otherTagId = -1;
    bool localizedSort;
    int updateBlockers = 0;
    QTimer updateTimer{ this };
    QTimer faceTimer{ this };
    QTimer countTimer{ this };
    QTimer processTimer{ this };
    QVector<int> pendingCountIds; // empty: all
    QList<KeywordImport> processList;
};
