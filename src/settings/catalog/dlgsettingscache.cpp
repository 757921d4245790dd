/*
 * Shows the catalog's settings for editing and lists the folders that the catalog knows, with
 * their file counts and sizes. load() copies catalogSettings() into the widgets and store() copies
 * them back; there a changed base path also rewrites the folder paths in the catalog, and after
 * that a switched catalog is opened anew. fillCacheList() shows the folder paths at once and
 * leaves the counting to a MyCacheThread. Its reports reach updatedCacheInfo() with the index that
 * a folder had in the listing, which stays valid however the user sorts the rows.
 */
#include "settings/catalog/dlgsettingscache.h"

#include "catalog/cdb.h"
#include "catalog/thumbnailrecord.h"
#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorymanager.h"
#include "items/maintenance/maintenanceprocesses.h"
#include "platform/lastslash.h"
#include "platform/volumes.h"
#include "settings/catalog/folderruledelegates.h"
#include "ui_dlgsettingscache.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QFileDialog>
#include <QToolButton>

static constexpr int catalogRequest = 6;
static const char *const headerKey = "Settings/cacheList";

enum FolderColumn { DirectoryColumn, FilesColumn, SizeColumn };
enum RuleColumn { ChoiceColumn, PathColumn };

// A row of the folder list that sorts counts and sizes as numbers. As text, "10" files would come
// before "9", and "2 MB" before "900 KB"; so sizes are compared by the bytes under BytesRole, not
// by what the cell shows. A row not yet counted has no text there and counts as 0.
class DlgSettingsCache::MyCatalogItem : public QTreeWidgetItem {
public:
    bool operator<(const QTreeWidgetItem &other) const override
    {
        switch (treeWidget()->sortColumn()) {
        case FilesColumn:
            return text(FilesColumn).toInt() < other.text(FilesColumn).toInt();
        case SizeColumn:
            return data(SizeColumn, BytesRole).toULongLong() < other.data(SizeColumn, BytesRole).toULongLong();
        default:
            return text(DirectoryColumn).compare(other.text(DirectoryColumn), Qt::CaseInsensitive) > 0;
        }
    }
};

DlgSettingsCache::DlgSettingsCache(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(std::make_unique<Ui::DlgSettingsCacheClass>())
{
    // setupUi() also connects the slots named on_<widget>_<signal> by their names, so renaming
    // such a widget or slot silently cuts the connection. The others are connected by hand below.
    ui->setupUi(this);
    connect(ui->pbOptimize2, &QPushButton::clicked, this, &DlgSettingsCache::onOptimize);
    connect(ui->pbRebuild, &QPushButton::clicked, this, &DlgSettingsCache::onRebuild);
    connect(ui->pbCheck, &QPushButton::clicked, this, &DlgSettingsCache::onCheckFolders);
    connect(ui->pbGetSize, &QPushButton::clicked, this, &DlgSettingsCache::onGetSize);
    connect(ui->tbRelocate, &QPushButton::clicked, this, &DlgSettingsCache::onRelocate);
    connect(ui->pbImportLumora, &QPushButton::clicked, this, &DlgSettingsCache::onImportLumoraDb);
    connect(ui->gbUseCache, &QGroupBox::toggled, ui->pbRebuild, &QWidget::setEnabled);
    connect(ui->cbMaxCache, &QCheckBox::toggled, ui->sbMax, &QWidget::setEnabled);

    // A view doesn't own its delegates, so the dialog is their parent and deletes them.
    ui->lwFolderList->setItemDelegateForColumn(ChoiceColumn, new ChoiceItemDelegate(this));
    ui->lwFolderList->setItemDelegateForColumn(PathColumn, new PathItemDelegate(this));
}

// Defaulted here, where the class from ui_dlgsettingscache.h is complete: the unique_ptr needs
// that to delete it.
DlgSettingsCache::~DlgSettingsCache() = default;

QString DlgSettingsCache::title() const
{
    return QCoreApplication::translate("DlgSettings", "Catalog");
}

int DlgSettingsCache::tabForRequest(int request)
{
    return request == catalogRequest ? 0 : -1;
}

// Meant to run once for each dialog: the compression names and the folder rules are appended to
// what the widgets hold already.
void DlgSettingsCache::load()
{
    const AppSettings *application = AppSettings::instance();
    ui->tab->setDisabled(application->policy & AppSettings::NoCatalogSettings);
    ui->wDbBase->setDisabled(application->policy & AppSettings::NoBaseFolderSetting);
    QHeaderView *header = ui->twCacheList->header();
    // Fails when nothing has been stored yet, as on the first run. Then the widths come from the
    // font, in average characters.
    if (!header->restoreState(application->settings().value(headerKey).toByteArray())) {
        header->resizeSection(DirectoryColumn, fontMetrics().averageCharWidth() * 54);
        header->resizeSection(FilesColumn, fontMetrics().averageCharWidth() * 9);
    }

    const CatalogSettings &settings = catalogSettings();
    ui->gbUseCache->setChecked(settings.thumbInDB);
    ui->gbUseCatalog->setChecked(settings.useCatalog);
    // The position in this list is the stored value of cacheComp, so the order must stay as it is
    // and new entries belong at the end.
    ui->cbCacheComp->addItems({ tr("None"), tr("Lossless (ZIP)"), tr("Lossy - High quality (JPEG)"),
        tr("Lossy - Low quality (JPEG)"), tr("Lossy - High quality (WebP)") });
    ui->cbCacheComp->setCurrentIndex(settings.cacheComp);
    ui->wDbBase->line->setText(settings.basePath);
    ui->cbMaxCache->setChecked(settings.useMaxCache);
    ui->sbMax->setValue(settings.maxCache);
    ui->sbMemory->setValue(settings.dbCacheSize);
    ui->sbCacheWidth->setValue(settings.thumbWidth);
    ui->sbCacheHeight->setValue(settings.thumbHeight);
    ui->cbIntegrity->setChecked(settings.dbCheck);
    ui->cbRemovable->setChecked(settings.excludeRemovable);
    ui->cbCD->setChecked(settings.excludeCD);
    // The flags are a list of their own beside the folders. Where it is shorter, value() gives
    // false, and the rule excludes its folder.
    for (int i = 0; i < settings.folder.size(); ++i)
        addRule(settings.folder[i], settings.folderFlag.value(i));
    fillCacheList();
}

// Stored in the other form, the folders would not be found any more. What the catalog knows stays with its files,
// unless the former folder itself has gone: then it is the one that has got another path.
void DlgSettingsCache::changeBasePath(const QString &basePath)
{
    // A copy, since the base path is overwritten below while the old one is still needed to
    // rewrite the stored paths.
    const QString former = catalogSettings().basePath;
    const bool hadBasePath = catalogSettings().hasBasePath();
    const auto hasMoved = [=] { return !QFileInfo(former).isDir() && !platform::isVolumeAbsent(former); };
    // Without an answer from the disk the folder counts as still there, so the files keep their
    // places.
    const bool filesStay = hadBasePath && !askDisk(hasMoved).value_or(false);
    changeCatalog([=] {
        catalogSettings().basePath = basePath;
        const CatalogTransaction transaction(CDB::instance());
        // The order matters: "@" stands for the base path, so the old "@" must become a full path
        // before the new base path becomes "@", or folders of both would look alike. From "/a/" to
        // "/a/b/", "@b/c/" first becomes "/a/b/c/" and then "@c/". If the former folder has gone,
        // this step is left out, and "@" simply means the new place.
        if (filesStay)
            CDB::instance()->relocateFolders("@", former, CDB::UnderOldPath);
        if (catalogSettings().hasBasePath())
            CDB::instance()->relocateFolders(basePath, "@", CDB::UnderOldPath);
    });
}

static bool confirmsBasePath(QWidget *parent)
{
    const auto answer = askUser(parent, DlgSettingsCache::tr("Catalog - Absolute/Relative paths"),
        DlgSettingsCache::tr(
            "Changing 'base path' may disconnect files stored in database. \nDo it only if you want to "
            "share same folder between several computers. \n\nDo you want to change the 'base path'?"),
        QMessageBox::Yes | QMessageBox::No, QMessageBox::No, QMessageBox::Warning);
    return answer == QMessageBox::Yes;
}

void DlgSettingsCache::store()
{
    AppSettings::instance()->settings().setValue(headerKey, ui->twCacheList->header()->saveState());

    CatalogSettings &settings = catalogSettings();
    settings.cacheComp = ui->cbCacheComp->currentIndex();
    // The list offers WebP even where it can't be written; such a choice is stored as high-quality
    // JPEG.
    if (settings.cacheComp == WebPThumbnail && !isKnownFormatAvailable(KnownFormat::WebP))
        settings.cacheComp = HighJpegThumbnail;
    settings.thumbInDB = ui->gbUseCache->isChecked();
    // Compared before the next line overwrites the old value; the catalog is opened anew only at
    // the end, when all settings are in place.
    const bool isSwitched = settings.useCatalog != ui->gbUseCatalog->isChecked();
    settings.useCatalog = ui->gbUseCatalog->isChecked();
    settings.thumbWidth = ui->sbCacheWidth->value();
    settings.thumbHeight = ui->sbCacheHeight->value();
    settings.useMaxCache = ui->cbMaxCache->isChecked();
    settings.maxCache = ui->sbMax->value();
    settings.dbCacheSize = ui->sbMemory->value();
    settings.dbCheck = ui->cbIntegrity->isChecked();
    settings.excludeRemovable = ui->cbRemovable->isChecked();
    settings.excludeCD = ui->cbCD->isChecked();

    // Both lists are rebuilt together, so that a folder and its flag keep the same index.
    settings.folder.clear();
    settings.folderFlag.clear();
    for (int row = 0; row < ui->lwFolderList->topLevelItemCount(); ++row) {
        const QTreeWidgetItem *item = ui->lwFolderList->topLevelItem(row);
        const QString rule = item->text(PathColumn);
        if (rule.isEmpty())
            continue; // as "/" it would stand for every folder
        // "*" is a pattern and no folder, so it gets no slash.
        settings.folder.append(rule == "*" ? rule : platform::withLastSlash(rule));
        settings.folderFlag.append(item->data(ChoiceColumn, Qt::UserRole).toBool());
    }
    // Both sides get their last slash before they are compared, so "/photos" against "/photos/" is
    // no change and raises no question.
    const QString basePath = platform::withLastSlash(ui->wDbBase->line->text());
    settings.basePath = platform::withLastSlash(settings.basePath);
    // The setting must still hold the old path here, as changeBasePath() reads it from there and
    // sets the new one itself. After a "No" the old path stays, while all the other settings are
    // stored.
    if (basePath != QString(settings.basePath) && confirmsBasePath(this))
        changeBasePath(basePath);
    if (isSwitched) {
        changeCatalog([] { CDB::instance()->open(); });
        CategoryManager::instance()->catalogHasChanged();
    }
}

// The sizes are read from the two files on the disk; one that doesn't exist counts as 0.
static QString maintenanceTitle(const CDB *catalog)
{
    QString mainNumber, mainUnit, thumbNumber, thumbUnit;
    formatFileSize(QFileInfo(QString::fromUtf8(catalog->mainPath)).size(), mainNumber, mainUnit);
    formatFileSize(QFileInfo(QString::fromUtf8(catalog->thumbPath)).size(), thumbNumber, thumbUnit);
    return DlgSettingsCache::tr("Catalog maintenance [Catalog size %1 %2 - %3 %4]")
        .arg(mainNumber, mainUnit, thumbNumber, thumbUnit);
}

void DlgSettingsCache::fillCacheList()
{
    delete cacheThread; // and with it the reports that are still on their way
    // The tree owns the items and deletes them in clear(), so the pointers to them are dropped
    // first.
    folderRows.clear();
    ui->twCacheList->clear();

    CDB *catalog = CDB::instance();
    ui->gbCache->setTitle(maintenanceTitle(catalog));
    const CatalogSettings &settings = catalogSettings();
    const QIcon warning = style()->standardIcon(QStyle::SP_MessageBoxWarning);
    QStringList storedPaths;
    const int count = catalog->getFolders();
    for (int i = 0; i < count; ++i) {
        const QString stored = catalog->getFolderPathAt(i);
        const QString shown = settings.absolutePath(settings.fromStoredPath(stored));
        auto *item = new MyCatalogItem;
        // A path that ends in two slashes is shown with one: "/photos//" as "/photos/".
        item->setText(DirectoryColumn, shown.endsWith("//") ? shown.chopped(1) : shown);
        item->setData(0, PositionRole, i);
        item->setData(0, StoredPathRole, stored);
        // With a base path, what lies below it should be stored with "@": for "/photos/", "@2020/"
        // is in order and "/photos/2020/" gets the icon. Without one, "@" has nothing to stand
        // for, so each path that begins with it gets the icon.
        if (stored.startsWith(settings.hasBasePath() ? QString(settings.basePath) : "@"))
            item->setIcon(DirectoryColumn, warning); // stored under another base path
        folderRows.insert(i, item);
        storedPaths.append(stored);
    }
    catalog->clearFolderList();

    // Sorting is off while the rows go in, so they are sorted just once, when it is switched on
    // again by the indicator set before. This also replaces a sort column that load() restored
    // with the header.
    ui->twCacheList->setSortingEnabled(false);
    ui->twCacheList->addTopLevelItems(folderRows.values());
    ui->twCacheList->header()->setSortIndicator(DirectoryColumn, Qt::AscendingOrder);
    ui->twCacheList->setSortingEnabled(true);

    cacheThread = new MyCacheThread(this);
    // With cacheThread as the context, the lambda runs on the thread where that object was made,
    // the dialog's own, and may touch the widgets. It is connected before count(), so no report is
    // missed.
    connect(cacheThread, &MyCacheThread::updatedCacheInfo, cacheThread,
        [this](int index, int files, quint64 bytes) { updatedCacheInfo(index, files, bytes); });
    cacheThread->count(storedPaths);
}

void DlgSettingsCache::updatedCacheInfo(int index, int count, quint64 bytes)
{
    QTreeWidgetItem *item = folderRows.value(index);
    // An index without a row is ignored.
    if (!item)
        return;
    item->setData(SizeColumn, BytesRole, bytes);
    item->setText(FilesColumn, QString::number(count));
    item->setText(SizeColumn, formatFileSize(qint64(bytes)));
}

void DlgSettingsCache::on_twCacheList_itemSelectionChanged()
{
    const int selected = ui->twCacheList->selectedItems().size();
    ui->pbDelete->setEnabled(selected > 0);
    // Relocating works on exactly one folder, deleting on any number.
    ui->tbRelocate->setEnabled(selected == 1);
}

// Takes over the size at which thumbnails are displayed now. It changes only the two boxes; the
// setting follows in store().
void DlgSettingsCache::onGetSize()
{
    const ThumbAppearance &appearance = MyThumbSettings::instance()->appearance;
    ui->sbCacheWidth->setValue(appearance.displayWidth);
    ui->sbCacheHeight->setValue(appearance.displayHeight);
}

void DlgSettingsCache::addRule(const QString &folder, bool included)
{
    auto *item = new QTreeWidgetItem(ui->lwFolderList, { ChoiceItemDelegate::choiceText(included), folder });
    // Editable, so that the delegates of both columns can open their editors.
    item->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEditable | Qt::ItemIsEnabled);
    // The row is as high as a combo box, but at least 24 pixels: a hint of 30 gives 30, one of 20
    // gives 24.
    item->setSizeHint(ChoiceColumn, QSize(0, qMax(24, ui->cbCacheComp->sizeHint().height())));
    // store() reads this flag; the text in the column is only for the eye.
    item->setData(ChoiceColumn, Qt::UserRole, included);
}

void DlgSettingsCache::on_pbAddFolder2_clicked()
{
    QString folder;
    // A folder that is in the list already is not added again, whichever choice its rule has. A
    // new rule begins as an exclusion.
    if (getFolder(folder) && ui->lwFolderList->findItems(folder, Qt::MatchExactly, PathColumn).isEmpty())
        addRule(folder, false);
}

void DlgSettingsCache::on_pbDelFolder_clicked()
{
    // Deleting an item also takes it out of the tree. selectedItems() returns a list of its own,
    // which doesn't change meanwhile.
    qDeleteAll(ui->lwFolderList->selectedItems());
}

void DlgSettingsCache::on_pbDelAllFolder_clicked()
{
    ui->lwFolderList->clear();
}

void DlgSettingsCache::on_lwFolderList_itemSelectionChanged()
{
    ui->pbDelFolder->setEnabled(!ui->lwFolderList->selectedItems().isEmpty());
}

#include "moc_dlgsettingscache.cpp"
