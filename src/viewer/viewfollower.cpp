#include "viewer/viewfollower.h"

#include "core/pathparts.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewsaver.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/cursorscope.h"
#include "widgets/opendialogs.h"

#include <QFrame>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include <cstring>

// One write may tell of itself several times.
static const int checkDelay = 300;

static bool haveSamePixels(const Bitmap &a, const Bitmap &b)
{
    if (a == b)
        return !a.isNull();
    if (a.isNull() || b.isNull() || a.size() != b.size() || a.type() != b.type()
        || a.bytesPerLine() != b.bytesPerLine())
        return false;
    const BitmapPalette ours = a.palette(), theirs = b.palette();
    return !memcmp(&ours, &theirs, sizeof ours) && !memcmp(a.bits(), b.bits(), size_t(a.bytesPerLine()) * a.height());
}

ViewFollower::ViewFollower(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
{
    timer.setSingleShot(true);
    timer.setInterval(checkDelay);
    connect(&watcher, &platform::FolderWatcher::directoryChanged, this, &ViewFollower::scheduleCheck);
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, &ViewFollower::scheduleCheck);
    connect(&timer, &QTimer::timeout, this, [this] {
        const QString folder = PathParts(this->window->view()->fileName()).folder;
        if (watcher.directories() != QStringList{ folder } && QDir::isAbsolutePath(folder)) {
            watcher.removePaths(watcher.directories());
            watcher.addPath(folder);
        }
        if (isDialogOrMenuOpen())
            afterDialogsAndMenus(this, [this] { scheduleCheck(); });
        else if (this->window->isVisible())
            startLoading();
    });
    connect(&loader, &BitmapLoadThread::loaded, this, [this] {
        if (isDialogOrMenuOpen())
            afterDialogsAndMenus(this, [this] { takeResult(); });
        else
            takeResult();
    });
}

ViewFollower::~ViewFollower() = default;

void ViewFollower::noteFile(const Bitmap &pixels)
{
    loader.stop();
    closeNotice();
    inFile = pixels;
    tried = {};
    isOutdated = outdatedLoad == window->view()->fileName();
    if (!window->view()->isLoading()) // else this is its preview
        outdatedLoad.clear();
    if (window->bitmapView()->fileInfo().info.flags & ZOV_INFO_DAMAGED)
        showNotice(tr("\"%1\" is damaged. You see what can be read of it."));
    scheduleCheck(); // begins to watch once the user has stopped paging
}

void ViewFollower::scheduleCheck()
{
    if (!timer.isActive())
        timer.start();
}

void ViewFollower::readAnew()
{
    loader.stop();
    isOutdated = true;
    outdatedLoad = window->view()->isLoading() ? window->view()->fileName() : QString();
    tried = {};
    scheduleCheck();
}

void ViewFollower::catchUp()
{
    if (window->files()->isFileUnchanged())
        return;
    startLoading();
    const CursorScope cursor(Qt::WaitCursor);
    loader.waitIdle();
    takeResult();
}

void ViewFollower::startLoading()
{
    const MyView *view = window->view();
    const QString file = view->fileName();
    if (!view->hasImage() || view->isLoading() || window->files()->showsArchive() || QDir::isRelativePath(file))
        return;
    const FileVersion now(file);
    if (now == FileVersion()) // gone, or on a disk too busy to be asked for more
        return;
    window->files()->takeNewMetadata();
    if ((window->files()->isFileUnchanged() && !inFile.isNull() && !isOutdated) || now == tried)
        return;
    if (platform::isBeingWritten(file))
        return scheduleCheck();
    tried = now;
    loader.load(file, 0, 0);
}

void ViewFollower::takeResult()
{
    const QString file = window->view()->fileName();
    if (file.isEmpty() || loader.readyFilename() != file)
        return;
    Bitmap bitmap;
    ZovFileInfo info;
    loader.takeBitmap(bitmap, info);
    if (tried != FileVersion(file))
        return scheduleCheck();
    if (bitmap.isNull())
        return;
    MyBitmapView *view = window->bitmapView();
    const bool unchanged = window->files()->isFileUnchanged(),
               untouched
        = !window->isModified() && window->edits()->undoStack()->count() == 0 && !window->edits()->tool();
    if (unchanged && !(std::exchange(isOutdated, false) && untouched)) {
        inFile = bitmap;
        return;
    }
    if ((info.info.flags & ZOV_INFO_DAMAGED) && !unchanged)
        return;

    const int page = view->hasAnimation() ? 0 : view->currentPage();
    if (haveSamePixels(bitmap, inFile) && page == 0) {
        window->files()->noteVersion();
        view->reloadInfo();
        window->scheduleUpdate();
    } else if (untouched) {
        window->files()->noteVersion();
        window->view()->exchangeBitmap(bitmap, info);
        if (page > 0)
            view->loadPage(QFileInfo(file), page);
    } else {
        showNotice(tr("\"%1\" has been changed since it was opened. You see your own edits."));
    }
}

// One of its buttons may be at work.
void ViewFollower::closeNotice()
{
    if (!notice)
        return;
    notice->hide();
    std::exchange(notice, nullptr)->deleteLater();
}

// "%1" stands for the file's name.
void ViewFollower::showNotice(const QString &message)
{
    closeNotice();
    auto *bar = new QFrame(window->view()->parentWidget());
    bar->setAutoFillBackground(true);
    bar->setBackgroundRole(QPalette::ToolTipBase);
    auto *text = new QLabel(message.arg(fileNameOfPath(window->view()->fileName())), bar);
    text->setTextFormat(Qt::PlainText);
    text->setForegroundRole(QPalette::ToolTipText);
    text->setWordWrap(true);
    auto *reload = new QPushButton(tr("Reload"), bar), *close = new QPushButton(tr("Close"), bar);
    connect(reload, &QPushButton::clicked, this, [this] { window->files()->reload(); });
    connect(close, &QPushButton::clicked, this, &ViewFollower::closeNotice);
    auto *layout = new QHBoxLayout(bar);
    layout->addWidget(text, 1);
    layout->addWidget(reload);
    layout->addWidget(close);
    static_cast<QBoxLayout *>(window->view()->parentWidget()->layout())->insertWidget(0, bar);
    notice = bar;
}

#include "moc_viewfollower.cpp"
