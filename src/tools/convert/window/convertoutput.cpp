#include "tools/convert/window/convertoutput.h"
#include "ui_convertoutput.h"

#include "core/appsettings.h"
#include "core/formatlists.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "image/loadoptions.h"
#include "items/templates/templatemenu.h"
#include "platform/lastslash.h"
#include "tools/convert/scripts/outputparams.h"
#include "tools/share/dlgftp.h"
#include "widgets/dlgmessage.h"
#include "widgets/filedialogs.h"
#include "widgets/formbinder.h"
#include "widgets/notice.h"

#include <QMessageBox>
#include <QThreadPool>

static const int historyLength = 10;

// The names by which scripts know the pages of the output, in their order.
static const char *const destinations[] = { "folder", "email", "archive", "ftp" };

// A check box, its key in the settings and its name in scripts; some are no matter of scripts.
struct ConvertOutput::Option {
    QCheckBox *box;
    const char *key;
    bool defaultValue;
    const char *scriptName;
};

QVector<ConvertOutput::Option> ConvertOutput::options() const
{
    return {
        { ui->cbOrgDate, "OrgDate", false, "orgDate" },
        { ui->cbKeepMeta, "KeepMeta", true, "keepMeta" },
        { ui->cbKeepIcc, "KeepIcc", false, "keepICC" },
        { ui->cbKeepFolder, "KeepFolder", false, "keepFolder" },
        { ui->cbCheckSize, "CheckFilesize", false, "checkFilesize" },
        { ui->cbKeepParent, "KeepParentFolder", false, "keepParentFolder" },
        { ui->cbKeepExtension, "KeepExtension", false, "keepExtension" },
        { ui->cbDelOrg, "DelOrg", false, "delOrg" },
        { ui->cbMultipage, "Multipage", false, "multipage" },
        { ui->cbAllPages, "AllPages", false, "allPages" },
        { ui->cbOpenExplorer, "OpenExplorer", false, "openExplorer" },
        { ui->cbBeep, "Beep", true, "beep" },
        { ui->cbOpenBrowser, "OpenBrowser", false, "openBrowser" },
        { ui->cbClear, "ClearItems", false, "clearItems" },
        { ui->cbClose, "CloseApp", false, nullptr },
        { ui->cbCore, "useCore", true, nullptr },
    };
}

ConvertOutput::ConvertOutput(QWidget *parent)
    : QWidget(parent)
    , ui(std::make_unique<Ui::ConvertOutput>())
    , outputSaveSettings(LoadOptions::instance()->saveSettings)
{
    ui->setupUi(this);
    // That is for edited photos. Scripts that say nothing about it mean the quality itself.
    outputSaveSettings.useOriginalJPEGQuality = false;
    fillFtpProfiles();
    connect(ui->tbFtpSettings, &QToolButton::clicked, this, [this] {
        if (DlgFtp::execSettings(this))
            fillFtpProfiles();
    });
    ui->cbFilename->menuFlags = TemplateMenuNoFileIndex | TemplateMenuNoZoom | TemplateMenuSavedImage | TemplateMenuXmp;
    fillSaveFormatCombo(ui->cbFormat);
    ui->cbFormat->insertItem(0, tr("Same as original"), -1);
    ui->cbFormat->setCurrentIndex(0);
    ui->tbFormatSettings->setSaveSettings(&outputSaveSettings);
    ui->tbFormatSettings->setFormatIndex(-1);
    // The page has one switch for all metadata. Who unticks one kind there must not find it in the results.
    connect(ui->tbFormatSettings, &QToolButton::pressed, this, [this, &save = outputSaveSettings] {
        save.keepEXIF = save.keepIPTC = save.keepXMP = ui->cbKeepMeta->isChecked();
    });
    connect(ui->tbFormatSettings, &QToolButton::clicked, this, [this, &save = outputSaveSettings] {
        ui->cbKeepMeta->setChecked(save.keepEXIF && save.keepIPTC && save.keepXMP);
    });
    ui->hsCore->setMaximum(QThreadPool::globalInstance()->maxThreadCount());

    // Beside their originals the results are in their folders anyway.
    const auto updateFolderOptions = [this] {
        const bool besideOriginals
            = ui->cbOutput->currentIndex() == ConvertDelivery::Folder && !ui->rbDstFolder->isChecked();
        ui->cbKeepFolder->setEnabled(!besideOriginals);
        ui->cbKeepParent->setEnabled(!besideOriginals && ui->cbKeepFolder->isChecked());
    };
    connect(ui->cbOutput, qOverload<int>(&QComboBox::currentIndexChanged), this, updateFolderOptions);
    connect(ui->rbDstFolder, &QRadioButton::toggled, this, updateFolderOptions);
    connect(ui->cbKeepFolder, &QCheckBox::toggled, this, updateFolderOptions);
    updateFolderOptions();
    connect(ui->tbZIPFile, &QToolButton::clicked, this, &ConvertOutput::onZIPFile);
}

ConvertOutput::~ConvertOutput() = default;

void ConvertOutput::addPairs(SettingsHelper &helper) const
{
    helper.addPair({ ui->rbSrcFolder, ui->rbDstFolder, "UseFolder", false });
    helper.addPair({ ui->cbCase, "Case", 0 });
    helper.addPair({ ui->sbStartIndex, "StartIndex", 1 });
    helper.addPair({ ui->cbOverwrite, "Overwrite", ConvertSettings::Ask });
    for (const Option &option : options())
        helper.addPair({ option.box, option.key, option.defaultValue });
    helper.addPair({ ui->cbOutput, "OutputIdx", 0 });
    helper.addPair({ ui->leZIPFile, "ZipFile", QString() });
}

void ConvertOutput::fillFtpProfiles()
{
    QStringList names;
    const int standard = ftpProfileNames(names);
    ui->cbFtp->clear();
    ui->cbFtp->addItems(names);
    ui->cbFtp->setCurrentIndex(standard);
}

void ConvertOutput::restoreSettings(SettingsHelper &helper)
{
    addPairs(helper);
    const QSettings &settings = helper.settings();
    ui->wDstFolder->addHistory(settings.value("History").toStringList());
    helper.restoreComboItems(ui->cbFilename, "Filename",
        { "{Filename}" + tr("_result"), "{Filename}_{DstWidth}_{DstHeight}", "{Filename}_{Current Date [m_d_Y]}",
            "{Filename}_{Current Date [d_m_Y]}", "Image##" });
    selectFormatByName(ui->cbFormat, settings.value("Format").toString());
    ui->cbRecipient->addItems(settings.value("Recipient").toStringList());
    ui->hsCore->setValue(settings.value("coreCount", ui->hsCore->maximum()).toInt());
}

void ConvertOutput::saveSettings(SettingsHelper &helper) const
{
    addPairs(helper);
    QSettings &settings = helper.settings();
    settings.setValue("History", ui->wDstFolder->history(historyLength));
    settings.setValue("Filename", ui->cbFilename->history());
    settings.setValue("Format", QString::fromLatin1(zovGetFormatName(currentFormatIndex(ui->cbFormat))));
    helper.setComboHistory(ui->cbRecipient, "Recipient");
    settings.setValue("coreCount", ui->hsCore->value());
}

void ConvertOutput::clearFilename()
{
    ui->cbFilename->setTemplate(QString());
}

ScriptOutput ConvertOutput::scriptOutput() const
{
    const int page = ui->cbOutput->currentIndex(), format = currentFormatIndex(ui->cbFormat);
    const QString targets[] = { ui->rbDstFolder->isChecked() ? ui->wDstFolder->folder() : QString(),
        ui->cbRecipient->currentText(), ui->leZIPFile->text(), ui->cbFtp->currentText() };

    ScriptOutput script;
    script.formats
        = format < 0 ? outputSaveSettings.toParams() : QList<ScriptEntry>{ outputSaveSettings.formatOptions(format) };
    script.output.add(destinations[page], targets[page]);
    script.output.add("filename", ui->cbFilename->templateText());
    script.output.add("case", ui->cbCase->currentIndex());
    script.output.add("startIndex", ui->sbStartIndex->value());
    script.output.add("format", QString::fromLatin1(zovGetFormatName(format)).toUpper());
    script.options.add("overwrite", ui->cbOverwrite->currentIndex());
    for (const Option &option : options()) {
        if (option.scriptName)
            script.options.add(option.scriptName, option.box->isChecked());
    }
    return script;
}

void ConvertOutput::setDestination(const ProcessParam &param)
{
    const auto place = std::find(std::begin(destinations), std::end(destinations), param.name);
    const int page = int(place - std::begin(destinations));
    if (place == std::end(destinations) || page >= ui->cbOutput->count())
        return;
    const QString target = param.value.toString();
    ui->cbOutput->setCurrentIndex(page);
    if (page == ConvertDelivery::Folder) {
        (target.isEmpty() ? ui->rbSrcFolder : ui->rbDstFolder)->setChecked(true);
        ui->wDstFolder->setFolder(target);
    } else if (page == ConvertDelivery::Email && !target.isEmpty()) {
        if (ui->cbRecipient->findText(target, Qt::MatchFixedString | Qt::MatchCaseSensitive) < 0)
            ui->cbRecipient->addItem(target);
        ui->cbRecipient->setCurrentText(target);
    } else if (page == ConvertDelivery::Zip) {
        ui->leZIPFile->setText(target);
    } else if (page == ConvertDelivery::Ftp) {
        ui->cbFtp->setCurrentText(target);
    }
}

QString ConvertOutput::setOutputParams(const ScriptOutput &script)
{
    QString unknownFormat;
    for (const ScriptEntry &entry : script.formats)
        outputSaveSettings.fromParams(entry.name.toLower(), entry.params);

    if (!script.output.params.isEmpty())
        ui->cbOutput->setCurrentIndex(ConvertDelivery::Folder);
    for (const ProcessParam &param : script.output.params) {
        setDestination(param);
        if (param.name == "filename")
            ui->cbFilename->setTemplate(portableNameTemplate(param.value.toString()));
        else if (param.name == "case")
            ui->cbCase->setCurrentIndex(param.value.toInt());
        else if (param.name == "startIndex")
            ui->sbStartIndex->setValue(param.value.toInt());
        else if (param.name == "format" && param.value.toString().isEmpty())
            ui->cbFormat->setCurrentIndex(0);
        else if (param.name == "format" && !selectFormatByName(ui->cbFormat, param.value.toString().toLower()))
            unknownFormat = param.value.toString();
    }
    for (const ProcessParam &param : script.options.params) {
        if (param.name == "overwrite")
            ui->cbOverwrite->setCurrentIndex(param.value.toInt());
        for (const Option &option : options()) {
            if (option.scriptName && param.name == option.scriptName)
                option.box->setChecked(param.value.toBool());
        }
    }
    return unknownFormat;
}

ConvertSettings ConvertOutput::settings() const
{
    ConvertSettings settings;
    ScriptOutput script = scriptOutput();
    script.formats.clear();
    settings.loadOptions = *LoadOptions::instance();
    settings.loadOptions.saveSettings = outputSaveSettings;
    settings.useRecycleBin = AppSettings::instance()->useRecycleBin;
    applyScriptOutput(script, &settings);
    settings.keepParentFolder = settings.keepParentFolder && settings.keepFolder;
    return settings;
}

ConvertRunOptions ConvertOutput::runOptions() const
{
    ConvertRunOptions run;
    run.cores = ui->cbCore->isChecked() ? ui->hsCore->value() : 1;
    run.output = ConvertDelivery::Kind(ui->cbOutput->currentIndex());
    if (run.output == ConvertDelivery::Email)
        run.target = ui->cbRecipient->currentText();
    else if (run.output == ConvertDelivery::Zip)
        run.target = ui->leZIPFile->text();
    else if (run.output == ConvertDelivery::Ftp)
        run.target = ui->cbFtp->currentText();
    run.openExplorer = ui->cbOpenExplorer->isChecked();
    run.openBrowser = ui->cbOpenBrowser->isChecked();
    run.beep = ui->cbBeep->isChecked();
    return run;
}

bool ConvertOutput::clearsInput() const
{
    return ui->cbClear->isChecked();
}

bool ConvertOutput::closesWindow() const
{
    return ui->cbClose->isChecked();
}

// Beside the originals, a result of another name or kind replaces none of them.
static bool replacesOriginals(const ConvertSettings &settings)
{
    const auto isReplaced = [&](const QString &path) {
        const QString folder = folderOfPath(path), target = platform::withLastSlash(settings.folder);
        return (settings.folder.isEmpty() || folder == target || (settings.keepFolder && folder.startsWith(target)))
            && (settings.format < 0 || hasExtensionOf(path, settings.format));
    };
    return settings.overwrite == ConvertSettings::Replace
        && (settings.filename.isEmpty() || !settings.filename.compare("{Filename}", Qt::CaseInsensitive))
        && std::any_of(settings.inputs.begin(), settings.inputs.end(), isReplaced);
}

// "Don't ask again" holds as long as the same is done to them.
bool ConvertOutput::askAboutOriginals(const ConvertSettings &settings)
{
    QStringList lines(settings.delOrg ? tr("The 'Delete original' option is enabled. Only the results stay.")
                                      : tr("The results replace their originals."));
    if (const QString changes = ConvertLog::changesText(settings); !changes.isEmpty())
        lines.append(changes);
    const QString text = lines.join("\n\n"), question = text + "\n\n" + tr("Do you want to continue?");
    // Another size or quality is another change.
    QStringList changes(text);
    const auto addValues = [&](const ProcessParams &values) {
        for (const ProcessParam &value : values.params)
            changes.append(value.name + '=' + value.value.toString());
    };
    for (const ProcessEntry &step : settings.actions)
        addValues(step.params);
    for (const ScriptEntry &format : scriptOutput().formats)
        addValues(format.params);
    const char key[] = "AgreedChanges";
    const SettingsHelper helper("Convert");
    if (helper.settings().value(key).toStringList() != changes)
        AppSettings::instance()->showAgain &= ~uint(DlgMessage::BatchDeletesOriginals);
    if (DlgMessage::confirm(this, QString(), question, DlgMessage::BatchDeletesOriginals) != QMessageBox::Ok)
        return false;
    helper.settings().setValue(key, changes);
    return true;
}

bool ConvertOutput::askBeforeRun(const ConvertSettings &settings)
{
    const ConvertRunOptions run = runOptions();
    if (run.target.isEmpty() && (run.output == ConvertDelivery::Zip || run.output == ConvertDelivery::Ftp)) {
        showMessage(this, tr("Batch convert"),
            run.output == ConvertDelivery::Zip ? tr("Please choose a name for the ZIP file first.")
                                               : tr("Please choose an FTP server first."));
        return false;
    }
    const bool replaces = run.output == ConvertDelivery::Folder && replacesOriginals(settings);
    if ((settings.delOrg || replaces) && !askAboutOriginals(settings))
        return false;
    if (settings.delOrg) {
        const QString name = ui->cbFilename->templateText();
        if (!name.isEmpty() && !name.contains('#') && !name.contains('{')
            && askUser(this, tr("Output filename"),
                   tr("Output filename will be the same for all converted files. \n\nDo you want to continue?"),
                   QMessageBox::Yes | QMessageBox::Cancel, QMessageBox::NoButton, QMessageBox::Warning)
                != QMessageBox::Yes)
            return false;
    }
    return !settings.checkFilesize || settings.actions.isEmpty()
        || DlgMessage::confirm(this, QString(),
               tr("You have the option 'keep original file if result is larger' and some actions. \n\nDo you want to "
                  "continue?"),
               DlgMessage::BatchKeepsOriginal)
        == QMessageBox::Ok;
}

void ConvertOutput::onZIPFile()
{
    const SettingsHelper helper("Convert");
    const QString path
        = chooseSaveFile(this, tr("Choose ZIP filename"), helper.settings().value("zipPath").toString(), "zip");
    if (path.isEmpty())
        return;
    ui->leZIPFile->setText(path);
    helper.settings().setValue("zipPath", folderOfPath(path));
}

#include "moc_convertoutput.cpp"
