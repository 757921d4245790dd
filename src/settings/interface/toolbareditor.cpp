#include "settings/interface/toolbareditor.h"

#include "core/appsettings.h"
#include "settings/dlgsettingspanel.h"
#include "settings/interface/filequestions.h"
#include "tools/metadata/templates/dlgiptctemplate.h"
#include "ui_toolbareditor.h"
#include "widgets/commands/commandinfo.h"
#include "widgets/commands/customisationfile.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QInputDialog>

ToolBarEditor::ToolBarEditor(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::ToolBarEditor)
{
    ui->setupUi(this);
    connect(ui->list, &CommandListEditor::selectionChanged, this, &ToolBarEditor::onSelectionChanged);
    connect(ui->list, &CommandListEditor::entryAdded, this, &ToolBarEditor::onEntryAdded);
    connect(ui->pbSetCmd, &QPushButton::clicked, this, &ToolBarEditor::onSetCmd);
    connect(ui->pbSetIcon, &QPushButton::clicked, this, &ToolBarEditor::onSetIcon);
    connect(ui->pbSetLabel, &QPushButton::clicked, this, &ToolBarEditor::onSetLabel);
    connect(ui->pbLoadTb, &QPushButton::clicked, this, &ToolBarEditor::onLoadToolBar);
    connect(ui->pbSaveTb, &QPushButton::clicked, this, &ToolBarEditor::onSaveToolBar);
    connect(ui->pbTbDefaults, &QPushButton::clicked, this, &ToolBarEditor::onDefaultToolBar);
}

ToolBarEditor::~ToolBarEditor() = default;

void ToolBarEditor::load(bool viewerFirst)
{
    ui->cbTbChoice->setCurrentIndex(viewerFirst ? Viewer : Browser);
    const ToolBarManager *manager = ToolBarManager::instance();
    draft.browserEntries = manager->browserEntries;
    draft.viewerEntries = manager->viewerEntries;
    draft.fileName = manager->fileName;
    takeFromDraft();
    connect(ui->cbTbChoice, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        keepShownBar();
        showBar();
    });
}

void ToolBarEditor::store()
{
    keepShownBar();
    ToolBarManager *manager = ToolBarManager::instance();
    manager->browserEntries = bars[Browser];
    manager->viewerEntries = bars[Viewer];
    manager->fileName = draft.fileName.isEmpty() ? "default.bar" : draft.fileName;
    if (!ToolBarManager::save(manager->fileName, bars[Browser], bars[Viewer]))
        warnAboutUnsavedFile(this, customisationPath(manager->fileName));
    AppSettings::instance()->settings().setValue("Start/toolbar", manager->fileName);
    emit manager->toolbarChanged();
}

void ToolBarEditor::takeFromDraft()
{
    bars[Browser] = draft.definition(browserCommands.menuName, browserCommands.defaultToolBar);
    bars[Viewer] = draft.definition(viewerCommands.menuName, viewerCommands.defaultToolBar);
    showBar();
}

void ToolBarEditor::showBar()
{
    shown = ui->cbTbChoice->currentIndex();
    QList<QByteArray> extras{ ToolBarEntry::newBarName, ToolBarEntry::programName };
    if (shown == Browser)
        extras = QList<QByteArray>{ ToolBarEntry::xmpName, ToolBarEntry::iptcName } + extras;
    ui->list->edit(shown == Browser ? browserCommands : viewerCommands, extras, bars[shown]);
}

void ToolBarEditor::keepShownBar()
{
    bars[shown] = ui->list->entries();
}

// False for an empty text, and after a message for one that the file could not hold.
bool ToolBarEditor::isStorable(const QString &text)
{
    if (!text.contains(';') && !text.contains('\n'))
        return !text.isEmpty();
    showMessage(this, tr("ToolBar"), tr("The names and paths of a button cannot contain \";\"."));
    return false;
}

void ToolBarEditor::onSelectionChanged()
{
    const ToolBarEntry entry = ui->list->selectedEntry();
    ui->pbSetCmd->setEnabled(entry.name == ToolBarEntry::programName);
    ui->pbSetLabel->setEnabled(entry.isCustom());
    ui->pbSetIcon->setEnabled(
        !entry.name.isEmpty() && entry.name != separatorName && entry.name != ToolBarEntry::newBarName);
}

void ToolBarEditor::onEntryAdded()
{
    ToolBarEntry entry = ui->list->selectedEntry();
    if (entry.name != ToolBarEntry::iptcName && entry.name != ToolBarEntry::xmpName)
        return;
    const auto [name, path] = chooseMetadataTemplate(this, entry.name == ToolBarEntry::xmpName);
    if (!isStorable(path))
        return;
    entry.target = path;
    entry.label = name;
    ui->list->replaceSelectedEntry(entry);
}

void ToolBarEditor::onSetCmd()
{
    ToolBarEntry entry = ui->list->selectedEntry();
    const QString path = chooseOpenFile(
        this, QCoreApplication::translate("Misc", "Choose command"), entry.target, "EXE (*);;LBS script (*.lbs)");
    if (!isStorable(path))
        return;
    entry.target = entry.icon = path;
    entry.label = QFileInfo(path).completeBaseName();
    ui->list->replaceSelectedEntry(entry);
}

void ToolBarEditor::onSetIcon()
{
    ToolBarEntry entry = ui->list->selectedEntry();
    entry.icon = chooseOpenFile(
        this, QCoreApplication::translate("Misc", "Choose icon"), entry.icon, "ICON (*.ico *.icns *.png *.exe *.dll)");
    if (isStorable(entry.icon))
        ui->list->replaceSelectedEntry(entry);
}

void ToolBarEditor::onSetLabel()
{
    ToolBarEntry entry = ui->list->selectedEntry();
    entry.label = QInputDialog::getText(this, tr("Set label"), tr("Label:"), QLineEdit::Normal, entry.label);
    if (isStorable(entry.label))
        ui->list->replaceSelectedEntry(entry);
}

void ToolBarEditor::onLoadToolBar()
{
    const QString path = askFileToLoad(this, tr("Load toolbar"), ".bar");
    if (path.isEmpty())
        return;
    draft.load(path);
    takeFromDraft();
}

void ToolBarEditor::onSaveToolBar()
{
    keepShownBar();
    const QString path = askFileToSave(this, tr("Save toolbar"), ".bar");
    if (!path.isEmpty() && !ToolBarManager::save(path, bars[Browser], bars[Viewer]))
        warnAboutUnsavedFile(this, path);
}

void ToolBarEditor::onDefaultToolBar()
{
    draft.browserEntries.clear();
    draft.viewerEntries.clear();
    draft.fileName.clear();
    takeFromDraft();
}

#include "moc_toolbareditor.cpp"
