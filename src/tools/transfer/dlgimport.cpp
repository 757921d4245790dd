#include "tools/transfer/dlgimport.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/settingshelper.h"
#include "core/unsavedwork.h"
#include "metadata/iptc/iptcfields.h"
#include "platform/paths.h"
#include "tools/metadata/iptc/dlgiptc.h"
#include "tools/metadata/templates/dlgiptctemplate.h"
#include "tools/transfer/dlgimportthread2.h"
#include "ui_dlgimport.h"
#include "widgets/diskanswer.h"
#include "widgets/fields/datefields.h"
#include "widgets/formbinder.h"
#include "widgets/notice.h"

#include <QActionGroup>
#include <QMessageBox>
#include <QPointer>
#include <QRegularExpression>

static const char *const folderPresets[] = { "Y", "Y/m", "Y/B", "Y/m/d", "Y/B/d", "Y/m/Y-m-d", "Y/B/Y-B-d", "y/m/m-Y-d",
    "y/B/B-Y-d", "y/m/Y-m-d", "y/B/Y-B-d", "Y/Y-m/Y-m-d", "Y/m_d", "Y/B_d", "Y/m-d", "Y/B-d", "Y/m-d", "Y/Y-m-d",
    "Y_m_d", "Y_B_d", "Y-m-d", "Y-B-d", "Y_m", "Y_B", "Y-m", "Y-B" };

static const QStringList namePresets = { "{Filename}", "{Modified Date [Y]}", "{Modified Date [HMS]}",
    "{Modified Date [HMS]}_{Filename}", "{Modified Date [Ymd_HMS]}", "{Modified Date [YmdHMS]}",
    "{Modified Date [Ymd_HMS]}_{Filename}", "{Modified Date [YmdHMS]}_{Filename}" };

static QString inBrackets(const QString &preset)
{
    return '[' + preset + ']';
}

// At the button, with the current value checked.
static void setupChoice(QToolButton *button, const QList<QPair<QString, int>> &choices, int *value)
{
    QObject::connect(button, &QToolButton::clicked, button, [=] {
        QMenu menu(button);
        auto *group = new QActionGroup(&menu);
        for (const auto &[text, number] : choices) {
            QAction *action = group->addAction(text);
            action->setCheckable(true);
            action->setChecked(number == *value);
            action->setData(number);
        }
        menu.addActions(group->actions());
        if (const QAction *chosen = menu.exec(QCursor::pos()))
            *value = chosen->data().toInt();
    });
}

static void setupPresets(QToolButton *button, QLineEdit *edit)
{
    QObject::connect(button, &QToolButton::clicked, button, [=] {
        QMenu menu(button);
        const QDateTime now = QDateTime::currentDateTime();
        for (const QString preset : folderPresets)
            menu.addAction(preset + '\t' + expandDatePattern(inBrackets(preset), now))->setData(inBrackets(preset));
        if (const QAction *chosen = menu.exec(QCursor::pos()))
            edit->setText(edit->text().section('[', 0, 0) + chosen->data().toString());
    });
}

DlgImport::DlgImport(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgImport>())
{
    ui->setupUi(this);
    ui->wSrcFolder->title = ui->groupBox->title();
    ui->wDstFolder->title = ui->groupBox_6->title();
}

DlgImport::~DlgImport() = default;

void DlgImport::execImport()
{
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgImport::onApply);
    connect(ui->pbIPTCEdit, &QToolButton::clicked, this, &DlgImport::onEditIPTC);
    enableWith(ui->cbUseFilename, { ui->cbFilename });
    enableWith(ui->cbUseFolder, { ui->teSubFolder, ui->tbSubFolder });
    enableWith(ui->cbUseDate, { ui->deFrom, ui->deTo });
    readWholeDates(this);
    options = MyThumbSettings::instance()->metadataOptions;
    options.updateSidecar = false;
    restoreSettings();
    setupMenus();
    const QPointer<DlgImport> alive = this;
    exec();
    if (alive)
        saveSettings();
}

void DlgImport::setupMenus()
{
    const auto infoText = [](const char *text) { return QCoreApplication::translate("Info", text); };
    setupChoice(ui->tbSort,
        { { infoText("None"), ImportRules::Unsorted }, { infoText("Filename"), ImportRules::ByName },
            { infoText("Modified date"), ImportRules::ByDate } },
        &sort);
    setupChoice(ui->tbOption,
        { { tr("No action"), -1 }, { tr("Write to embedded metadata (JPEG/TIFF/PNG)"), 0 },
            { tr("Write to embedded metadata (JPEG/TIFF/PNG) and create XMP sidecar (others)"), 1 },
            { tr("Create XMP sidecar for all files"), 2 } },
        &options.updateFlags);
    setupPresets(ui->tbSubFolder, ui->teSubFolder);
    setupPresets(ui->tbSubFolder_2, ui->leVideoSubfolder);
}

void DlgImport::addPairs(SettingsHelper &helper)
{
    helper.addPair({ ui->wSrcFolder, "srcFolder" });
    helper.addPair({ ui->cbUseSubFolder, "recursive", false });
    helper.addPair({ ui->wDstFolder, "dstFolder" });
    helper.addPair({ ui->cbUseFilename, "useFilename", false });
    helper.addPair({ ui->cbUseFolder, "useFolder", false });
    helper.addPair({ ui->gbVideo, "useFolderV", false });
    helper.addPair({ ui->leVideoSubfolder, "subFolderPrefixV" });
    helper.addPair({ ui->cbRenVideo, "renameVideo", false });
    helper.addPair({ ui->rbCounterInputFolder, ui->rbCounterOutputFolder, "counterFolder", false });
    helper.addPair({ ui->cbUseDate, "useDate", false });
    helper.addPair({ ui->deFrom, "dateFrom", ui->deFrom->date() });
    helper.addPair({ ui->deTo, "dateTo", ui->deTo->date() });
    helper.addPair({ ui->cbCopyOther, "copyOther", false });
    helper.addPair({ ui->leKeywords, "keywords" });
    helper.addPair({ ui->cbUseIPTC, "useIPTC", false });
    helper.addPair({ ui->cbMove, "move", false });
    helper.addPair({ ui->teSubFolder, "subFolderValue" });
}

void DlgImport::restoreSettings()
{
    SettingsHelper helper("ImportSort");
    addPairs(helper);
    restoreDialogState(helper, this);
    const QSettings &settings = helper.settings();
    options.updateFlags = settings.value("updateFlags", -1).toInt();
    const int preset = settings.value("subFolderIdx", 0).toInt();
    if (preset >= 0 && preset < int(std::size(folderPresets)))
        ui->teSubFolder->setText(inBrackets(folderPresets[preset]));
    helper.restoreComboItems(ui->cbFilename, "filename2", namePresets);
    sort = settings.value("sort", ImportRules::Unsorted).toInt();

    connect(ui->teSubFolder, &QLineEdit::textChanged, this, &DlgImport::onSubfolderChanged);
    connect(ui->leVideoSubfolder, &QLineEdit::textChanged, this, &DlgImport::onSubfolderChanged2);
    onSubfolderChanged();
    onSubfolderChanged2();
    fillTemplateCombo(settings.value("iptcTemplate").toString());
}

void DlgImport::saveSettings()
{
    SettingsHelper helper("ImportSort");
    addPairs(helper);
    helper.window = this;
    saveDialogState(helper);
    QSettings &settings = helper.settings();
    settings.setValue("updateFlags", options.updateFlags);
    settings.setValue("iptcTemplate", ui->cbIPTC->currentText());
    settings.setValue("subFolderIdx", -1);
    settings.setValue("filename2", ui->cbFilename->history());
    settings.setValue("sort", sort);
}

void DlgImport::fillTemplateCombo(const QString &name)
{
    ui->cbIPTC->clear();
    for (const QString &file : listTemplateFiles(AppSettings::instance()->userDataFolder(), false))
        ui->cbIPTC->addItem(file.left(file.lastIndexOf('.')));
    if (ui->cbIPTC->count())
        ui->cbIPTC->setCurrentIndex(qMax(0, ui->cbIPTC->findText(name)));
}

void DlgImport::onSubfolderChanged()
{
    ui->lFolder->setText(expandDatePattern(
        ui->cbUseFolder->isChecked() ? ui->teSubFolder->text() : QString(), QDateTime::currentDateTime()));
}

void DlgImport::onSubfolderChanged2()
{
    ui->lFolder_2->setText(expandDatePattern(
        ui->gbVideo->isChecked() ? ui->leVideoSubfolder->text() : QString(), QDateTime::currentDateTime()));
}

void DlgImport::onEditIPTC()
{
    const QPointer<DlgImport> alive = this;
    const QPointer<DlgIptc> editor = new DlgIptc(this);
    editor->execForTemplate(ui->cbIPTC->currentText());
    delete editor;
    if (alive)
        fillTemplateCombo(ui->cbIPTC->currentText());
}

QString DlgImport::templatePath() const
{
    return ui->cbUseIPTC->isChecked() ? AppSettings::instance()->userDataFolder() + ui->cbIPTC->currentText() + ".iptc"
                                      : QString();
}

ImportRules DlgImport::rules() const
{
    ImportRules rules;
    rules.sourceFolder = ui->wSrcFolder->folder();
    rules.destinationFolder = ui->wDstFolder->folder();
    rules.sort = sort;
    rules.recursive = ui->cbUseSubFolder->isChecked();
    rules.copyOther = ui->cbCopyOther->isChecked();
    if (ui->cbUseFolder->isChecked())
        rules.photoFolder = ui->teSubFolder->text();
    if (ui->gbVideo->isChecked())
        rules.videoFolder = ui->leVideoSubfolder->text();
    if (ui->cbUseFilename->isChecked())
        rules.nameTemplate = ui->cbFilename->templateText();
    rules.renameMedia = ui->cbRenVideo->isChecked();
    rules.counter = ui->rbCounterOutputFolder->isChecked() ? ImportRules::PerOutputFolder : ImportRules::PerInputFolder;
    if (ui->cbUseDate->isChecked()) {
        rules.from = ui->deFrom->date();
        rules.to = ui->deTo->date();
    }
    rules.extensions = ui->leExt->text();
    return rules;
}

bool DlgImport::checkFolders()
{
    const QString source = ui->wSrcFolder->folder(), destination = ui->wDstFolder->folder();
    const auto isSame = askDisk([=] { return platform::samePath(source, destination); });
    if (!isSame)
        return false;
    QString problem;
    if (*isSame)
        problem = tr("Import can't be done, source and destination folder is the same!");
    else if (!QDir::isAbsolutePath(source))
        problem = tr("Please choose the source folder.");
    else if (!QDir::isAbsolutePath(destination))
        problem = tr("Please choose the destination folder.");
    if (problem.isEmpty())
        return true;
    const QPointer<DlgImport> alive = this;
    const bool isOfSource = !QDir::isAbsolutePath(source);
    showMessage(this, isOfSource ? tr("Source") : tr("Output folder"), problem, QMessageBox::Critical);
    if (alive)
        (isOfSource ? ui->wSrcFolder : ui->wDstFolder)->setFocus();
    return false;
}

// In the folders' fields "[Y-m]" is a date, but in a name only within a placeholder. Photos that were moved would have
// lost their old names for that.
bool DlgImport::checkName()
{
    const QString name = rules().nameTemplate;
    // The letter of the weekday stands alone, not as in "Baby" or "May".
    static const QString letters = R"((?![^\]]*([A-Za-z][Aa]|[Aa][A-Za-z]))[YymdHMSBbAa][YymdHMSBbAa _.,-]*)";
    static const QRegularExpression placeholder(R"(\{[^}]*\})"), onlyLetters('^' + letters + '$'),
        inBrackets("\\[" + letters + "\\]");
    if (!name.contains(onlyLetters) && !QString(name).remove(placeholder).contains(inBrackets))
        return true;
    const QPointer<DlgImport> alive = this;
    const QString text = tr("The photos would be called \"%1\", without a date. In names, a date is written like this: "
                            "{Modified Date [Y-m-d]}\n\nDo you want to import them all the same?");
    const bool agreed = askUser(this, tr("Import"), text.arg(name), QMessageBox::Yes | QMessageBox::No, QMessageBox::No)
        == QMessageBox::Yes;
    if (alive && !agreed)
        ui->cbFilename->setFocus();
    return alive && agreed;
}

void DlgImport::onApply()
{
    if (!datesAreReadable(this) || !checkFolders() || !checkName())
        return;
    const QString iptc = templatePath();
    if (!iptc.isEmpty() && !IptcFields().loadTemplate(iptc)) {
        showMessage(this, tr("Import"), tr("The template \"%1\" cannot be read.").arg(iptc), QMessageBox::Critical);
        return;
    }
    const QPointer<DlgImport> alive = this;
    const std::unique_ptr<DlgImportThread, LeaveBehind> planning(new DlgImportThread(rules()));
    const UnsavedWork reading([&planning] { return planning->isRunning(); }, UnsavedWork::Runs);
    planning->startJob(this);
    if (!alive || planning->wasStopped())
        return;
    if (planning->transferList.isEmpty()) {
        const bool mayLieBelow = !ui->cbUseSubFolder->isChecked() && planning->hasSubfolders;
        showMessage(this, tr("Import"),
            tr("No files to import!") + (mayLieBelow ? "\n\n" + tr("\"Include subfolders\" is off.") : QString()));
        return;
    }
    DlgImportThread2 transfer(options, ui->cbMove->isChecked(), iptc, this);
    transfer.undated = planning->undated;
    connect(&transfer, &DlgImportThread2::finished, this, &DlgImport::onFinished);
    transfer.start(planning->transferList, ui->leKeywords->text());
}

void DlgImport::onFinished()
{
    showMessage(this, tr("Import"), tr("Files import finished!"), QMessageBox::Information);
}

#include "moc_dlgimport.cpp"
