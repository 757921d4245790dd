#include "tools/convert/window/convertpreview.h"
#include "ui_convertpreview.h"

#include "core/icons.h"
#include "core/pathparts.h"
#include "items/model/itemmodel.h"
#include "tools/convert/window/dlgconvertthread.h"
#include "views/picture/mybitmapview.h"
#include "widgets/filedialogs.h"
#include "widgets/themedmenu.h"
#include "widgets/touchpad.h"

#include <QProgressBar>
#include <QWheelEvent>

// While a slider is dragged nothing is computed.
static const int delayAfterChange = 500;

ConvertPreview::ConvertPreview(QWidget *parent)
    : QGroupBox(parent)
    , ui(std::make_unique<Ui::ConvertPreview>())
    , thread(std::make_unique<DlgConvertThread>())
    , previewProgress(new QProgressBar)
{
    ui->setupUi(this);
    previewProgress->setMaximumHeight(12);
    previewProgress->setTextVisible(false);
    previewProgress->hide();
    ui->wDstView->setOverlay(previewProgress);
    for (MyBitmapView *view : { sourceView(), resultView() }) {
        view->setFit(MyBitmapView::FitLarger);
        view->setZoomFilters(0, -1);
        view->setButtonAction(0, MyBitmapView::PanAction);
        connect(view, &MyBitmapView::contextMenuRequested, this, &ConvertPreview::onContextMenuRequested);
        view->installEventFilter(this);
    }
    linkViews();

    previewTimer.setSingleShot(true);
    connect(&previewTimer, &QTimer::timeout, this, [this] { startPreview(true); });
    connect(thread.get(), &DlgConvertThread::sourceLoaded, this, &ConvertPreview::onSourceLoaded);
    connect(thread.get(), &DlgConvertThread::processFinished, this, &ConvertPreview::onPreviewFinished);

    connect(ui->tbPreview, &QToolButton::toggled, this, &ConvertPreview::onUsePreview);
    connect(ui->tbUpdate, &QToolButton::clicked, this, [this] { startPreview(true); });
    connect(ui->tbSwap, &QToolButton::pressed, this, [this] { ui->stackedPreview->setCurrentIndex(0); });
    connect(ui->tbSwap, &QToolButton::released, this, [this] { ui->stackedPreview->setCurrentIndex(1); });
    connect(ui->tbFirst, &QToolButton::clicked, this, [this] { goTo(0); });
    connect(ui->tbPrevious, &QToolButton::clicked, this, [this] { goTo(previewIndex - 1); });
    connect(ui->tbNext, &QToolButton::clicked, this, [this] { goTo(previewIndex + 1); });
    connect(ui->tbLast, &QToolButton::clicked, this, [this] { goTo(fileCount() - 1); });
    // Icons of a form hardly change when their buttons are disabled under the dark theme.
    ui->tbFirst->setIcon(namedIcon("tool_first.png"));
    ui->tbPrevious->setIcon(namedIcon("tool_prev.png"));
    ui->tbNext->setIcon(namedIcon("tool_next.png"));
    ui->tbLast->setIcon(namedIcon("tool_last.png"));
    updateInfo();
}

ConvertPreview::~ConvertPreview() = default;

MyBitmapView *ConvertPreview::sourceView() const
{
    return ui->wSrcView->view();
}

MyBitmapView *ConvertPreview::resultView() const
{
    return ui->wDstView->view();
}

int ConvertPreview::fileCount() const
{
    return files ? files->rowCount() : 0;
}

// The one that is shown leads: a hidden view has no size by which to place its picture.
void ConvertPreview::linkViews()
{
    const auto follow = [this](MyBitmapView *leader, MyBitmapView *follower) {
        connect(leader, &MyBitmapView::xPositionChanged, follower, [=](int x) {
            if (leader->isVisible())
                follower->setXPosition(x);
        });
        connect(leader, &MyBitmapView::yPositionChanged, follower, [=](int y) {
            if (leader->isVisible())
                follower->setYPosition(y);
        });
        const auto copyZoom = [=] {
            if (!leader->isVisible())
                return;
            const QSignalBlocker blocker(follower);
            follower->setZoom(int(leader->zoomX() * 100));
            follower->setFit(leader->fitMode());
            updateInfo();
        };
        connect(leader, &MyBitmapView::zoomChanged, this, copyZoom);
        connect(leader, &MyBitmapView::fitChanged, this, copyZoom);
    };
    follow(resultView(), sourceView());
    follow(sourceView(), resultView());
    connect(ui->tbZoomIn, &QToolButton::clicked, resultView(), &MyBitmapView::zoomIn);
    connect(ui->tbZoomOut, &QToolButton::clicked, resultView(), &MyBitmapView::zoomOut);
    connect(ui->tbZoom100, &QToolButton::clicked, resultView(), [this] { resultView()->setZoom(); });
    connect(ui->tbFit, &QToolButton::clicked, resultView(), &MyBitmapView::bestFit);
}

void ConvertPreview::setFiles(ItemModel *list)
{
    files = list;
    connect(files, &ItemModel::rowsInserted, this, &ConvertPreview::onFilesChanged);
    connect(files, &ItemModel::rowsRemoved, this, &ConvertPreview::onFilesChanged);
    connect(files, &ItemModel::modelReset, this, &ConvertPreview::onFilesChanged);
    connect(files, &ItemModel::layoutChanged, this, &ConvertPreview::onFilesChanged);
}

bool ConvertPreview::isOn() const
{
    return ui->tbPreview->isChecked();
}

void ConvertPreview::setOn(bool on)
{
    ui->tbPreview->setChecked(on);
}

void ConvertPreview::setBackgroundColor(const QColor &color)
{
    sourceView()->setBackgroundColor(color);
    resultView()->setBackgroundColor(color);
}

void ConvertPreview::setPicture(const QString &path)
{
    previewPicture = path;
    previewIndex = path.isEmpty() ? 0 : -1;
    loadPreviewSource();
}

// The picture stays as long as it is in the list; the file that takes its place follows it.
void ConvertPreview::onFilesChanged()
{
    if (previewPicture.isEmpty()) {
        const int row = files->indexOfFilePath(previewSource).row();
        previewIndex = row >= 0 ? row : qBound(0, previewIndex, qMax(fileCount() - 1, 0));
        if (row < 0)
            loadPreviewSource();
    }
    updateInfo();
}

void ConvertPreview::goTo(int index)
{
    if (index < 0 || index >= fileCount())
        return;
    previewIndex = index;
    previewPicture.clear();
    loadPreviewSource();
}

void ConvertPreview::loadPreviewSource()
{
    const ItemData *file = files ? files->itemAt(previewIndex) : nullptr;
    previewSource = !previewPicture.isEmpty() ? previewPicture : file ? file->filePath() : QString();
    if (previewSource.isEmpty()) {
        thread->abort();
        showBusy(false);
        sourceView()->clear();
        resultView()->clear();
    } else {
        startPreview(isOn());
    }
    updateInfo();
}

void ConvertPreview::startPreview(bool withSteps)
{
    previewTimer.stop();
    if (!isVisible() || previewSource.isEmpty())
        return;
    thread->submit(previewSource, withSteps && listActions ? listActions() : QList<ProcessEntry>(), registry);
    showBusy(true);
}

void ConvertPreview::showEvent(QShowEvent *event)
{
    QGroupBox::showEvent(event);
    startPreview(isOn());
}

void ConvertPreview::onSettingsChanged()
{
    if (isOn())
        previewTimer.start(delayAfterChange);
}

void ConvertPreview::onUsePreview(bool on)
{
    if (on)
        startPreview(true);
    else
        previewTimer.stop();
}

void ConvertPreview::showBusy(bool busy)
{
    previewProgress->setRange(0, busy ? 0 : 100);
    previewProgress->setVisible(busy);
}

void ConvertPreview::onSourceLoaded(const QString &path, const Bitmap &bitmap, const ZovFileInfo &info)
{
    // The answer comes once, also for later requests for the same picture.
    if (path != previewSource)
        return;
    sourceInfo = info;
    // What was chosen in an earlier window may have gone.
    if (bitmap.isNull() && !previewPicture.isEmpty())
        return setPicture(QString());
    if (bitmap.isNull()) {
        showBusy(false);
        sourceView()->clear();
        resultView()->clear();
        return;
    }
    const QSignalBlocker blocker(sourceView());
    sourceView()->setBitmap(previewSource, bitmap, info);
    sourceView()->setFit(resultView()->fitMode());
}

void ConvertPreview::onPreviewFinished(int request, const Bitmap &bitmap)
{
    if (request != thread->request())
        return;
    showBusy(false);
    ZovFileInfo info = sourceInfo;
    info.setFromBitmap(bitmap);
    resultView()->setBitmap(previewSource, bitmap, info);
    updateInfo();
}

void ConvertPreview::onSwitchTab()
{
    ui->stackedPreview->setCurrentIndex(1 - ui->stackedPreview->currentIndex());
}

void ConvertPreview::onLoad()
{
    const QString path = openImageFilter(this, previewPicture);
    if (!path.isEmpty())
        setPicture(path);
}

void ConvertPreview::onRemoveFile()
{
    files->removeFile(previewSource);
}

void ConvertPreview::onContextMenuRequested(const QPoint &position)
{
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("Load image..."), this, &ConvertPreview::onLoad);
    if (previewPicture.isEmpty() && fileCount() > 0)
        menu->addAction(tr("Remove file from filelist"), this, &ConvertPreview::onRemoveFile);
    if (!previewPicture.isEmpty())
        menu->addAction(tr("Use image from input files"), this, [this] { setPicture(QString()); });
    menu->popup(position);
}

bool ConvertPreview::eventFilter(QObject *watched, QEvent *event)
{
    auto *wheel = event->type() == QEvent::Wheel ? static_cast<QWheelEvent *>(event) : nullptr;
    if (!wheel || wheel->modifiers() != Qt::AltModifier)
        return QGroupBox::eventFilter(watched, event);
    if (const int step = photoStep(wheel))
        goTo(previewIndex + step);
    return true;
}

void ConvertPreview::updateInfo()
{
    const bool isListed = previewPicture.isEmpty() && fileCount() > 0;
    ui->lInfoZoom->setText(previewSource.isEmpty() ? QString() : QString("%1%").arg(int(resultView()->zoomX())));
    ui->lInfoFilename->setText(fileNameOfPath(previewSource));
    ui->lInfoIndex->setText(isListed ? QString("%1/%2").arg(previewIndex + 1).arg(fileCount()) : QString());
    updateNavigation();
}

// From another picture the way leads back into the list.
void ConvertPreview::updateNavigation()
{
    const bool hasPicture = !previewPicture.isEmpty();
    for (QToolButton *button : { ui->tbFirst, ui->tbPrevious })
        button->setEnabled(!hasPicture && previewIndex > 0);
    for (QToolButton *button : { ui->tbNext, ui->tbLast })
        button->setEnabled(fileCount() > 0 && (hasPicture || previewIndex < fileCount() - 1));
}

#include "moc_convertpreview.cpp"
