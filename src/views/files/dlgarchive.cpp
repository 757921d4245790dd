#include "views/files/dlgarchive.h"
#include "core/displaytext.h"
#include "ui_dlgarchive.h"

#include "core/appsettings.h"
#include "core/settingshelper.h"
#include "disk/archive/zipfiles.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "platform/shell.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"
#include "widgets/threadprogress.h"

#include <QFileDialog>

namespace {

class MyArchiveProcess : public MyProgressThreadBase {
public:
    QString archivePath;
    QStringList files, unreadable;
    bool written = false;
    bool wasCancelled() const { return cancelled; }

protected:
    void run() override { written = zipFiles(archivePath, files, {}, &unreadable, &cancelled); }
};

} // namespace

DlgArchive::DlgArchive(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgArchive>())
{
    ui->setupUi(this);
    connect(ui->pbDialog, &QPushButton::clicked, this, &DlgArchive::onChoose);
    QPushButton *ok = ui->buttonBox->button(QDialogButtonBox::Ok);
    ok->setEnabled(false);
    connect(
        ui->leFilename, &QLineEdit::textChanged, ok, [ok](const QString &text) { ok->setEnabled(!text.isEmpty()); });
}

DlgArchive::~DlgArchive() = default;

void DlgArchive::readSettings()
{
    const QSettings &settings = AppSettings::instance()->settings();
    restoreDialogSize(this, settings.value("Archive/geometry").toByteArray());
    ui->leFilename->setText(QDir::toNativeSeparators(settings.value("Listing/filename").toString()));
    ui->cbExplorer->setChecked(settings.value("Listing/explorer", false).toBool());
}

void DlgArchive::writeSettings()
{
    QSettings &settings = AppSettings::instance()->settings();
    settings.setValue("Archive/geometry", saveGeometry());
    settings.setValue("Listing/filename", ui->leFilename->text());
    settings.setValue("Listing/explorer", ui->cbExplorer->isChecked());
}

void DlgArchive::onChoose()
{
    const QString path = QFileDialog::getSaveFileName(this, tr("Archive file"), answeringPlace(ui->leFilename->text()),
        "*.zip", nullptr, QFileDialog::DontConfirmOverwrite);
    if (!path.isEmpty())
        ui->leFilename->setText(QDir::toNativeSeparators(path));
}

QString DlgArchive::archivePath() const
{
    const QString path = QDir::fromNativeSeparators(ui->leFilename->text());
    return QDir(baseFolder).absoluteFilePath(path.endsWith(".zip") ? path : path + ".zip");
}

// The field comes filled with the archive that was made last.
void DlgArchive::accept()
{
    if (mayReplace(this, tr("Archive file"), archivePath()))
        QDialog::accept();
}

bool DlgArchive::exec(const SelectionSource &source)
{
    // Taken first: the selection may change while the dialog is open.
    const int flags = SelectionSource::Selected | SelectionSource::WithFolders;
    const bool inArchive = source.model() && source.model()->mode() == ItemModel::ArchiveMode;
    const QStringList files = inArchive ? source.openWithFiles(SelectionSource::Selected) : source.filePaths(flags);
    baseFolder = QFileInfo(inArchive ? source.model()->archiveFile() : files.value(0)).path();

    readSettings();
    const QPointer<DlgArchive> self(this);
    const bool accepted = exec() == Accepted;
    if (!self)
        return false;
    writeSettings();
    if (accepted)
        pack(files);
    return accepted;
}

void DlgArchive::pack(const QStringList &files)
{
    const std::unique_ptr<MyArchiveProcess, LeaveThread> process(new MyArchiveProcess);
    process->files = files;
    process->archivePath = archivePath();
    if (!execReaderWithProgress(process.get(), parentWidget(), tr("Creating archive, please wait..."))
        || process->wasCancelled())
        return;

    QStringList folders, notes;
    std::copy_if(files.begin(), files.end(), std::back_inserter(folders),
        [](const QString &path) { return QFileInfo(path).isDir(); });
    if (!process->written)
        notes.append(tr("The archive could not be written:\n%1").arg(process->archivePath));
    if (!process->unreadable.isEmpty())
        notes.append(
            tr("These files could not be read and are not in the archive:\n%1").arg(firstNames(process->unreadable)));
    if (!folders.isEmpty())
        notes.append(tr("Folders are not packed:\n%1").arg(firstNames(folders)));
    if (!notes.isEmpty())
        showMessage(parentWidget(), tr("Archive file"), notes.join("\n\n"));
    if (!process->written)
        return;
    if (ui->cbExplorer->isChecked())
        platform::showInFileManager(process->archivePath);
}

#include "moc_dlgarchive.cpp"
