#include "settings/pages/dlgsettingsintegration.h"

#include "catalog/cdb.h"
#include "platform/paths.h"
#include "platform/shell.h"
#include "settings/shellintegration.h"
#include "ui_dlgsettingsintegration.h"

DlgSettingsIntegration::DlgSettingsIntegration(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsIntegrationClass)
{
    ui->setupUi(this);
    connect(ui->pbAssos, &QPushButton::clicked, this, [this] { chooseFileAssociations(this); });
    connect(ui->locations, &LocationsWidget::openSettingsFolderRequested, this,
        [] { platform::showInFileManager(AppSettings::instance()->settings().fileName()); });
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
    const AppSettings &app = *AppSettings::instance();
    ui->locations->showCurrent({ app.settingsMode(), app.otherFlag, app.otherFolder, app.dbFlag, app.dbFolder,
        app.dbThumbFlag, app.dbThumbFolder });
    ui->cbBrowseMenu->setChecked(hasBrowseWithVerbs());
    connect(ui->locations, &LocationsWidget::locationChanged, this, &DlgSettingsIntegration::onPathChanged);
}

void DlgSettingsIntegration::store()
{
    const StoreLocations places = ui->locations->locations();
    if (ui->locations->confirmWritable()
        && !AppSettings::instance()->changeLocations(places.mode, places.otherFlag, places.otherFolder, places.dbFlag,
            places.dbFolder, places.dbThumbFlag, places.dbThumbFolder)) {
        QMessageBox::warning(this, tr("Paths"), tr("The catalog could not be copied, so it stays where it was."));
    }
    if (ui->cbBrowseMenu->isChecked())
        addBrowseWithVerbs();
    else
        removeBrowseWithVerbs();
}

void DlgSettingsIntegration::onPathChanged()
{
    const StoreLocations places = ui->locations->locations();
    if (QList<int>{ places.mode, places.otherFlag, places.dbFlag }.contains(AppOptions::ProgramFolder)
        && platform::isSystemFolder(QCoreApplication::applicationDirPath()))
        QMessageBox::warning(this, tr("Paths"), tr("Please be careful to folder rights by using Lumora folder"));
}

#include "moc_dlgsettingsintegration.cpp"
