#include "settings/pages/dlgsettingsfilelist.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "ui_dlgsettingsfilelist.h"

#include <QHeaderView>

#include <optional>

enum CompanionColumn { MasterColumn, CompanionsColumn };

static QString normalisedExtensions(QString text)
{
    text = text.remove(' ').toLower();
    return text.startsWith('.') ? text.mid(1) : text;
}

// Null unless both cells are filled.
static std::optional<CompanionRule> ruleAt(const QTableWidget *table, int row)
{
    const QTableWidgetItem *master = table->item(row, MasterColumn), *companions = table->item(row, CompanionsColumn);
    if (!master || !companions || master->text().isEmpty() || companions->text().isEmpty())
        return {};
    return CompanionRule(master->text(), companions->text());
}

DlgSettingsFilelist::DlgSettingsFilelist(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsFilelistClass)
{
    ui->setupUi(this);
    ui->twCompanion->verticalHeader()->hide();
    ui->twCompanion->horizontalHeader()->setStretchLastSection(true);
    connect(ui->twCompanion, &QWidget::customContextMenuRequested, this, &DlgSettingsFilelist::onCompanionMenu);
}

DlgSettingsFilelist::~DlgSettingsFilelist() = default;

void DlgSettingsFilelist::bind(FormBinder form)
{
    MyThumbSettings &settings = *MyThumbSettings::instance();
    form.field(ui->cbShowHidden, settings.view.showHiddenFiles);
    form.field(ui->cbOnlyExt, settings.view.recognizeByExt);
    form.field(ui->cbScanHeaders, settings.scanHeaders);
    form.field(ui->cbMix, settings.view.mixFileFolder);
    form.field(ui->cbFolderSort, settings.view.folderAlphabeticalSorting);
    form.field(ui->cbNewFiles, settings.newFilesAtBottom);
    form.field(ui->cbEnterFolder, settings.selectOnEnterFolder);
    form.field(ui->cbUseBytes, settings.view.sizeInBytes);
    form.field(ui->cbShowCompanion, settings.view.showCompanionFiles);
    form.field(ui->cbSelectNew, AppSettings::instance()->selectNewFiles);
    form.field(ui->cbCompanionDelete, CompanionFiles::instance()->useForDelete);
    form.field(ui->cbCompanionOther, CompanionFiles::instance()->useForOther);
}

void DlgSettingsFilelist::load()
{
    bind(FormBinder::Load);
    ui->twFilelist->load(*MyThumbSettings::instance());
    fillCompanionTable();
    connect(ui->twCompanion, &QTableWidget::cellChanged, this, &DlgSettingsFilelist::onCompanionCellChanged);
}

void DlgSettingsFilelist::store()
{
    const QList<CompanionRule> rules = companionRules();
    const bool listsAreStale = rules != CompanionFiles::instance()->rules()
        || ui->cbShowCompanion->isChecked() != MyThumbSettings::instance()->view.showCompanionFiles;
    if (ui->twFilelist->store(*MyThumbSettings::instance()))
        emit thumbnailsMustBeRefreshed(0);
    CompanionFiles::instance()->setRules(rules);
    bind(FormBinder::Store);
    if (listsAreStale)
        emit filesUpdateRequested();
}

void DlgSettingsFilelist::fillCompanionTable()
{
    const QList<CompanionRule> rules = CompanionFiles::instance()->rules();
    ui->twCompanion->setRowCount(rules.size() + 1);
    for (int row = 0; row < rules.size(); ++row) {
        auto master = new QTableWidgetItem(rules[row].first);
        master->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEnabled);
        ui->twCompanion->setItem(row, MasterColumn, master);
        ui->twCompanion->setItem(row, CompanionsColumn, new QTableWidgetItem(rules[row].second));
    }
    ui->twCompanion->resizeColumnToContents(MasterColumn);
}

QList<CompanionRule> DlgSettingsFilelist::companionRules() const
{
    QList<CompanionRule> rules;
    for (int row = 0; row < ui->twCompanion->rowCount(); ++row) {
        if (const auto rule = ruleAt(ui->twCompanion, row))
            rules << *rule;
    }
    return rules;
}

void DlgSettingsFilelist::onCompanionCellChanged(int row)
{
    QTableWidget *table = ui->twCompanion;
    const QSignalBlocker ownEdits(table);
    for (int column : { MasterColumn, CompanionsColumn }) {
        if (QTableWidgetItem *item = table->item(row, column))
            item->setText(normalisedExtensions(item->text()));
    }
    if (row == table->rowCount() - 1 && ruleAt(table, row))
        table->insertRow(row + 1);
}

void DlgSettingsFilelist::onCompanionMenu(const QPoint &point)
{
    QTableWidget *table = ui->twCompanion;
    if (table->selectedItems().isEmpty())
        return;
    auto menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("Delete..."), table, [table] {
        for (int row = table->rowCount() - 1; row >= 0; --row) {
            if (table->selectionModel()->isRowSelected(row))
                table->removeRow(row);
        }
        if (table->rowCount() == 0 || ruleAt(table, table->rowCount() - 1))
            table->insertRow(table->rowCount());
    });
    menu->popup(table->viewport()->mapToGlobal(point));
}

#include "moc_dlgsettingsfilelist.cpp"
