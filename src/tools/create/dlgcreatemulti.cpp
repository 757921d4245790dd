#include "tools/create/dlgcreatemulti.h"
#include "ui_dlgcreatemulti.h"

#include "core/displaytext.h"
#include "core/filenames.h"
#include "core/formatlists.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "image/loadoptions.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/exporttarget.h"
#include "platform/lastslash.h"
#include "tools/create/multipageprocess.h"
#include "views/files/options/dlgwritesettings.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QDesktopServices>
#include <QPointer>
#include <QUrl>

static const struct {
    const char *name;
    bool hasOptions;
} formats[] = { { "tiff", true }, { "pdf", true }, { "dcx", false }, { "ico", false }, { "psd", false } };

DlgCreateMulti::DlgCreateMulti(QWidget *parent)
    : QDialog(parent,
        Qt::Window | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowMaximizeButtonHint
            | Qt::WindowCloseButtonHint)
    , ui(std::make_unique<Ui::DlgCreateMulti>())
    , model(new FileListModel(this))
    , saveSettings(LoadOptions::instance()->saveSettings)
{
    ui->setupUi(this);
    for (const auto &format : formats)
        ui->cbFormat->addItem(QString::fromLatin1(zovGetFormatDescription(zovGetFormatIndexByName(format.name))));
    ui->twList->setModel(model);
    ui->twList->setItemDelegateForColumn(0, new EmptyItemDelegate(this));
    ui->twList->header()->setStretchLastSection(false);
    ui->lwThumb->setModel(model);
    // Without a grid, one long name makes all cells as wide as itself.
    ui->lwThumb->setGridSize(ui->lwThumb->iconSize() + QSize(12, fontMetrics().height() + 12));
    ui->twList->setSelectionModel(ui->lwThumb->selectionModel());
}

DlgCreateMulti::~DlgCreateMulti() = default;

void DlgCreateMulti::connectControls()
{
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgCreateMulti::onCreate);
    connect(ui->pbAdd, &QPushButton::clicked, this, &DlgCreateMulti::onAdd);
    connect(ui->pbRemove, &QPushButton::clicked, this, &DlgCreateMulti::onRemove);
    connect(ui->pbUp, &QPushButton::clicked, this, [this] { moveSelected(-1); });
    connect(ui->pbDown, &QPushButton::clicked, this, [this] { moveSelected(1); });
    connect(ui->cbAllImages, &QCheckBox::clicked, this, &DlgCreateMulti::onAllPages);
    connect(ui->pbSettings, &QPushButton::clicked, this, &DlgCreateMulti::onSettings);
    connect(ui->leFilename, &QLineEdit::textChanged, this, &DlgCreateMulti::onCheck);
    connect(ui->leFilename, &QLineEdit::textEdited, this, &DlgCreateMulti::onNameTyped);
    connect(ui->wFolder, &MyFolderEdit::folderChanged, this, &DlgCreateMulti::onCheck);
    connect(ui->cbFormat, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgCreateMulti::onFormatChanged);
    connect(ui->rbThumb, &QRadioButton::clicked, this, &DlgCreateMulti::onChangeMode);
    connect(ui->rbList, &QRadioButton::clicked, this, &DlgCreateMulti::onChangeMode);
    connect(ui->lwThumb->selectionModel(), &QItemSelectionModel::selectionChanged, this,
        &DlgCreateMulti::onSelectionChanged);
}

static SettingsHelper dialogState(const Ui::DlgCreateMulti &ui)
{
    SettingsHelper helper("CreateMulti");
    helper.addPair({ ui.cbAllImages, "allImages", false });
    helper.addPair({ ui.wFolder, "folder" });
    helper.addPair({ ui.leFilename, "filename" });
    helper.addPair({ ui.cbFormat, "format", 0 });
    helper.addPair({ ui.cbFinish, "afterFinish", 0 });
    return helper;
}

// Photos and scans make a PDF of about their own size, unless the user wants another method.
static void beginWithJpeg(SaveSettings &settings)
{
    constexpr int jpeg = 4; // as the dialogs list the methods
    const SaveSettings usual;
    for (auto method : { &SaveSettings::PDFColorCompress, &SaveSettings::PDFGreyscaleCompress }) {
        if (settings.*method == usual.*method)
            settings.*method = jpeg;
    }
}

void DlgCreateMulti::readSettings()
{
    SettingsHelper helper = dialogState(*ui);
    beginWithJpeg(saveSettings);
    saveSettings.readOverrides(&helper.settings());
    restoreDialogState(helper, this);
}

void DlgCreateMulti::writeSettings() const
{
    SettingsHelper helper = dialogState(*ui);
    helper.window = const_cast<DlgCreateMulti *>(this);
    saveDialogState(helper);
}

void DlgCreateMulti::runCreateMultiDialog(const QStringList &files)
{
    connectControls();
    readSettings();
    const QString stored = ui->wFolder->folder();
    const bool besideFiles = !files.isEmpty() && (stored.isEmpty() || TemporaryFileList::isTemporaryFolder(stored));
    if (besideFiles)
        ui->wFolder->setFolder(TemporaryFileList::instance()->folderForResults(files.first()));
    const QString proposed = besideFiles ? ui->wFolder->folder() : QString();
    onCheck();
    onFormatChanged();
    const QPointer<DlgCreateMulti> alive = this;
    loadFiles(files);
    if (alive)
        exec();
    if (!alive)
        return;
    // Only a folder that the user has chosen holds for files of other folders.
    if (besideFiles && ui->wFolder->folder() == proposed)
        ui->wFolder->setFolder({});
    writeSettings();
}

bool DlgCreateMulti::loadEntries(QList<PageEntry> *entries, int *reducedFiles)
{
    const std::unique_ptr<LoadMultiPageProcess, LeaveThread> process(
        new LoadMultiPageProcess(*entries, ui->cbAllImages->isChecked()));
    const QPointer<DlgCreateMulti> alive = this;
    QWidget *shown = isVisible() ? this : parentWidget();
    if (!execReaderWithProgress(process.get(), shown, tr("Loading file(s). Please wait...")) || !alive
        || process->isCancelled())
        return false; // the list stays as it was
    *entries = process->pages;
    if (reducedFiles)
        *reducedFiles = process->reducedFiles;
    process->reportFailures(shown);
    return alive;
}

void DlgCreateMulti::loadFiles(const QStringList &files)
{
    QList<PageEntry> entries;
    int reducedFiles = 0;
    for (const QString &file : files)
        entries.append({ file });
    if (files.isEmpty() || !loadEntries(&entries, &reducedFiles))
        return;
    showEntries(model->entries() + entries);
    const QPointer<DlgCreateMulti> alive = this;
    if (reducedFiles
        && askUser(isVisible() ? this : parentWidget(), windowTitle(),
               tr("%n file(s) have more than one page. Insert all pages?", nullptr, reducedFiles))
            == QMessageBox::Yes
        && alive) {
        ui->cbAllImages->setChecked(true);
        onAllPages(true);
    }
}

void DlgCreateMulti::showEntries(const QList<PageEntry> &entries)
{
    model->setEntries(entries);
    for (int column = 0; column < model->columnCount(); ++column)
        ui->twList->resizeColumnToContents(column);
}

// The files that are listed already become their pages, too.
void DlgCreateMulti::onAllPages(bool on)
{
    QList<PageEntry> entries = model->entries();
    if (!on || entries.isEmpty())
        return;
    const QPointer<DlgCreateMulti> alive = this;
    if (loadEntries(&entries))
        showEntries(entries);
    else if (alive)
        ui->cbAllImages->setChecked(false); // nobody must think that all pages are there
}

void DlgCreateMulti::onAdd()
{
    const QStringList files = openImages(this, lastFolder);
    if (files.isEmpty())
        return;
    lastFolder = folderOfPath(files.first());
    loadFiles(files);
}

void DlgCreateMulti::onRemove()
{
    QList<int> rows;
    for (const QModelIndex &index : ui->lwThumb->selectionModel()->selectedIndexes()) {
        if (index.column() == 0)
            rows.append(index.row());
    }
    model->remove(rows);
}

void DlgCreateMulti::moveSelected(int step)
{
    const QModelIndexList selected = ui->lwThumb->selectionModel()->selectedIndexes();
    if (!selected.isEmpty())
        model->move(selected.first().row(), selected.first().row() + step);
}

void DlgCreateMulti::onSelectionChanged()
{
    for (QPushButton *button : { ui->pbRemove, ui->pbUp, ui->pbDown })
        button->setEnabled(ui->lwThumb->selectionModel()->hasSelection());
}

void DlgCreateMulti::onChangeMode()
{
    ui->stackedWidget->setCurrentWidget(ui->rbThumb->isChecked() ? ui->pageThumbs : ui->pageList);
}

void DlgCreateMulti::onCheck()
{
    ui->buttonBox->button(QDialogButtonBox::Ok)
        ->setEnabled(!ui->leFilename->text().isEmpty() && !ui->wFolder->folder().isEmpty());
}

// Who types "favicon.ico" wants an icon.
void DlgCreateMulti::onNameTyped(const QString &name)
{
    for (int i = 0; i < int(std::size(formats)); ++i) {
        if (hasExtensionOf(name, zovGetFormatIndexByName(formats[i].name)))
            ui->cbFormat->setCurrentIndex(i);
    }
}

void DlgCreateMulti::onFormatChanged()
{
    ui->pbSettings->setEnabled(formats[qMax(ui->cbFormat->currentIndex(), 0)].hasOptions);
}

int DlgCreateMulti::formatIndex() const
{
    return zovGetFormatIndexByName(formats[qMax(ui->cbFormat->currentIndex(), 0)].name);
}

void DlgCreateMulti::onSettings()
{
    const QPointer<DlgCreateMulti> alive = this;
    if (DlgWriteSettings::execForFormat(formatIndex(), &saveSettings, this) && alive)
        saveSettings.writeOverrides(&dialogState(*ui).settings());
}

QString DlgCreateMulti::outputPath() const
{
    const QString path = platform::withLastSlash(ui->wFolder->folder()) + ui->leFilename->text();
    if (hasExtensionOf(path, formatIndex()))
        return path;
    // The name may be that of the last file, which had another format.
    const bool isOther = std::any_of(std::begin(formats), std::end(formats),
        [&](const auto &format) { return hasExtensionOf(path, zovGetFormatIndexByName(format.name)); });
    const PathParts parts(path);
    return (isOther ? parts.folder + parts.baseName : path) + '.'
        + QString::fromLatin1(zovGetFormatDefaultExtension(formatIndex()));
}

// Who no longer wants to be asked about files in general has not agreed to lose one of these pictures, or others.
bool DlgCreateMulti::mayReplace(const ExportTarget &target, const std::optional<uint> &lost)
{
    ZOV_SAVE_PARAMS params;
    saveSettings.toZovSaveOptionsEx(&params, formatIndex(), -1, 0);
    return confirmWarning(this, tr("Confirm Save"), target.question(lost ? *lost : target.losses(nullptr, params)));
}

void DlgCreateMulti::onCreate()
{
    if (!ui->wFolder->checkFolder())
        return;
    struct Target {
        ExportTarget file;
        std::optional<uint> losses;
    };
    const QPointer<DlgCreateMulti> alive = this;
    const auto target = askDisk([wanted = outputPath(), pages = model->entries(), format = formatIndex(),
                                    settings = saveSettings] {
        QDir().mkpath(folderOfPath(wanted));
        const QString path = pathOnDisk(wanted);
        return Target{ ExportTarget(pages.value(0).picture.path, path), lossesOfSource(path, pages, format, settings) };
    });
    if (!target || !alive || (target->file.exists && !mayReplace(target->file, target->losses)))
        return;
    const QString &path = target->file.path;
    const std::unique_ptr<CreateMultiPageProcess, LeaveThread> process(
        new CreateMultiPageProcess(model->entries(), path, target->file.as, formatIndex(), saveSettings));
    if (!process->runWithProgress(this, tr("Creating multipage file, please wait...")) || !alive)
        return;
    if (!process->isDone()) {
        if (!process->isCancelled())
            showMessage(this, tr("Problem"),
                tr("An error occurred in multipage creating process!") + "\n\n"
                    + firstNames(process->unreadable + process->unwritten));
        return;
    }
    if (!target->losses) // which are those of a page's own file
        target->file.forgetReplaced();
    accept();
    if (ui->cbFinish->currentIndex() == OpenBrowser)
        emit openBrowserRequested(path);
    else if (ui->cbFinish->currentIndex() == OpenFileExplorer)
        QDesktopServices::openUrl(QUrl::fromLocalFile(folderOfPath(path)));
}

#include "moc_dlgcreatemulti.cpp"
