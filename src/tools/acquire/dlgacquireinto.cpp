#include "tools/acquire/dlgacquireinto.h"
#include "ui_dlgacquireinto.h"

#include "core/filenames.h"
#include "core/formatlists.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "items/operations/exporttarget.h"
#include "items/templates/templateengine.h"
#include "platform/lastslash.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QFileDialog>
#include <QPointer>
#include <QStandardPaths>

static const int historyLength = 10;

DlgAcquireInto::DlgAcquireInto(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgAcquireInto>())
{
    ui->setupUi(this);
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("&Scan"));
    fillSaveFormatCombo(ui->cbFormat);
    ui->tbFormat->setSaveSettings(&LoadOptions::instance()->copySettings);
    connect(ui->cbFormat, &MyFormatComboBox::formatChanged, ui->tbFormat, &MyFormatSettingsButton::setFormatIndex);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgAcquireInto::onScan);
}

DlgAcquireInto::~DlgAcquireInto() = default;

int DlgAcquireInto::exec()
{
    const QVector<platform::ScannerInfo> scanners = ScanPanel::findScanners(parentWidget());
    if (scanners.isEmpty())
        return Rejected;
    SettingsHelper helper("ScanInto");
    helper.addPair({ ui->wFolder, "folder", QStandardPaths::writableLocation(QStandardPaths::PicturesLocation) });
    helper.addPair({ ui->sbNumber, "number", 1 });
    helper.addPair({ ui->cbAsk, "ask", true });
    restoreDialogState(helper, this);
    ui->wName->addHistory(helper.settings().value("name", QStringList("Scan-###")).toStringList());
    selectFormatByName(ui->cbFormat, helper.settings().value("format", "png").toString());
    ui->tbFormat->setFormatIndex(currentFormatIndex(ui->cbFormat));

    const QPointer<DlgAcquireInto> alive = this;
    ui->wScanner->setScanners(scanners);
    const int result = alive ? QDialog::exec() : int(Rejected);
    if (!alive)
        return result;
    saveDialogState(helper);
    helper.settings().setValue("name", ui->wName->history(historyLength));
    helper.settings().setValue("format", QString::fromLatin1(zovGetFormatName(currentFormatIndex(ui->cbFormat))));
    return result;
}

void DlgAcquireInto::onScan()
{
    if (!askForFacts(ui->wFolder->folder()).value_or(platform::FileFacts()).isDir)
        showMessage(this, windowTitle(), tr("Choose a folder for the scanned pages."));
    else
        ui->wScanner->scan([this](const Bitmap &page) { savePage(page); });
}

static QString numberedName(const QString &text, int number)
{
    QString name;
    TemplateData data;
    data.counter = number;
    data.flags |= TemplateData::ForFileName;
    expandTemplate(name, text, QString(), QString(), data);
    return name.replace('/', '-');
}

QString DlgAcquireInto::pathOf(int number, const QString &folder) const
{
    // A "#" may also be an ordinary character.
    QString text = ui->wName->templateText();
    if (numberedName(text, 1) == numberedName(text, 2))
        text += "-###";
    return platform::withLastSlash(folder) + numberedName(text, number) + '.'
        + QString::fromLatin1(zovGetFormatDefaultExtension(currentFormatIndex(ui->cbFormat)));
}

// The path for that number, if it is free or the user gives the file up; else that of the next free number. Nothing
// when the dialog has gone meanwhile.
std::optional<ExportTarget> DlgAcquireInto::targetFor(const QString &folder, int *number)
{
    const QPointer<DlgAcquireInto> alive = this;
    const auto names = askDisk([folder] { return Spellings(folder); });
    if (!names || !alive)
        return {};
    const auto taken = [&] { return names->find(fileNameOfPath(pathOf(*number, folder))); };
    const auto look = [](const QString &path) { return askDisk([path] { return ExportTarget({}, path); }); };
    if (const QString name = taken(); !name.isEmpty() && ui->cbAsk->isChecked()) {
        const auto target = look(platform::withLastSlash(folder) + name);
        if (!target || !alive)
            return {};
        ZOV_SAVE_PARAMS params;
        LoadOptions::instance()->copySettings.toZovSaveOptionsEx(&params, currentFormatIndex(ui->cbFormat), -1, 0);
        const QPointer<QMessageBox> question = newMessageBox(
            this, windowTitle(), target->question(target->losses(nullptr, params)), QMessageBox::Question);
        const QAbstractButton *replace = question->addButton(tr("&Replace it"), QMessageBox::DestructiveRole);
        question->setDefaultButton(question->addButton(tr("&Take the next free number"), QMessageBox::RejectRole));
        question->exec();
        if (!question)
            return {};
        const bool replaces = question->clickedButton() == replace;
        delete question;
        if (replaces)
            return target;
    }
    while (!taken().isEmpty())
        ++*number;
    return look(pathOf(*number, folder));
}

void DlgAcquireInto::savePage(const Bitmap &page)
{
    const QPointer<DlgAcquireInto> alive = this;
    const int format = currentFormatIndex(ui->cbFormat);
    for (QString folder = ui->wFolder->folder(); !folder.isEmpty();) {
        int number = ui->sbNumber->value();
        const auto target = targetFor(folder, &number);
        if (!target || !alive)
            return;
        int status = ZOV_OK;
        runLongWork(tr("Saving the page..."), [&](LongWork &) {
            status = ZOV::saveWithSettings(
                target->path, target->as, page.zovBitmap(), format, LoadOptions::instance()->copySettings);
        });
        if (!alive)
            return;
        if (status == ZOV_NAME_TAKEN)
            continue;
        if (!status) {
            target->forgetReplaced();
            ui->lwSaved->addItem(QDir::toNativeSeparators(target->path));
            ui->lwSaved->scrollToBottom();
            ui->sbNumber->setValue(number + 1);
            return;
        }
        folder = folderForAnotherTry(folder, target->path);
        if (!alive)
            return;
        if (!folder.isEmpty())
            ui->wFolder->setFolder(folder);
    }
}

QString DlgAcquireInto::folderForAnotherTry(const QString &folder, const QString &path)
{
    const QPointer<QMessageBox> question = newMessageBox(
        this, windowTitle(), tr("The page could not be saved as \"%1\".").arg(QDir::toNativeSeparators(path)));
    question->setDefaultButton(question->addButton(tr("Try &again"), QMessageBox::AcceptRole));
    const QAbstractButton *other = question->addButton(tr("Another &folder..."), QMessageBox::ActionRole);
    const QAbstractButton *discard = question->addButton(tr("&Discard the page"), QMessageBox::DestructiveRole);
    question->exec();
    const QAbstractButton *clicked = question ? question->clickedButton() : discard;
    delete question;
    if (clicked == discard)
        return QString();
    if (clicked != other)
        return folder;
    const QString chosen = QFileDialog::getExistingDirectory(this, windowTitle(), answeringPlace(folder));
    return chosen.isEmpty() ? folder : chosen;
}

#include "moc_dlgacquireinto.cpp"
