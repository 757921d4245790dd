#include "views/files/dlgarchive.h"
#include "ui_dlgarchive.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/extensions.h"
#include "core/settingshelper.h"
#include "disk/archive/zipfiles.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "platform/shell.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QFileDialog>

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
    return QDir(baseFolder).absoluteFilePath(hasExtension(path, { "zip" }) ? path : path + ".zip");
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
    struct Packed {
        QStringList folders, unreadable;
        bool written;
    };
    const QString path = archivePath();
    const auto packed = askDiskForMany(tr("Creating archive, please wait..."), [path, files](LongWork &work) {
        Packed packed;
        std::copy_if(files.begin(), files.end(), std::back_inserter(packed.folders),
            [](const QString &file) { return QFileInfo(file).isDir(); });
        packed.written = zipFiles(path, files, &packed.unreadable, &work.stop);
        return packed;
    });
    if (!packed)
        return;
    QStringList notes;
    if (!packed->written)
        notes.append(tr("The archive could not be written:\n%1").arg(path));
    if (!packed->unreadable.isEmpty())
        notes.append(
            tr("These files could not be read and are not in the archive:\n%1").arg(firstNames(packed->unreadable)));
    if (!packed->folders.isEmpty())
        notes.append(tr("Folders are not packed:\n%1").arg(firstNames(packed->folders)));
    if (!notes.isEmpty())
        showMessage(parentWidget(), tr("Archive file"), notes.join("\n\n"));
    if (packed->written && ui->cbExplorer->isChecked())
        platform::showInFileManager(path);
}

#include "moc_dlgarchive.cpp"
