#include "viewer/baseviewwindow.h"

#include "core/pathparts.h"
#include "items/model/itemmodel.h"
#include "platform/fileaddress.h"
#include "viewer/viewoverlays.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

#include <QMimeData>

enum WindowFit { FitWindowToImage = 7, FitImageToDesktop = 8 };

BaseViewWindow::BaseViewWindow(QWidget *parent, MainMenu *globalMenu)
    : AbstractViewWindow(parent, globalMenu)
{
    setAcceptDrops(true);
    overlays()->restoreShowState();
    bitmapView()->installEventFilter(this);
}

void BaseViewWindow::closeEvent(QCloseEvent *event)
{
    AbstractViewWindow::closeEvent(event);
    if (event->isAccepted())
        overlays()->storeShowState();
}

bool BaseViewWindow::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Resize && !std::exchange(resizing, true))
        QTimer::singleShot(0, this, [this] { resizing = false; });
    return AbstractViewWindow::eventFilter(watched, event);
}

void BaseViewWindow::fitWindowToImage(bool forZoom)
{
    const int fit = view()->fitMode();
    const MyBitmapView *image = bitmapView();
    const bool zoomed = image->fitMode() == MyBitmapView::NoFit;
    // A zoom that comes from the window's size must not change that size again.
    if ((fit != FitWindowToImage && fit != FitImageToDesktop) || (forZoom && resizing && !zoomed) || isFullScreenMode()
        || !image->hasImage() || image->isReduced())
        return;
    const qreal ratio = devicePixelRatioF();
    emit resizeRequested(
        image->imageSize() / ratio, image->zoomedImageSize() / ratio, zoomed, fit == FitImageToDesktop);
}

void BaseViewWindow::dragEnterEvent(QDragEnterEvent *event)
{
    if (QFileInfo(platform::pathOfAddress(event->mimeData()->urls().value(0))).isFile())
        event->acceptProposedAction();
}

void BaseViewWindow::dragMoveEvent(QDragMoveEvent *event)
{
    event->acceptProposedAction();
}

void BaseViewWindow::dropEvent(QDropEvent *event)
{
    const QStringList paths = localPathsOf(event->mimeData()->urls());
    if (paths.isEmpty())
        return;
    // Never a move, after which the other program would delete the files.
    event->setDropAction(Qt::CopyAction);
    event->accept();

    // Later: that program waits for as long as this call takes, questions included.
    const bool intoThisTab = event->keyboardModifiers() & Qt::ControlModifier;
    QTimer::singleShot(0, this, [=] { intoThisTab ? openDropped(paths) : emit openRequested(paths, 0); });
}

void BaseViewWindow::openDropped(const QStringList &paths)
{
    if (paths.size() == 1) {
        open(paths.first());
        return;
    }
    ItemModel list;
    list.setFileList(paths, QString());
    open(paths.first(), &list);
}

#include "moc_baseviewwindow.cpp"
