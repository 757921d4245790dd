/*
 * Lets the user set file associations, a browse entry in the desktop's menus, and the folders for
 * the settings and the catalog. The locations widget holds the choice until store(), where
 * changePlaces() halts the item models, hands the move to changeLocations() and lets the models go
 * on. If a catalog already lies in the new place, askForCatalog() puts the question to the user.
 * onPathChanged() just warns while a place is being picked; the refusal comes from
 * confirmWritable() in changePlaces().
 */
#include "settings/pages/dlgsettingsintegration.h"

#include "catalog/cdb.h"
#include "catalog/changelocations.h"
#include "core/appsettings.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemmodelmanager.h"
#include "platform/paths.h"
#include "platform/shell.h"
#include "settings/shellintegration.h"
#include "ui_dlgsettingsintegration.h"
#include "widgets/notice.h"

DlgSettingsIntegration::DlgSettingsIntegration(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsIntegrationClass)
{
    ui->setupUi(this);
    connect(ui->pbAssos, &QPushButton::clicked, this, [this] { chooseFileAssociations(this); });
    connect(ui->locations, &LocationsWidget::openSettingsFolderRequested, this,
        [] { platform::showInFileManager(AppSettings::instance()->settings().fileName()); });
    // The path is looked up at the click, so it follows a catalog that has moved meanwhile. With
    // an empty path the click does nothing.
    connect(ui->locations, &LocationsWidget::openCatalogFolderRequested, this, [] {
        if (const QByteArray path = CDB::instance()->mainPath; !path.isEmpty())
            platform::showInFileManager(QString::fromUtf8(path));
    });
}

DlgSettingsIntegration::~DlgSettingsIntegration() = default;

QString DlgSettingsIntegration::title() const
{
    return QCoreApplication::translate("DlgSettings", "Integration");
}

void DlgSettingsIntegration::load()
{
    ui->locations->showCurrent(AppSettings::instance()->locations());
    ui->cbBrowseMenu->setChecked(hasBrowseWithVerbs());
    // Connected after showCurrent(), so filling the widget raises no warning. A second load()
    // would connect again and double the message, so load() must run once per page.
    connect(ui->locations, &LocationsWidget::locationChanged, this, &DlgSettingsIntegration::onPathChanged);
}

static CatalogChoice askForCatalog(QWidget *parent, const QString &thereFolder, const QString &openFolder)
{
    // The folder must end with a separator, as the file name is appended directly.
    const auto lastChange = [](const QString &folder) {
        return QLocale().toString(QFileInfo(folder + "Lumora.db").lastModified(), QLocale::ShortFormat);
    };
    // A QPointer, because exec() runs an event loop in which the parent may be destroyed together
    // with the box.
    const QPointer<QMessageBox> box = newMessageBox(parent, DlgSettingsIntegration::tr("Paths"),
        DlgSettingsIntegration::tr("There is a catalog in \"%1\" already, last changed %2.\n"
                                   "The open one was last changed %3.\n\n"
                                   "Which one do you want to use? The other one is kept.")
            .arg(platform::nativePath(thereFolder), lastChange(thereFolder), lastChange(openFolder)),
        QMessageBox::Question, QMessageBox::Cancel);
    // Both buttons have the accept role, so the clicked pointer, not the role, tells the answers
    // apart.
    const QAbstractButton *open = box->addButton(DlgSettingsIntegration::tr("The open one"), QMessageBox::AcceptRole);
    const QAbstractButton *there = box->addButton(DlgSettingsIntegration::tr("The one there"), QMessageBox::AcceptRole);
    box->exec();
    const QAbstractButton *clicked = box ? box->clickedButton() : nullptr;
    delete box;
    // Cancel and a destroyed box both end up as no change.
    return !clicked        ? CatalogChoice::ChangeNothing
        : clicked == open  ? CatalogChoice::BringTheOpenOne
        : clicked == there ? CatalogChoice::UseTheOneThere
                           : CatalogChoice::ChangeNothing;
}

void DlgSettingsIntegration::changePlaces()
{
    const StoreLocations places = ui->locations->locations();
    if (places == AppSettings::instance()->locations() || !ui->locations->confirmWritable())
        return;
    // Copied before the move, to learn afterwards whether another catalog file is open.
    const QByteArray catalogBefore = CDB::instance()->mainPath;
    // Nothing returns between here and resumeAll(), so the models go on after a failed move too.
    ItemModelManager::instance()->stopAll(nullptr);
    const auto ask = [this](const QString &there, const QString &open) { return askForCatalog(this, there, open); };
    bool isOpenElsewhere = false;
    if (!changeLocations(places, ask, &isOpenElsewhere)) {
        showMessage(this, tr("Paths"),
            isOpenElsewhere ? tr("The catalog stays where it was, since it is also open in another instance of the "
                                 "program.\n\nClose that one first, then choose the new place again.")
                            : tr("The catalog could not be copied, so it stays where it was."));
    }
    if (CDB::instance()->mainPath != catalogBefore) {
        // The ids of the open lists are those of the former catalog.
        ItemModelManager::instance()->reloadCatalogEntries();
        CategoryManager::instance()->catalogHasChanged();
    }
    ItemModelManager::instance()->resumeAll(nullptr);
}

void DlgSettingsIntegration::store()
{
    changePlaces();
    // The verbs are added or removed at each store, even if the box was not touched.
    if (ui->cbBrowseMenu->isChecked())
        addBrowseWithVerbs();
    else
        removeBrowseWithVerbs();
}

void DlgSettingsIntegration::onPathChanged()
{
    // One of the three places in the program's folder is enough for the warning.
    const StoreLocations places = ui->locations->locations();
    if (QList<int>{ places.mode, places.otherFlag, places.dbFlag }.contains(AppOptions::ProgramFolder)
        && platform::isSystemFolder(QCoreApplication::applicationDirPath()))
        showMessage(
            this, tr("Paths"), tr("You may not write into the program's folder, so nothing could be saved there."));
}

#include "moc_dlgsettingsintegration.cpp"
