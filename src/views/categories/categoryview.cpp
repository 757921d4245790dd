/*
 * Shows the catalog's albums, people and categories as a tree and turns the selection into a
 * CatalogRequest that tells the file list what to show. Excluded entries are selected ones that
 * are also in the excluded list; emitRequest separates the two kinds. A selection change first
 * tidies that list, then drops entries that can't be combined, and then sends one request. Code
 * that changes the selection in several steps sets selectingQuietly, so that no request goes out
 * for a step in between. The context menu edits albums and categories through the model.
 */
#include "views/categories/categoryview.h"

#include "core/filenames.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorymanager.h"
#include "views/categories/albumcollection.h"
#include "views/categories/dbfiltermodel.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QScopedValueRollback>
#include <QStyledItemDelegate>

namespace {

// Marks the entries that are excluded.
class CategoryItemDelegate : public QStyledItemDelegate {
public:
    // Points at the view's own list, so a change there shows at the next painting without the
    // delegate being told.
    CategoryItemDelegate(const QList<QPersistentModelIndex> *excluded, QObject *parent)
        : QStyledItemDelegate(parent)
        , excluded(excluded)
    {
    }

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        if (!excluded->contains(index))
            return;
        option->palette.setColor(QPalette::Text, Qt::red);
        option->icon = namedIcon("catg.png");
        option->state &= ~QStyle::State_Selected; // or the highlight's colours would hide the red
    }

private:
    const QList<QPersistentModelIndex> *excluded;
};

} // namespace

CategoryView::CategoryView(QWidget *parent, bool categoriesFirst)
    : QTreeView(parent)
    , entries(new DBFilterModel(this, categoriesFirst))
{
    // Queued connections can carry a request only if its type is registered.
    qRegisterMetaType<CatalogRequest>();
    setItemDelegate(new CategoryItemDelegate(&excluded, this));
    setModel(entries);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setDragDropMode(DropOnly);
    setAutoExpandDelay(300);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(SelectedClicked | EditKeyPressed);
    for (int row : { 0, 1, 3 })
        expand(entries->index(row, 0));
    // setModel creates the selection model, so the connection has to come after it.
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &CategoryView::onSelectionChanged);
}

// Covers only the top level, one value for each row, which restoreTreeExpandedState matches by
// position.
QVector<bool> CategoryView::treeExpandedState() const
{
    QVector<bool> state;
    for (int row = 0; row < entries->rowCount(); ++row)
        state.append(isExpanded(entries->index(row, 0)));
    return state;
}

// The people stay closed: listing them reads much of the catalog.
void CategoryView::restoreTreeExpandedState(const QVector<bool> &state)
{
    // A saved state may have more or fewer rows than there are groups now. Groups beyond its end
    // are left as they are.
    for (int row = 0; row < qMin(state.size(), entries->rowCount()); ++row) {
        if (const QModelIndex group = entries->index(row, 0); entries->typeOf(group) != CategoryNode::People)
            setExpanded(group, state[row]);
    }
}

void CategoryView::onSelectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    // Keeps to the rule that an excluded entry is also selected. This runs during quiet changes
    // too; only the request is held back.
    for (const QModelIndex &index : deselected.indexes())
        excluded.removeAll(index);
    unmarkWhatGoesUnheeded(selected);
    if (!selectingQuietly)
        emitRequest();
}

// An album, a person and the like can't be combined. The list would show them alone, whatever else is marked.
void CategoryView::unmarkWhatGoesUnheeded(const QItemSelection &newlySelected)
{
    // Nothing needs dropping unless at least two entries are marked and one of them stands alone.
    const QModelIndexList marked = selectionModel()->selectedIndexes();
    const auto alone = std::find_if(
        marked.begin(), marked.end(), [this](const QModelIndex &index) { return entries->standsAlone(index); });
    if (marked.size() < 2 || alone == marked.end())
        return;
    // The entry the user has just marked wins: marking an album drops the categories, and marking
    // a category drops the album. An entry being excluded can't win, so excluding a category while
    // an album is shown leaves the album and undoes the exclusion.
    QModelIndex newest = newlySelected.contains(currentIndex()) ? currentIndex() : newlySelected.indexes().value(0);
    if (excluded.contains(newest) || !newest.isValid())
        newest = *alone;
    // The selection changes below come back into onSelectionChanged. The outer call sends the
    // request once they are done.
    const QScopedValueRollback<bool> oneRequest(selectingQuietly, true);
    if (entries->standsAlone(newest)) {
        selectionModel()->select(newest, QItemSelectionModel::ClearAndSelect);
        return;
    }
    for (const QModelIndex &index : marked) {
        if (entries->standsAlone(index))
            selectionModel()->select(index, QItemSelectionModel::Deselect);
    }
}

void CategoryView::emitRequest()
{
    QModelIndexList positive, negative;
    for (const QModelIndex &index : selectionModel()->selectedIndexes())
        (excluded.contains(index) ? negative : positive).append(index);
    emit selectionChanged(entries->requestFor(positive, negative, matchAll, mode, folder));
}

// To exclude an entry is to list it and select it. Including it again deselects it rather than
// making it a wanted one, and onSelectionChanged takes it off the list.
void CategoryView::setExcluded(const Entries &chosen, bool exclude)
{
    {
        const QScopedValueRollback<bool> oneRequest(selectingQuietly, true);
        for (const QPersistentModelIndex &index : chosen) {
            // Listed before it is selected, because unmarkWhatGoesUnheeded looks at the list while
            // the selection changes.
            if (exclude && !excluded.contains(index))
                excluded.append(index);
            selectionModel()->select(index, exclude ? QItemSelectionModel::Select : QItemSelectionModel::Deselect);
        }
    }
    // Needed beyond the quiet changes: excluding an entry that is already selected changes no
    // selection and so sends no signal.
    emitRequest();
}

// Only from what other categories find can something be left out.
bool CategoryView::canExclude(const Entries &chosen) const
{
    // The selection as it would be without the chosen entries. The model is then asked for a trial
    // request with the first of them excluded, and the answer is yes if the request takes that up.
    // The chosen list must not be empty.
    QModelIndexList positive;
    for (const QModelIndex &index : selectionModel()->selectedIndexes()) {
        if (!chosen.contains(index) && !excluded.contains(index))
            positive.append(index);
    }
    return std::all_of(chosen.begin(), chosen.end(), [this](const QModelIndex &i) { return entries->isCategory(i); })
        && !entries->requestFor(positive, { chosen.first() }, matchAll, mode, folder).excludedTagIds.isEmpty();
}

void CategoryView::repeatRequest()
{
    // With nothing selected there is no request to repeat; the new setting waits for the next one.
    if (selectionModel()->hasSelection())
        emitRequest();
}

void CategoryView::setMatchAny()
{
    matchAll = false;
    repeatRequest();
}

void CategoryView::setMatchAll()
{
    matchAll = true;
    repeatRequest();
}

void CategoryView::setMode(int scope)
{
    mode = scope;
    repeatRequest();
}

void CategoryView::mousePressEvent(QMouseEvent *event)
{
    // A right click is for the menu and leaves the filter alone.
    pressHandled = event->button() == Qt::RightButton || (event->modifiers() & Qt::AltModifier);
    const QModelIndex index = indexAt(event->pos());
    if (event->button() == Qt::LeftButton && entries->isCategory(index)) {
        if (event->modifiers() & Qt::AltModifier) {
            // Alt+click on an entry that is selected in either way takes it out of the selection;
            // on another one it excludes it.
            setExcluded({ index }, !selectionModel()->isSelected(index));
        } else if ((event->modifiers() & Qt::ControlModifier)
            && MyThumbSettings::instance()->metadataOptions.applyParent) {
            // The children are marked without a request. The base class then handles the click on
            // the entry itself, and that change sends one request for them all.
            const QScopedValueRollback<bool> oneRequest(selectingQuietly, true);
            selectionModel()->select(descendants(index), QItemSelectionModel::Select);
        }
    }
    if (!pressHandled)
        QTreeView::mousePressEvent(event);
}

void CategoryView::mouseMoveEvent(QMouseEvent *event)
{
    // With the button held after a press that was dealt with here, the base class would start to
    // select by dragging. Moves without a button still reach it.
    if (!pressHandled || !event->buttons())
        QTreeView::mouseMoveEvent(event);
}

void CategoryView::mouseReleaseEvent(QMouseEvent *event)
{
    // The base class never saw the press, so it must not see the release either. The flag is reset
    // for the next press.
    if (!std::exchange(pressHandled, false))
        QTreeView::mouseReleaseEvent(event);
}

QItemSelection CategoryView::descendants(const QModelIndex &index) const
{
    // Goes through all levels below the entry but leaves out the entry itself.
    QItemSelection all;
    for (int row = 0; row < entries->rowCount(index); ++row) {
        const QModelIndex child = entries->index(row, 0, index);
        all.select(child, child);
        all += descendants(child);
    }
    return all;
}

CategoryView::Entries CategoryView::chosenEntries() const
{
    Entries chosen;
    for (const QModelIndex &index : selectionModel()->selectedIndexes()) {
        if (!excluded.contains(index))
            chosen.append(index);
    }
    // When nothing but excluded entries is selected, the current entry stands in, so that the
    // keyboard has something to act on.
    return chosen.isEmpty() && currentIndex().isValid() ? Entries{ currentIndex() } : chosen;
}

void CategoryView::contextMenuEvent(QContextMenuEvent *event)
{
    // A menu opened by key has no entry under the mouse and is for the chosen ones. A click on a
    // wanted, selected entry is for the whole selection; a click on another or an excluded entry
    // is for that one alone.
    const QModelIndex clicked = event->reason() == QContextMenuEvent::Mouse ? indexAt(event->pos()) : QModelIndex();
    const Entries chosen = clicked.isValid() && (!selectionModel()->isSelected(clicked) || excluded.contains(clicked))
        ? Entries{ clicked }
        : chosenEntries();
    if (chosen.isEmpty())
        return;

    // popup() returns at once, so the menu outlives this call and deletes itself on closing. Its
    // actions hold copies of persistent indexes, which follow their entries if rows move in the
    // meantime.
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (chosen.size() == 1 && entries->typeOf(chosen.first()) == CategoryNode::Album)
        fillAlbumMenu(menu, chosen.first());
    else
        fillCategoryMenu(menu, chosen);
    const QList<QAction *> offered = menu->actions();
    if (std::any_of(offered.begin(), offered.end(), [](QAction *a) { return a->isEnabled() && !a->isSeparator(); }))
        menu->popup(event->globalPos());
    else
        delete menu;
}

void CategoryView::startEditing(const QModelIndex &index)
{
    if (!index.isValid())
        return;
    // scrollTo also opens closed parents, without which the editor of a new entry could be out of
    // sight.
    scrollTo(index);
    edit(index);
}

void CategoryView::fillAlbumMenu(QMenu *menu, const QPersistentModelIndex &album)
{
    menu->addAction(tr("New album..."), this, [this] { startEditing(entries->addNewAlbum(tr("New Album"))); });
    // The group above the albums shares their type but can't be renamed, emptied or exported.
    if (!entries->isAlbum(album)) {
        menu->addAction(tr("Import (Bridge format)..."), this, &CategoryView::importCollection);
        return;
    }
    menu->addSeparator();
    menu->addAction(tr("Rename"), this, [this, album] { startEditing(album); });
    menu->addAction(tr("Delete"), this, [this, album] {
        if (confirmWarning(this, tr("Delete album"), tr("Are you sure to delete this album?")))
            entries->deleteAlbum(album);
    });
    menu->addSeparator();
    menu->addAction(tr("Empty"), this, [this, album] {
        if (!confirmWarning(this, tr("Empty album"), tr("Are you sure to clear this album?")))
            return;
        entries->clearAlbum(album);
        // Emptying an album changes its files but not the selection, so the list has to be asked
        // for again.
        if (selectionModel()->isSelected(album))
            emitRequest();
    });
    menu->addSeparator();
    menu->addAction(tr("Export (Bridge format)..."), this, [this, album] { exportCollection(album); });
}

void CategoryView::fillCategoryMenu(QMenu *menu, const Entries &chosen)
{
    const QPersistentModelIndex first = chosen.first();
    QAction *create = menu->addAction(
        tr("New category"), this, [this, first] { startEditing(entries->addCategory(first, tr("New Category"))); });
    menu->addSeparator();
    QAction *rename = menu->addAction(tr("Rename"), this, [this, first] { startEditing(first); });
    QAction *remove = menu->addAction(tr("Delete"), this, [this, chosen] { deleteCategories(chosen); });
    // A new category or a new name needs exactly one entry, while deleting takes several. If all
    // the actions end up disabled, contextMenuEvent drops the menu.
    create->setEnabled(chosen.size() == 1 && entries->isCategoryNode(first));
    rename->setEnabled(chosen.size() == 1 && entries->isCategory(first));
    remove->setEnabled(areEditableCategories(chosen));

    // Most window managers take Alt+click for themselves.
    menu->addSeparator();
    menu->setToolTipsVisible(true);
    // Checked only if all the chosen entries are excluded. With a mixture the box is empty, and
    // triggering it excludes the rest too.
    const bool areExcluded = std::all_of(
        chosen.begin(), chosen.end(), [this](const QModelIndex &index) { return excluded.contains(index); });
    QAction *exclude = menu->addAction(tr("Exclude"));
    exclude->setCheckable(true);
    exclude->setChecked(areExcluded);
    // An exclusion can be lifted at any time, but a new one needs other categories to take files
    // from.
    exclude->setEnabled(areExcluded || canExclude(chosen));
    exclude->setToolTip(exclude->isEnabled() ? tr("Leaves the files of this category out")
                                             : tr("Select the categories to show first, then exclude another one."));
    connect(exclude, &QAction::triggered, this, [this, chosen](bool checked) { setExcluded(chosen, checked); });
}

bool CategoryView::areEditableCategories(const Entries &chosen) const
{
    // The test for an empty list is needed because all_of is true for one.
    return !chosen.isEmpty() && std::all_of(chosen.begin(), chosen.end(), [this](const QModelIndex &index) {
        return entries->isEditableCategory(index);
    });
}

void CategoryView::deleteCurrent()
{
    deleteCategories(chosenEntries());
}

void CategoryView::deleteCategories(const Entries &chosen)
{
    // deleteCurrent comes here without the menu, which would have disabled the action. A single
    // entry that can't be edited stops the whole deletion.
    if (!areEditableCategories(chosen))
        return;
    QList<int> tagIds;
    for (const QModelIndex index : chosen)
        tagIds.append(entries->nodeFromIndex(index)->tagId);
    if (!CategoryManager::instance()->confirmDeletion(
            this, tr("Delete category"), tr("Are you sure to delete this category?"), tagIds))
        return;
    // Each deletion may shift the rows of the remaining entries; the persistent indexes follow
    // them.
    for (const QPersistentModelIndex &index : chosen)
        entries->deleteCategory(index);
}

void CategoryView::importCollection()
{
    const QString title = tr("Import collection");
    const QString file = chooseOpenFile(this, title, {}, "*.filelist");
    // The file is read here so that the user hears of one that lists nothing; such a file isn't
    // imported.
    if (!file.isEmpty() && readAlbumCollection(file).isEmpty())
        showMessage(this, title, tr("No files are listed in \"%1\".").arg(file));
    else
        entries->importCollection(file);
}

void CategoryView::exportCollection(const QModelIndex &album)
{
    // The id and the name are taken before the dialog opens, because its event loop lets the tree
    // change and a plain index may then be out of date.
    const int albumId = entries->nodeFromIndex(album)->tagId;
    const QString title = tr("Export collection");
    const QString name = withoutForbiddenCharacters(album.data().toString()) + ".filelist";
    const QString file = chooseSaveFile(this, title, name, "filelist");
    // A cancelled dialog gives no file name and ends here without a message.
    if (!file.isEmpty() && !entries->exportCollection(albumId, file))
        showMessage(this, title, tr("Cannot write the file \"%1\".").arg(file));
}

#include "moc_categoryview.cpp"
