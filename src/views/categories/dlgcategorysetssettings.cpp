/*
 * Lets the user edit named sets of categories, with one tab page for each set. The pages are
 * filled from the catalog and then hold the working state; the slots change them and set
 * `modified`. Only run() writes them back, through store(), and only if the dialog was accepted
 * and something was modified, so Cancel drops changes to the sets. updateButtons keeps the buttons
 * in step with the current page and its selection, and several slots depend on that.
 */
#include "views/categories/dlgcategorysetssettings.h"

#include "catalog/cdb.h"
#include "core/displaytext.h"
#include "core/settingshelper.h"
#include "items/categories/categorycompletermodel.h"
#include "items/categories/categorymanager.h"
#include "ui_dlgcategorysetssettings.h"
#include "widgets/notice.h"

#include <QInputDialog>
#include <QListWidget>

static int tagIdOf(const QListWidgetItem *row)
{
    return row->data(Qt::UserRole).toInt();
}

// A page of the tab widget. Each row carries its tag id under Qt::UserRole; the text is only for
// display. The order of the rows is the order in which tagIds() hands them to store().
class TabSetsWidget : public QListWidget {
public:
    explicit TabSetsWidget(int setId)
        : setId(setId)
    {
        setSelectionMode(ExtendedSelection);
        for (const TagRow &member : CDB::instance()->getTagSetTags(setId))
            addCategory(member.tagId, member.label);
    }

    QList<int> tagIds() const
    {
        QList<int> ids;
        for (int i = 0; i < count(); ++i)
            ids.append(tagIdOf(item(i)));
        return ids;
    }

    // A category that is already in the set is skipped. The list given to the item's constructor
    // appends the item and owns it.
    void addCategory(int tagId, const QString &label)
    {
        if (!tagIds().contains(tagId))
            (new QListWidgetItem(label, this))->setData(Qt::UserRole, tagId);
    }

    const int setId; // -1 until it is stored
    QString name;    // styles put "&" into a tab's own text
};

DlgCategorySetsSettings::DlgCategorySetsSettings(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgCategorySetsSettings)
{
    ui->setupUi(this);
    for (const TextNumber &set : CDB::instance()->getTagSets())
        addPage(set.number, set.text);
    // currentChanged is connected only further down, and without any set there would be no signal
    // at all, so the first state is set by hand.
    updateButtons();

    using Self = DlgCategorySetsSettings;
    connect(ui->pbAdd, &QPushButton::clicked, this, &Self::onAdd);
    connect(ui->pbRename, &QPushButton::clicked, this, &Self::onRename);
    connect(ui->pbDelete, &QPushButton::clicked, this, &Self::onDelete);
    connect(ui->pbDeleteCat, &QPushButton::clicked, this, &Self::onDeleteCat);
    connect(ui->pbCopyCat, &QPushButton::clicked, this, &Self::onCopyCat);
    connect(ui->pbEdit, &QPushButton::clicked, this, &Self::onEditCat);
    connect(ui->tabWidget, &QTabWidget::currentChanged, this, &Self::updateButtons);
    // The overload with the index is needed because onCategoryClicked gets the category's node
    // from it; a text would not identify one.
    connect(ui->leSearch->completer(), qOverload<const QModelIndex &>(&QCompleter::activated), this,
        &Self::onCategoryClicked);
}

// The pages outlive `ui` and signal as they go.
DlgCategorySetsSettings::~DlgCategorySetsSettings()
{
    // findChildren goes through all levels and so reaches the pages inside the tab widget. Their
    // last signals would otherwise call updateButtons, which uses `ui`.
    for (QObject *child : findChildren<QObject *>())
        child->disconnect(this);
}

bool DlgCategorySetsSettings::run(QWidget *parent)
{
    // exec() runs an event loop in which the parent may be destroyed together with the dialog. The
    // QPointer is then null and nothing more is touched.
    const QPointer<DlgCategorySetsSettings> dialog = new DlgCategorySetsSettings(parent);
    SettingsHelper helper("CatSets");
    restoreDialogState(helper, dialog);
    const bool accepted = dialog->exec() == Accepted;
    if (!dialog)
        return false;
    // True only if the sets are written, so the caller can tell whether to refresh. Accepting
    // without a change gives false.
    const bool stores = accepted && dialog->modified;
    if (stores)
        dialog->store();
    // Also done after Cancel.
    saveDialogState(helper);
    delete dialog.data();
    return stores;
}

// Every page is passed on in tab order, whether changed or not. A new set goes along with the id
// -1.
void DlgCategorySetsSettings::store() const
{
    QList<TagSetData> sets;
    for (int i = 0; i < ui->tabWidget->count(); ++i)
        sets.append({ page(i)->name, page(i)->setId, page(i)->tagIds() });
    CDB *catalog = CDB::instance();
    if (!deletedSetIds.isEmpty())
        catalog->deleteTagSets(deletedSetIds);
    catalog->saveTagSets(sets);
}

TabSetsWidget *DlgCategorySetsSettings::addPage(int setId, const QString &name)
{
    auto *set = new TabSetsWidget(setId);
    // The tab starts without a text because setName finds it through indexOf(set), which works
    // only once the page has been added.
    ui->tabWidget->addTab(set, {});
    setName(set, name);
    connect(set, &QListWidget::itemSelectionChanged, this, &DlgCategorySetsSettings::updateButtons);
    return set;
}

// The page keeps the name as typed, for store() and for renaming; the tab only shows a form of it
// without access keys.
void DlgCategorySetsSettings::setName(TabSetsWidget *set, const QString &name)
{
    set->name = name;
    ui->tabWidget->setTabText(ui->tabWidget->indexOf(set), withoutAccessKey(name));
}

TabSetsWidget *DlgCategorySetsSettings::page(int index) const
{
    // The cast relies on addPage being what fills the tab widget. For index -1, widget() returns
    // null, so currentPage() is null when there is no set.
    return static_cast<TabSetsWidget *>(ui->tabWidget->widget(index));
}

TabSetsWidget *DlgCategorySetsSettings::currentPage() const
{
    return page(ui->tabWidget->currentIndex());
}

// This is also the guard for the slots: onRename, onDelete, onDeleteCat, onEditCat and onCopyCat
// use the current page without testing it. With a single set and two rows selected, removing is
// possible, but editing needs exactly one row and copying needs a second set.
void DlgCategorySetsSettings::updateButtons()
{
    const TabSetsWidget *set = currentPage();
    const int selected = set ? set->selectedItems().size() : 0;
    ui->pbRename->setEnabled(set);
    ui->pbDelete->setEnabled(set);
    ui->pbDeleteCat->setEnabled(selected > 0);
    ui->pbEdit->setEnabled(selected == 1);
    ui->pbCopyCat->setEnabled(selected > 0 && ui->tabWidget->count() > 1);
}

// Cancel gives an empty string, the same as an empty entry, and the callers take both as no
// change.
QString DlgCategorySetsSettings::askName(const QString &proposal)
{
    return QInputDialog::getText(this, tr("Enter a name for this set"), tr("Name:"), QLineEdit::Normal,
        proposal.isEmpty() ? tr("New name") : proposal);
}

void DlgCategorySetsSettings::onAdd()
{
    if (const QString name = askName({}); !name.isEmpty()) {
        // The id -1 marks a set that the catalog does not know yet.
        ui->tabWidget->setCurrentWidget(addPage(-1, name));
        modified = true;
    }
}

void DlgCategorySetsSettings::onRename()
{
    if (const QString name = askName(currentPage()->name); !name.isEmpty()) {
        setName(currentPage(), name);
        modified = true;
    }
}

void DlgCategorySetsSettings::onDelete()
{
    const auto answer = askUser(this, tr("Delete Set"), tr("Do you want to delete current category set?"),
        QMessageBox::Ok | QMessageBox::Cancel);
    if (answer != QMessageBox::Ok)
        return;
    // Fetched before removeTab, after which another page is the current one. removeTab does not
    // delete the page, hence the delete below.
    TabSetsWidget *set = currentPage();
    deletedSetIds.append(set->setId);
    ui->tabWidget->removeTab(ui->tabWidget->currentIndex());
    delete set;
    modified = true;
    updateButtons();
}

void DlgCategorySetsSettings::onCategoryClicked(const QModelIndex &index)
{
    const CategoryNode *node = CategoryCompleterModel::nodeAt(index);
    if (!node || !currentPage())
        return;
    currentPage()->addCategory(node->tagId, node->label);
    // The completer itself writes the chosen text into the edit on activation, so clearing waits
    // until control is back in the event loop.
    QTimer::singleShot(0, ui->leSearch, &QLineEdit::clear);
    modified = true;
}

void DlgCategorySetsSettings::onDeleteCat()
{
    // Deleting a QListWidgetItem takes it out of its list. Only the membership in the set ends;
    // the category itself stays.
    qDeleteAll(currentPage()->selectedItems());
    modified = true;
}

void DlgCategorySetsSettings::onEditCat()
{
    // first() needs a selected row; pbEdit is enabled only when there is exactly one.
    QListWidgetItem *row = currentPage()->selectedItems().first();
    CategoryManager *manager = CategoryManager::instance();
    manager->editCategoryById(this, tagIdOf(row));
    // The category may have a new name now. If it cannot be found any more, the row keeps its old
    // text. `modified` is not set, as the ids in the set are the same.
    if (const CategoryNode *node = manager->nodeOfCategory(tagIdOf(row)))
        row->setText(node->label);
}

void DlgCategorySetsSettings::onCopyCat()
{
    // `others` and `names` run in parallel, so the position of the chosen name gives the page.
    QList<TabSetsWidget *> others;
    QStringList names;
    for (int i = 0; i < ui->tabWidget->count(); ++i) {
        if (page(i) != currentPage()) {
            others.append(page(i));
            names.append(page(i)->name);
        }
    }
    bool ok = false;
    const QString name = QInputDialog::getItem(this, tr("Choose a Set"), tr("Set:"), names, 0, false, &ok);
    // For a name that is not in the list, indexOf gives -1 and value() then returns null, which
    // the test below catches.
    TabSetsWidget *target = others.value(names.indexOf(name));
    if (!ok || !target)
        return;
    // Rows that the target already has are passed over by addCategory.
    for (const QListWidgetItem *row : currentPage()->selectedItems())
        target->addCategory(tagIdOf(row), row->text());
    modified = true;
}

#include "moc_dlgcategorysetssettings.cpp"
