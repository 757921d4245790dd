#include "tools/create/dlgsplit.h"
#include "ui_dlgsplit.h"

#include "core/formatlists.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "image/loadoptions.h"
#include "image/pictureload.h"
#include "items/model/temporaryfilelist.h"
#include "platform/lastslash.h"
#include "tools/create/splitprocess.h"
#include "views/picture/mybitmapview.h"
#include "widgets/diskanswer.h"
#include "widgets/formbinder.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QPointer>

DlgSplit::DlgSplit(QWidget *parent)
    : QDialog(parent,
        Qt::Window | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowMaximizeButtonHint
            | Qt::WindowCloseButtonHint)
    , ui(std::make_unique<Ui::DlgSplit>())
{
    ui->setupUi(this);
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("Create"));
    ui->pbSettings->setSaveSettings(&LoadOptions::instance()->copySettings);
    fillSaveFormatCombo(ui->cbFormat);
    ui->pbSettings->setFormatIndex(currentFormatIndex(ui->cbFormat));
    MyBitmapView *view = ui->wPreview->view();
    view->setFit(MyBitmapView::FitLarger);
    view->setZoomFilters(0, -1);
}

DlgSplit::~DlgSplit() = default;

void DlgSplit::connectControls()
{
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgSplit::onStart);
    connect(ui->wFolder, &MyFolderEdit::folderChanged, this,
        [this] { ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!ui->wFolder->folder().isEmpty()); });
    connect(ui->tbPrev, &QToolButton::clicked, this, [this] { showPicture(current - 1); });
    connect(ui->tbNext, &QToolButton::clicked, this, [this] { showPicture(current + 1); });
    onEveryChange({ ui->sbColumns, ui->sbRows, ui->sbWidth, ui->sbHeight, ui->rbCount }, this, [this] { onUpdate(); });

    const MyBitmapView *view = ui->wPreview->view();
    connect(ui->tbZoomIn, &QToolButton::clicked, view, &MyBitmapView::zoomIn);
    connect(ui->tbZoomOut, &QToolButton::clicked, view, &MyBitmapView::zoomOut);
    connect(ui->tbFit, &QToolButton::clicked, view, &MyBitmapView::bestFit);
    connect(ui->tbZoom100, &QToolButton::clicked, view, &MyBitmapView::zoom100);
}

void DlgSplit::runSplitDialog(const PictureSources &chosen)
{
    if (chosen.isEmpty())
        return;
    pictures = chosen;
    ui->wFolder->setFolder(TemporaryFileList::instance()->folderForResults(pictures.first().path));
    SettingsHelper helper("Split");
    helper.addPair({ ui->sbColumns, "columns", 4 });
    helper.addPair({ ui->sbRows, "rows", 4 });
    helper.addPair({ ui->sbWidth, "width", 100 });
    helper.addPair({ ui->sbHeight, "height", 100 });
    helper.addPair({ ui->rbCount, ui->rbSize, "useCount", false }); // true has always meant the size
    showPicture(0);
    helper.addFittedPair({ ui->cbFormat, "format", formatOfSource() });
    restoreDialogState(helper, this);
    connectControls();
    onUpdate();
    const QPointer<DlgSplit> alive = this;
    exec();
    if (alive)
        saveDialogState(helper);
}

// The format's place in the list. PNG keeps all of pictures that can only be read, or are of several formats.
int DlgSplit::formatOfSource() const
{
    const int format = ui->wPreview->view()->fileInfo().formatIndex(), own = ui->cbFormat->findData(format);
    const auto isAlike = [&](const PictureSource &picture) { return hasExtensionOf(picture.path, format); };
    return own >= 0 && std::all_of(pictures.begin() + 1, pictures.end(), isAlike)
        ? own
        : qMax(ui->cbFormat->findData(zovGetFormatIndexByName("png")), 0);
}

void DlgSplit::showPicture(int index)
{
    current = (index + pictures.size()) % pictures.size();
    MyBitmapView *view = ui->wPreview->view();
    view->bestFit();
    ZovFileInfo info;
    const QPointer<DlgSplit> alive = this;
    // With the pixels that will be cut, since the user counts them.
    const Bitmap picture = askForPicture(pictures[current], { LoadColors::OfTheFile }, &info);
    if (!alive)
        return;
    view->setBitmap(pictures[current].path, picture, info);
    view->stopAnimation();
    onUpdate();
}

void DlgSplit::onUpdate()
{
    MyBitmapView *view = ui->wPreview->view();
    if (!view->hasImage())
        return;
    const QSize picture = view->imageSize();
    const bool bySize = ui->rbSize->isChecked();
    const QSignalBlocker columns(ui->sbColumns), rows(ui->sbRows), width(ui->sbWidth), height(ui->sbHeight);
    const QSize tile = params().tileSize(picture);
    if (bySize) {
        const QSize count = params().tileCount(picture);
        ui->sbColumns->setValue(count.width());
        ui->sbRows->setValue(count.height());
    } else {
        ui->sbWidth->setValue(tile.width());
        ui->sbHeight->setValue(tile.height());
    }

    GridSettings grid;
    grid.horizontalMode = grid.verticalMode = bySize ? GridSettings::Spacing : GridSettings::Divisions;
    if (bySize) {
        grid.horizontalSpacing = tile.width();
        grid.verticalSpacing = tile.height();
    } else {
        grid.horizontalDivisions = ui->sbColumns->value();
        grid.verticalDivisions = ui->sbRows->value();
    }
    grid.spacingInImagePixels = bySize;
    grid.xorLines = true;
    view->setGridSettings(grid);
    view->setShowGrid(true);
}

SplitParams DlgSplit::params() const
{
    SplitParams params;
    params.bySize = ui->rbSize->isChecked();
    params.tile = QSize(ui->sbWidth->value(), ui->sbHeight->value());
    params.count = QSize(ui->sbColumns->value(), ui->sbRows->value());
    params.formatIndex = currentFormatIndex(ui->cbFormat);
    params.folder = platform::withLastSlash(ui->wFolder->folder());
    return params;
}

// So many files are easily made by mistake, and are a burden to find and delete.
bool DlgSplit::mayWriteFiles(const SplitParams &chosen)
{
    const int many = 100;
    const QPointer<DlgSplit> alive = this;
    const auto count = askDisk([chosen, pictures = pictures] {
        qint64 sum = 0;
        for (const PictureSource &picture : pictures) {
            ZovFileInfo info;
            readPictureInfo(picture, {}, &info);
            const QSize tiles = chosen.tileCount({ info.info.width, info.info.height });
            sum += tiles.isEmpty() ? 0 : qint64(tiles.width()) * tiles.height();
        }
        return sum;
    });
    return alive && count
        && (*count <= many
            || confirmWarning(this, windowTitle(),
                tr("About %n files would be written to this folder:", nullptr, int(*count)) + '\n'
                    + QDir::toNativeSeparators(chosen.folder) + "\n\n" + tr("Do you want to go on?")))
        && alive;
}

void DlgSplit::onStart()
{
    const SplitParams chosen = params();
    if (!ui->wFolder->checkFolder() || !mayWriteFiles(chosen))
        return;
    const QPointer<DlgSplit> alive = this;
    if (!askDisk([chosen] { return QDir().mkpath(chosen.folder); }) || !alive)
        return;
    const std::unique_ptr<SplitProcess, LeaveThread> process(
        new SplitProcess(pictures, chosen, LoadOptions::instance()->copySettings));
    if (process->runWithProgress(this, tr("Splitting image(s), please wait...")))
        process->reportFailures(alive);
    if (alive)
        accept();
}

#include "moc_dlgsplit.cpp"
