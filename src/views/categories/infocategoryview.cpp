/*
 * Connects the category tree and an entry line with the files selected in a list. ensureModel
 * finds the files of the selection that count as catalogued, loads the categories they carry and
 * shows these as check marks. Typed names, completer picks, category sets and requests from chips
 * all come down to toggleCategories, which ticks in the model. Ticks are saved by checkAndSave,
 * which therefore runs before the files change and before categories are deleted. The model is
 * made by the first ensureModel, and until then most methods do nothing.
 */
#include "views/categories/infocategoryview.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/catalogsettings.h"
#include "disk/sidefiles/sidefile.h"
#include "items/categories/categorycompletermodel.h"
#include "items/categories/categorymanager.h"
#include "items/categories/dlgkeywordproperties.h"
#include "items/categories/mylineedit.h"
#include "items/maintenance/catalogtransfer.h"
#include "items/model/itemmodel.h"
#include "views/categories/editabletags.h"
#include "views/categories/infocategorytreeview.h"
#include "widgets/notice.h"

#include <QActionGroup>
#include <QScrollArea>

static constexpr int autoCorrectSettingsPage = 5;

static QSettings &settings()
{
    return AppSettings::instance()->settings();
}

InfoCategoryView::InfoCategoryView(QWidget *parent)
    : QWidget(parent)
    , tree(new InfoCategoryTreeView(this))
    , bar(new QWidget(this))
{
    hide();
    actionMode = settings().value("Preview/actionMode", AssignCategory).toInt();
    auto *row = new QHBoxLayout(bar);
    row->setContentsMargins(3, 0, 3, 0);
    // createEntry sets completions, which the next line and createMenu use, so it has to come
    // first.
    row->addWidget(createEntry());
    completions->matchMode = settings().value("Preview/searchMode", 0).toInt();

    auto *menuButton = new QToolButton(bar);
    menuButton->setText("...");
    // The button itself opens or closes the whole tree, and only its arrow shows the menu.
    menuButton->setPopupMode(QToolButton::MenuButtonPopup);
    menuButton->setMenu(createMenu());
    row->addWidget(menuButton, 0, Qt::AlignTop);

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(bar);
    column->addWidget(tree, 1);

    connect(menuButton, &QToolButton::clicked, this, &InfoCategoryView::onButtonMenu);
    connect(tree, &InfoCategoryTreeView::assignmentsChanged, this, &InfoCategoryView::onAssignmentsChanged);
    // The counts follow every assignment, whoever made it: a drop, a command, another tab, a file's own keywords.
    connect(CategoryManager::instance(), &CategoryManager::itemsCountChecked, this,
        &InfoCategoryView::onAssignmentsChanged);
}

QWidget *InfoCategoryView::createEntry()
{
    // The kind of entry is chosen once, when the panel is built. Later code tests tagEditor to
    // tell the two apart, and both branches must set completions.
    if (settings().value("Preview/newTagsEdit", false).toBool()) {
        auto *area = new QScrollArea(bar);
        area->setWidgetResizable(true);
        // The scroll area takes ownership of the editor and puts it below its viewport, where the
        // editor's event filter expects to be.
        area->setWidget(tagEditor = new EditableTags);
        completions = tagEditor->inputLine()->completions();
        return area;
    }

    lineEdit = new MyLineEdit(bar);
    lineEdit->setPlaceholderText(tr("Type a category"));
    // The line stays disabled until ensureModel has made the model, which reveal uses without a
    // test.
    lineEdit->setEnabled(false);
    completions = lineEdit->completions();
    connect(lineEdit, &QLineEdit::textEdited, this, &InfoCategoryView::onTextEdited);
    connect(lineEdit, &QLineEdit::returnPressed, this, &InfoCategoryView::onTextReturnPressed);
    // The overload with an index is needed, because the handler must tell a category from a mere
    // label.
    connect(lineEdit->completer(), qOverload<const QModelIndex &>(&QCompleter::activated), this,
        &InfoCategoryView::onTextActivated);
    return lineEdit;
}

QMenu *InfoCategoryView::createMenu()
{
    auto *menu = new QMenu(this);
    // The position of a text is its value: the third search mode calls onSearchMode(2), and 2 is
    // stored. Reordering the texts would change what stored settings mean. The action group keeps
    // one choice ticked at a time.
    const auto addChoices
        = [&](const QString &title, const QStringList &texts, int current, void (InfoCategoryView::*choose)(int)) {
              QMenu *submenu = menu->addMenu(title);
              auto *group = new QActionGroup(submenu);
              for (int i = 0; i < texts.size(); ++i) {
                  QAction *action = submenu->addAction(texts[i], this, [=] { (this->*choose)(i); });
                  action->setCheckable(true);
                  action->setChecked(i == current);
                  group->addAction(action);
              }
          };

    addChoices(tr("Search Mode"),
        { tr("Partial Match at the Beginning"), tr("Partial Match Anywhere"), tr("Use Regular Expressions") },
        completions->matchMode, &InfoCategoryView::onSearchMode);
    QAction *hideAssigned = menu->addMenu(tr("Options"))
                                ->addAction(tr("Hide assigned categories"), this, &InfoCategoryView::onHideAssigned);
    hideAssigned->setCheckable(true);
    hideAssigned->setChecked(settings().value("Preview/hideAssigned", false).toBool());
    addChoices(tr("Action"), { tr("Assign Category"), tr("Open Tree") }, actionMode, &InfoCategoryView::onActionMode);

    QMenu *management = menu->addMenu(tr("Categories Management"));
    management->addAction(tr("Auto Correct..."), this, [this] { emit settingsRequested(autoCorrectSettingsPage); });
    management->addAction(tr("Import Categories File"), this, [this] { runCategoriesImport(this); });
    management->addAction(tr("Export Categories File"), this, [this] { runCategoriesExport(this); });
    management->addSeparator();
    management->addAction(tr("Delete unused categories..."), this, &InfoCategoryView::onClearOrphaned);
    management->addAction(tr("Delete all categories..."), this, &InfoCategoryView::onClearAll);
    return menu;
}

void InfoCategoryView::setCompact(bool on)
{
    // Compact leaves just the tree, without the entry and the menu button.
    bar->setVisible(!on);
}

void InfoCategoryView::bindTagEditor(ItemModel *, QItemSelectionModel *)
{
    // May be called repeatedly, since setSource connects uniquely and takes over the present
    // states each time.
    if (tagEditor)
        tagEditor->setSource(this);
}

QLineEdit *InfoCategoryView::entryLine() const
{
    return tagEditor ? tagEditor->inputLine() : lineEdit;
}

void InfoCategoryView::createModel()
{
    // The model keeps the lock as a constant, so a change of editable after this point does not
    // reach it.
    model = new InfoCategoryProxyModel(this, font(), !editable);
    tree->setModel(model);
    // The first row of the model is the hidden root. As the root index of the view it makes its
    // children the top level.
    tree->setRootIndex(model->index(0, 0));
    tree->expandAll();
    connect(model, &CategoryModel::categoryChanged, this, &InfoCategoryView::categoryChanged);
}

// A file that the loader has not reached yet is as good as catalogued, and goes by a number below 0. Whoever selects
// all files of a folder means the photos, not their sidecars.
static QHash<int, QPersistentModelIndex> catalogFilesOf(const SelectionSource &source)
{
    QHash<int, QPersistentModelIndex> files;
    CatalogPathFilter folders;
    const bool takesFiles = CDB::instance()->isConnected();
    const ItemSelection selected = source.selectionAsk(SelectionSource::Selected | SelectionSource::WithFolders);
    const auto isSide = [](const ItemSelection::Item &entry) {
        return !entry.itemData() || isSideFile(entry.itemData()->fileName());
    };
    // With a photo and its sidecar selected, only the photo counts. With sidecars alone, they are
    // what is meant and are kept. Entries without data count as sidecars here, so they cannot pass
    // for photos, and the loop drops them anyway.
    const bool hasPhotos = !std::all_of(selected.begin(), selected.end(), isSide);
    for (const ItemSelection::Item &entry : selected) {
        const ItemData *item = entry.itemData();
        if (!item || (hasPhotos && isSide(entry)))
            continue;
        // A file not yet loaded is taken only with a connected catalog, outside archives and in an
        // allowed folder. Its number is -1 minus the files found so far, so the third one gets -3.
        // The count grows with each such file, so these numbers never repeat or meet a real id.
        if (item->imageId() > 0)
            files.insert(item->imageId(), entry.modelIndex());
        else if (takesFiles && !item->isLoaded(false) && !item->isDir() && !item->isArchiveEntry()
            && folders.isAllowed(item->folderPath()))
            files.insert(-1 - files.size(), entry.modelIndex());
    }
    return files;
}

bool InfoCategoryView::ensureModel(const SelectionSource &source)
{
    if (!model)
        createModel();
    // The ticks still belong to the previous files and must be written before setFiles replaces
    // them.
    checkAndSave();

    const QHash<int, QPersistentModelIndex> files = catalogFilesOf(source);
    // exchange stores the new value and returns the old one. When the two differ, check boxes
    // appear or vanish in all rows, so the tree is repainted.
    if (std::exchange(model->hasFiles, !files.isEmpty()) != !files.isEmpty())
        tree->viewport()->update();
    if (tagEditor) {
        tagEditor->setEnabled(model->hasFiles);
    } else {
        lineEdit->clear();
        lineEdit->setEnabled(true);
        // Opening the tree at a category works without files, so the hint about a missing
        // selection is only for assigning.
        lineEdit->setPlaceholderText(model->hasFiles || actionMode == OpenTree
                ? tr("Type a category")
                : tr("No file of the catalog is selected"));
    }
    if (model->hasFiles) {
        updateFileStates(source.model(), files);
        return true;
    }
    // Nothing is left to tick. Chips are emptied by filesCleared, as no categoryUpdated is sent on
    // this path.
    model->setFiles(nullptr, {}, {});
    emit filesCleared();
    return false;
}

void InfoCategoryView::updateFileStates(ItemModel *list, const QHash<int, QPersistentModelIndex> &files)
{
    // When no states can be had, an empty hash stands in and no category is shown as ticked. The
    // model gets the states before the signal goes out, so a listener that calls currentStates
    // sees the new ones.
    const auto states = CategoryModel::statesOfImages(files.keys().toVector()).value_or(QHash<int, int>());
    model->setFiles(list, files, states);
    emit categoryUpdated(states);
}

void InfoCategoryView::onAssignmentsChanged()
{
    // This runs after every count of the catalog, so listeners are told only when reloadStates
    // returns true.
    if (model && model->hasFiles && model->reloadStates())
        emit categoryUpdated(model->states());
}

bool InfoCategoryView::currentStates(QHash<int, int> &states) const
{
    // The caller's hash is overwritten in either case. The result says whether there are files,
    // not whether they carry categories.
    states = model ? model->states() : QHash<int, int>();
    return model && model->hasFiles;
}

void InfoCategoryView::checkAndSave()
{
    if (model)
        model->checkAndSave();
}

// False means that there are no files to tick. Ids that the tree does not know are skipped and
// still give true, and assignTyped passes this result on to decide whether the typed text may go.
bool InfoCategoryView::toggleCategories(const QList<int> &ids, bool set)
{
    if (!model || !model->hasFiles)
        return false;
    for (int id : ids) {
        if (const QModelIndex index = model->indexOfTag(id); model->isCategory(index))
            model->setChecked(index, set);
    }
    return true;
}

void InfoCategoryView::setCategory(int id, bool set)
{
    toggleCategories({ id }, set);
}

void InfoCategoryView::assignCategorySet(int set_id, bool set)
{
    QList<int> ids;
    // A set is only a list of categories here. Its members are ticked one by one, and nothing
    // records that they came from a set.
    for (const TagRow &member : CDB::instance()->getTagSetTags(set_id))
        ids.append(member.tagId);
    toggleCategories(ids, set);
}

// Null when there is none. Names are told apart like those of the tree, whatever their case.
static const CategoryNode *findCategory(const CategoryNode *parent, const QString &label, bool alsoBelow)
{
    // All children are compared before any of them is entered, so a top-level "Paris" wins over
    // one below "Places". Without alsoBelow the search ends after the direct children.
    for (const CategoryNode *child : parent->children) {
        if (child->tagId > 0 && child->label.compare(label, Qt::CaseInsensitive) == 0)
            return child;
    }
    for (const CategoryNode *child : alsoBelow ? parent->children : QList<CategoryNode *>()) {
        if (const CategoryNode *found = findCategory(child, label, true))
            return found;
    }
    return nullptr;
}

// True means that the dialog was confirmed with a name, even if no file is there to receive the
// category. False lets the caller keep the typed text.
bool InfoCategoryView::askAndCreate(const QString &label)
{
    KeywordProperties record;
    record.label = label;
    if (!model || !DlgKeywordProperties::editProperties(this, record) || record.label.trimmed().isEmpty())
        return false;
    // If the parent is not in the tree, the index is invalid and the top level is used.
    const QModelIndex parent = model->indexOfTag(record.parent);
    // Adding "sea" below a parent that already has "Sea" can give no valid index. The name is then
    // looked up among the children of that parent only, and the existing category is ticked.
    const QModelIndex index
        = model->addCategory(parent, record.label, -1, record.hidden, record.description, record.shortcut);
    // One that is there already is what was meant.
    const CategoryNode *node = index.isValid()
        ? model->nodeFromIndex(index)
        : findCategory(parent.isValid() ? model->nodeFromIndex(parent) : CategoryManager::instance()->root(),
            record.label.trimmed(), false);
    if (node)
        setCategory(node->tagId, true);
    return true;
}

void InfoCategoryView::reveal(int tagId)
{
    const QModelIndex index = model->indexOfTag(tagId);
    // expand opens the category's own children, while scrollTo opens the parents above it.
    tree->expand(index);
    tree->scrollTo(index);
}

// The completer puts the row's whole text into the line after it has told us.
void InfoCategoryView::setEntryTextLater(const QString &text)
{
    // The zero timer fires once control is back in the event loop. With the line as its context,
    // the call is dropped if the line is gone by then.
    QTimer::singleShot(0, lineEdit, [this, text] { lineEdit->insertCompletion(text); });
}

void InfoCategoryView::onTextEdited(const QString &text)
{
    completions->setCategories(text, actionMode == AssignCategory);
}

void InfoCategoryView::onTextActivated(const QModelIndex &idx)
{
    const CategoryNode *node = CategoryCompleterModel::nodeAt(idx);
    QString label = CategoryCompleterModel::labelAt(idx);
    // After a pick the line shows the plain label. It is emptied only when a new category was
    // made, so a cancelled dialog leaves the name for another try.
    if (node && actionMode == OpenTree)
        reveal(node->tagId);
    else if (node)
        setCategory(node->tagId, true);
    else if (askAndCreate(label))
        label.clear();
    setEntryTextLater(label);
}

void InfoCategoryView::onTextReturnPressed()
{
    const QString text = lineEdit->text().trimmed();
    if (text.isEmpty())
        return;
    // In this mode Enter only shows the completer's current row. It neither assigns nor creates,
    // and the text stays.
    if (actionMode == OpenTree) {
        if (const CategoryNode *node = CategoryCompleterModel::nodeAt(lineEdit->completer()->currentIndex()))
            reveal(node->tagId);
        return;
    }
    // The text of what could not be done stays.
    if (assignTyped(text))
        lineEdit->clear();
}

bool InfoCategoryView::assignTyped(const QString &text)
{
    const QString label = text.trimmed();
    // The whole tree is searched, so a name at any level is found before a new one is offered. An
    // empty label opens no dialog and gives false, as does a known category when no files are
    // selected.
    const CategoryNode *known = findCategory(CategoryManager::instance()->root(), label, true);
    return known ? toggleCategories({ known->tagId }, true) : !label.isEmpty() && askAndCreate(label);
}

void InfoCategoryView::onButtonMenu()
{
    // The flag remembers the last press only, not what was opened or closed by hand in between.
    expanded = !expanded;
    if (expanded)
        tree->expandAll();
    else
        tree->collapseAll();
}

void InfoCategoryView::onSearchMode(int mode)
{
    // The running completer takes the mode at once, and the stored value is for the next start. It
    // is written before the signal, so listeners that read the settings find the new one.
    completions->matchMode = mode;
    settings().setValue("Preview/searchMode", mode);
    emit settingsChanged();
}

void InfoCategoryView::onActionMode(int mode)
{
    // The handlers read the member at each use, so the change acts at once. The placeholder text
    // follows with the next ensureModel.
    actionMode = mode;
    settings().setValue("Preview/actionMode", mode);
}

void InfoCategoryView::onHideAssigned(bool value)
{
    settings().setValue("Preview/hideAssigned", value);
    emit settingsChanged();
}

void InfoCategoryView::onClearOrphaned()
{
    checkAndSave(); // a category that was just ticked is in use
    if (askUser(this, tr("Delete unused categories"), tr("Do you want to delete unused categories?"))
        == QMessageBox::Yes)
        CategoryManager::instance()->deleteUnusedCategories();
}

void InfoCategoryView::onClearAll()
{
    // Ticks are written while their categories still exist, and before the question is asked.
    checkAndSave();
    CategoryManager *manager = CategoryManager::instance();
    // The ids of the top level are enough to name the whole tree in the question. Nothing is
    // deleted unless it is confirmed.
    QList<int> top;
    for (const CategoryNode *node : qAsConst(manager->root()->children))
        top.append(node->tagId);
    if (!manager->confirmDeletion(this, tr("Delete all categories"), tr("Do you want to delete all categories?"), top))
        return;
    manager->deleteAllCategories();
    // The check marks of the selected files are now out of date. Reloading them also updates the
    // chips.
    onAssignmentsChanged();
}

#include "moc_infocategoryview.cpp"
