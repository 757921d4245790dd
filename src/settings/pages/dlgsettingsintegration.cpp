#include "settings/pages/dlgsettingsintegration.h"

#include "catalog/cdb.h"
#include "catalog/changelocations.h"
#include "core/appsettings.h"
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
    ui->locations->showCurrent(AppSettings::instance()->locations());
    ui->cbBrowseMenu->setChecked(hasBrowseWithVerbs());
    connect(ui->locations, &LocationsWidget::locationChanged, this, &DlgSettingsIntegration::onPathChanged);
}

void DlgSettingsIntegration::store()
{
    if (ui->locations->confirmWritable() && !changeLocations(ui->locations->locations())) {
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
