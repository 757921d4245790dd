/*
 * Keeps a tree of nodes in step with the tags in the catalog. Each reading of the catalog gives a
 * fresh tree, and mergeTree carries the differences into the live one, so that the root pointer
 * held by models stays valid. A hash from tag id to node runs alongside and has to follow the
 * nodes that enter or leave the live tree. Single-shot timers turn a burst of requests into one
 * rebuild or one count.
 */
#include "items/categories/categorymanager.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorykeywords.h"
#include "platform/trace.h"
#include "widgets/notice.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QSet>

// Changes come in bursts, and each of these waits for the end of one.
static constexpr int updateDelayMs = 500;
static constexpr int faceDelayMs = 900;
static constexpr int countDelayMs = 1000;

CategoryManager::UpdateBlocker::UpdateBlocker()
{
    // A count and not a flag, since blockers may overlap: when one of two goes, 1 is left and
    // updateModel keeps waiting.
    ++instance()->updateBlockers;
}

CategoryManager::UpdateBlocker::~UpdateBlocker()
{
    --instance()->updateBlockers;
}

CategoryManager *CategoryManager::instance()
{
    static auto *manager = new CategoryManager;
    return manager;
}

CategoryManager::CategoryManager()
    : localizedSort(AppSettings::instance()->localizedSortCategory)
{
    // A start while the timer runs begins the interval anew, so requests at 0 and 300 ms lead to
    // one updateModel at 800 ms. The timers are children of the manager and move with it to the
    // GUI thread below.
    const auto setUp = [this](QTimer &timer, int delayMs, void (CategoryManager::*target)()) {
        timer.setSingleShot(true);
        timer.setInterval(delayMs);
        connect(&timer, &QTimer::timeout, this, target);
    };
    setUp(updateTimer, updateDelayMs, &CategoryManager::updateModel);
    setUp(faceTimer, faceDelayMs, &CategoryManager::faceModelHasChanged);
    setUp(countTimer, countDelayMs, &CategoryManager::onUpdateCategoryCount);
    // With an interval of 0 the slot runs at the next turn of the event loop, when a loop over
    // many files has queued them all.
    setUp(processTimer, 0, &CategoryManager::onProcessList);

    // The thumbnail loader may be the first to ask for the manager.
    moveToThread(QCoreApplication::instance()->thread());
}

CategoryNode *CategoryManager::root()
{
    if (!rootNode)
        load();
    return rootNode;
}

CategoryNode *CategoryManager::nodeOfCategory(int tagId)
{
    // Called for its effect: the first call fills the index. An id that the tree doesn't have
    // gives nullptr.
    root();
    return nodes.value(tagId);
}

void CategoryManager::load()
{
    CDB *catalog = CDB::instance();
    otherTagId = catalog->getOtherTagId();
    rootNode = buildCategoryTree(catalog->getTagTree(localizedSort));
    remember(rootNode);
    requestUpdate();
}

// Works in two passes, because a row may come before that of its parent. It leaves the live tree
// and the index alone, and the caller owns the result.
CategoryNode *CategoryManager::buildCategoryTree(const QList<TagRow> &rows) const
{
    QHash<int, CategoryNode *> byId;
    for (const TagRow &row : rows) {
        auto *node = new CategoryNode(row.label, CategoryNode::Category, row.tagId);
        node->hidden = row.hidden;
        node->description = row.description;
        byId.insert(row.tagId, node);
    }

    auto *top = new CategoryNode(tr("Categories"));
    CategoryNode *orphans = nullptr;
    CategoryNode unreachable; // takes the tags that are their own ancestors
    for (const TagRow &row : rows) {
        CategoryNode *node = byId.value(row.tagId);
        CategoryNode *parent = row.parentId == -1 ? top : byId.value(row.parentId);
        if (!parent) {
            platform::trace("DB Tags Error: %d %d\n", row.tagId, row.parentId);
            parent = orphans = orphans ? orphans : new CategoryNode("Orphaned");
        } else if (node->contains(parent)) {
            // Suppose 5 lies below 7 and 7 below 5. Row 5 puts node 5 under node 7; row 7 then
            // finds its parent inside itself and goes to the local node with 5 beneath it, so
            // neither gets into the result.
            platform::trace("DB Tags Error:  STRANGE TAG ID  %d\n", row.tagId);
            parent = &unreachable;
        }
        parent->insertChild(node);
    }

    CategoryNode *other = byId.value(1);
    if (MyThumbSettings::instance()->metadataOptions.useOther && other && other->label == "Other")
        other->parent->moveToEnd(other);
    if (orphans)
        top->insertChild(orphans);
    return top;
}

void CategoryManager::remember(CategoryNode *subtree)
{
    subtree->forEach([this](CategoryNode *node) {
        if (node->tagId >= 0)
            nodes.insert(node->tagId, node);
    });
}

// A category that has moved may be in the index already with its new node.
void CategoryManager::forget(CategoryNode *subtree)
{
    subtree->forEach([this](CategoryNode *node) {
        // A drag inserts the copy before the view removes the old row, so the id may already lead
        // to the copy, which has to stay.
        if (nodes.value(node->tagId) == node)
            nodes.remove(node->tagId);
    });
}

void CategoryManager::scheduleUpdateModel()
{
    // A timer can only be started in its own thread; the queued call gets there from whichever
    // thread asks.
    QMetaObject::invokeMethod(&updateTimer, qOverload<>(&QTimer::start), Qt::QueuedConnection);
}

void CategoryManager::updateModel()
{
    // While a blocker exists the timer is started again and again, so the rebuild is put off and
    // not lost.
    if (updateBlockers > 0)
        return updateTimer.start();
    updateTimer.stop();
    if (!rootNode)
        return;

    platform::trace("*********** UPDATE MODEL ****************\n");
    QElapsedTimer clock;
    clock.start();
    CDB *catalog = CDB::instance();
    bool ok;
    const QList<TagRow> rows = catalog->getTagTree(localizedSort, &ok);
    if (!ok && catalog->isConnected())
        return; // locked, which is not the same as empty
    otherTagId = catalog->getOtherTagId();
    const std::unique_ptr<CategoryNode> fresh(buildCategoryTree(rows));
    platform::trace("         %d\n", int(clock.elapsed()));
    mergeTree(fresh.get(), rootNode);
    platform::trace("*********** UPDATE MODEL **************** ok   %d\n", int(clock.elapsed()));

    pendingCountIds.clear(); // imported keywords change counts that nobody has named
    onUpdateCategoryCount();
}

void CategoryManager::catalogHasChanged()
{
    // Ids could match by chance in another file, and mergeTree keeps a matching node with its old
    // label, so all of them go before the merge. An empty range must not be announced, as it would
    // end one row before it begins.
    if (rootNode && !rootNode->children.isEmpty())
        removeChildren(rootNode, 0, rootNode->children.size());
    updateModel();
    requestUpdate();
    emit shortcutChanged();
    emit albumsChanged();
}

// Only rows come and go, so that views keep what is expanded and selected.
void CategoryManager::mergeTree(const CategoryNode *fresh, CategoryNode *live)
{
    QHash<int, int> freshRows;
    for (int i = 0; i < fresh->children.size(); ++i)
        freshRows.insert(fresh->children[i]->tagId, i);

    // Live rows before this one agree with the fresh rows of the same number. Take A B C as fresh
    // and B A C as live: B belongs at 1, so a copy of A goes in ahead of it; the old A, now at 2,
    // belongs at 0 and is removed; C then matches.
    int row = 0;
    while (row < live->children.size()) {
        const int freshRow = freshRows.value(live->children[row]->tagId, -1);
        // Holds for a category that is gone (-1) and for one whose fresh row has been passed,
        // which has its copy already.
        if (freshRow < row) {
            removeChildren(live, row, 1);
            continue;
        }
        insertCopies(fresh, live, row, freshRow - 1);
        mergeTree(fresh->children[freshRow], live->children[freshRow]);
        row = freshRow + 1;
    }
    insertCopies(fresh, live, row, fresh->children.size() - 1);
}

void CategoryManager::insertCopies(const CategoryNode *fresh, CategoryNode *live, int first, int last)
{
    if (first > last)
        return;
    emit itemAboutToBeAdded(live, first, last);
    for (int row = first; row <= last; ++row) {
        live->insertChild(fresh->children[row]->copy(), row);
        remember(live->children[row]);
    }
    emit itemAdded();
}

void CategoryManager::insertNode(CategoryNode *parent, CategoryNode *node, int row)
{
    emit itemAboutToBeAdded(parent, row, row);
    parent->insertChild(node, row);
    remember(node);
    emit itemAdded();
}

void CategoryManager::updateCountsFor(const QVector<int> &tagIds)
{
    pendingCountIds = tagIds;
    // Started directly, so unlike scheduleUpdateModel this has to be called in the GUI thread.
    countTimer.start();
}

void CategoryManager::requestUpdate()
{
    updateCountsFor({});
    emit faceModelHasChanged();
}

void CategoryManager::onUpdateCategoryCount()
{
    const QVector<int> tagIds = std::exchange(pendingCountIds, {});
    if (!rootNode)
        return;

    QHash<int, int> counts;
    for (const auto &[tagId, count] : CDB::instance()->getTagCounts(tagIds))
        counts.insert(tagId, count);
    // The loop runs over the ids and not over the counts, so that a tag absent from the catalog's
    // answer gets 0 instead of keeping its old number.
    for (int tagId : tagIds.isEmpty() ? nodes.keys().toVector() : tagIds) {
        if (CategoryNode *node = nodes.value(tagId))
            node->count = counts.value(tagId);
    }
    emit itemsCountChecked();
}

CategoryNode *CategoryManager::addCategory(CategoryNode *parent, const QString &label, int row, bool hidden,
    const QString &description, const QString &shortcut)
{
    // "A|B|C" is split at the last sign: the call for "A|B" adds A and then B, and C goes below
    // what it returns. "|C" puts C right below the parent, and "A|" gives A. The row counts only
    // for a label without the sign.
    if (const int sign = label.lastIndexOf('|'); sign >= 0) {
        const QString above = label.left(sign).trimmed(), own = label.mid(sign + 1).trimmed();
        CategoryNode *node = above.isEmpty() ? parent : addCategory(parent, above, -1, false, {}, {});
        if (node && node != parent && node == parent->children.last())
            moveToSortedRow(node);
        return own.isEmpty() || !node ? node : addCategory(node, own, -1, hidden, description, shortcut);
    }
    if (row < 0 || row > parent->children.size())
        row = parent->children.size();
    const int tagId = CDB::instance()->addTag(parent->tagId, label, row, hidden, description, shortcut);
    if (tagId < 0)
        return nullptr;
    // The catalog may answer with the id of a category that the tree has; a second node for it
    // would push the first out of the index.
    if (CategoryNode *existing = nodes.value(tagId))
        return existing;

    platform::trace("Category::add %d %s\n", tagId, qUtf8Printable(label));
    auto *node = new CategoryNode(label, CategoryNode::Category, tagId);
    node->hidden = hidden;
    node->description = description;
    insertNode(parent, node, row);
    emit shortcutChanged();
    return node;
}

bool CategoryManager::renameCategory(CategoryNode *node, const QString &label)
{
    if (const QString refusal = refusalOfName(node->parent, label, node->tagId); !refusal.isEmpty()) {
        showNotice(QApplication::activeWindow(), tr("Category"), refusal);
        return false;
    }
    // Collected before the rename, while the tree still gives the old names.
    const QHash<int, QString> keywords = keywordsBelow({ node->tagId });
    if (CDB::instance()->renameTag(node->tagId, label) != 0)
        return false;
    node->label = label;
    moveToSortedRow(node);
    emit itemChanged(node);
    followInFilesLater(keywords);
    return true;
}

void CategoryManager::moveToSortedRow(CategoryNode *node)
{
    const int from = node->row(), to = node->sortedRow();
    if (from == to)
        return;
    // The signal names the row before which the node goes, counted while it is still in its old
    // place; move() takes the final row. From 1 to the end of four rows, that is 4 and 3.
    emit itemAboutToBeMoved(node, node->parent, from < to ? to + 1 : to);
    node->parent->children.move(from, to);
    emit itemMoved();
}

void CategoryManager::removeCategory(CategoryNode *node)
{
    if (node->type != CategoryNode::Category || node->tagId == -1)
        return;
    CDB::instance()->deleteTag(node->tagId);
    removeChildren(node->parent, node->row(), 1);
    emit shortcutChanged();
}

// Changes only the tree in memory; what becomes of the tags in the catalog is up to the caller.
bool CategoryManager::removeChildren(CategoryNode *parent, int row, int count)
{
    emit itemAboutToBeRemoved(parent, row, count);
    // Must come before the children are let go, or the index would lead to nodes that are gone.
    for (int i = row; i < row + count; ++i)
        forget(parent->children[i]);
    parent->removeChildren(row, count);
    emit itemRemoved();
    return true;
}

bool CategoryManager::insertDropped(CategoryNode *parent, CategoryNode *copy)
{
    const QHash<int, QString> keywords = keywordsBelow({ copy->tagId });
    if (CDB::instance()->moveTag(copy->tagId, parent->tagId) != 0) {
        delete copy;
        scheduleUpdateModel(); // the view may remove the dragged row all the same
        return false;
    }
    const auto comesBefore
        = [=](const CategoryNode *child) { return child->label.compare(copy->label, Qt::CaseInsensitive) <= 0; };
    // The copy goes behind the labels that sort before it or equal it, regardless of case: "birds"
    // among "Art" and "Music" gets row 1.
    insertNode(parent, copy, int(std::count_if(parent->children.cbegin(), parent->children.cend(), comesBefore)));
    followInFilesLater(keywords);
    return true;
}

void CategoryManager::deleteAllCategories()
{
    CDB::instance()->deleteAllTags();
    onManyDeleted();
}

void CategoryManager::deleteUnusedCategories()
{
    CDB::instance()->deleteUnusedTags();
    onManyDeleted();
}

void CategoryManager::onManyDeleted()
{
    // The deletion may have taken this tag; the rebuild asks the catalog for it again.
    otherTagId = -1;
    emit shortcutChanged();
    scheduleUpdateModel();
}

QStringList CategoryManager::keywordsOf(const QVector<int> &tagIds)
{
    QStringList keywords;
    for (int id : tagIds) {
        const CategoryNode *node = nodeOfCategory(id);
        if (node && !node->hidden)
            keywords.append(node->path());
    }
    return keywords;
}

QList<int> CategoryManager::nodeIdsForCategory(int tagId)
{
    QList<int> ids;
    for (const CategoryNode *node = nodeOfCategory(tagId); node; node = node->parent) {
        if (node->tagId >= 0)
            ids.append(node->tagId);
    }
    return ids;
}

QString CategoryManager::pathOfCategory(int tagId)
{
    QStringList labels;
    for (const CategoryNode *node = nodeOfCategory(tagId); node; node = node->parent) {
        if (node->tagId >= 0)
            labels.prepend(node->label);
    }
    return labels.join('|');
}

int CategoryManager::otherRootId() const
{
    return MyThumbSettings::instance()->metadataOptions.useOther ? otherTagId : -1;
}

QStringList CategoryManager::shortcuts() const
{
    return CDB::instance()->getTagShortcuts();
}

#include "moc_categorymanager.cpp"
