// The presets below the pages: scripts that are read into the window and written from it, and the command
// file for another program.
#include "tools/convert/window/dlgconvert.h"
#include "ui_dlgconvert.h"

#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "platform/wholefile.h"
#include "tools/convert/window/convertexport.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QMessageBox>

void DlgConvert::connectScripts()
{
    connect(ui->tbScriptLoad, &QToolButton::clicked, this, &DlgConvert::onLoadScript);
    connect(ui->tbScriptSave, &QToolButton::clicked, this, &DlgConvert::onSaveScript);
    connect(ui->tbScriptDel, &QToolButton::clicked, this, &DlgConvert::onRemoveScript);
    connect(ui->cbScript, qOverload<int>(&QComboBox::activated), this, &DlgConvert::onScriptChanged);
    connect(ui->tbExport, &QPushButton::clicked, this, &DlgConvert::onExport);
}

// Stored as name, path, name, path ...
void DlgConvert::restoreScripts(const SettingsHelper &helper)
{
    const QSettings &settings = helper.settings();
    scriptFolder = settings.value("Path").toString();
    const QStringList stored = settings.value("script").toStringList();
    QList<QPair<QString, QString>> scripts;
    for (int i = 0; i + 1 < stored.size(); i += 2)
        scripts.append({ stored[i], stored[i + 1] });
    if (settings.value("sortScript").toBool())
        std::stable_sort(scripts.begin(), scripts.end(),
            [](const auto &a, const auto &b) { return a.first.compare(b.first, Qt::CaseInsensitive) < 0; });

    const QSignalBlocker blocker(ui->cbScript);
    for (const auto &[name, path] : qAsConst(scripts)) {
        if (QFile::exists(path))
            ui->cbScript->addItem(fileNameOfPath(path), path);
    }
    ui->cbScript->setCurrentIndex(-1);
}

QStringList DlgConvert::scriptList() const
{
    QStringList scripts;
    for (int i = 0; i < ui->cbScript->count(); ++i)
        scripts << ui->cbScript->itemText(i) << ui->cbScript->itemData(i).toString();
    return scripts;
}

bool DlgConvert::loadScriptFile(const QString &path)
{
    Script script;
    if (!loadScript(path, *processList, &script)) {
        showMessage(this, tr("Load script"), tr("This is no batch script, or it can't be read:\n%1").arg(path));
        return false;
    }
    scriptFolder = folderOfPath(path);
    ui->apActionList->setActions(script.actions);
    const QString unknownFormat = ui->tab_3->setOutputParams(script.output);
    putScriptFirst(path);
    QStringList notes;
    if (!script.unknownSteps.isEmpty())
        notes << tr("These steps are unknown here and were left out:") + '\n' + script.unknownSteps.join('\n');
    if (!unknownFormat.isEmpty())
        notes << tr("The format \"%1\" is unknown here. Please choose one.").arg(unknownFormat);
    if (!notes.isEmpty())
        showMessage(this, tr("Load script"), notes.join("\n\n"));
    return true;
}

void DlgConvert::putScriptFirst(const QString &path)
{
    const QSignalBlocker blocker(ui->cbScript);
    ui->cbScript->removeItem(ui->cbScript->findData(path));
    ui->cbScript->insertItem(0, fileNameOfPath(path), path);
    ui->cbScript->setCurrentIndex(0);
    ui->tbScriptDel->setEnabled(true);
}

// The script whose steps are shown stands first. It stays the choice when the new one can't be read.
void DlgConvert::onScriptChanged(int index)
{
    const QString path = ui->cbScript->itemData(index).toString();
    {
        const QSignalBlocker blocker(ui->cbScript);
        ui->cbScript->setCurrentIndex(ui->tbScriptDel->isEnabled() ? 0 : -1);
    }
    loadScriptFile(path);
}

void DlgConvert::onLoadScript()
{
    const QString path = chooseOpenFile(this, tr("Load script"), scriptFolder, "*.lbs");
    if (!path.isEmpty())
        loadScriptFile(path);
}

void DlgConvert::onSaveScript()
{
    const QString path = chooseSaveFile(this, tr("Save script"), scriptFolder + ui->cbScript->currentText(), "lbs");
    if (path.isEmpty())
        return;
    platform::WholeFile file(path, platform::WriteAs::thisFile(path));
    const bool written
        = writeScript(&file, PathParts(path).baseName, ui->apActionList->scriptEntries(), ui->tab_3->scriptOutput());
    if (!written || !file.commit()) {
        showMessage(this, tr("Save script"), tr("The file could not be written:") + '\n' + path);
        return;
    }
    scriptFolder = folderOfPath(path);
    putScriptFirst(path);
}

// The file stays on the disk.
void DlgConvert::onRemoveScript()
{
    const int index = ui->cbScript->currentIndex();
    ui->cbScript->setCurrentIndex(-1);
    ui->cbScript->removeItem(index);
    ui->tbScriptDel->setEnabled(false);
}

void DlgConvert::onExport()
{
    const QString path = chooseSaveFile(this, tr("Export script"), scriptFolder, "bat");
    if (path.isEmpty())
        return;
    const bool withFiles = askUser(this, "Morphlet",
                               tr("The script runs where the command-line converter Morphlet is installed.\n\n"
                                  "Would you like to export filenames, too?"))
        == QMessageBox::Yes;
    QStringList leftOut;
    const QString command = commandForMorphlet(ui->apActionList->entries(), ui->tab_3->scriptOutput(),
        withFiles ? ui->wFilelist->fileNames() : QStringList(), &leftOut);
    if (!platform::writeWholeFile(path, platform::WriteAs::thisFile(path), command.toUtf8()))
        showMessage(this, tr("Export script"), tr("The file could not be written:") + '\n' + path);
    else if (!leftOut.isEmpty())
        showMessage(this, tr("Export script"),
            tr("These names can't stand in a command file and were left out:") + '\n' + leftOut.join('\n'));
}
