#include "viewer/viewclipboard.h"

#include "core/viewsettings.h"
#include "image/pictureload.h"
#include "items/model/subject.h"
#include "libzov/ops/zovops.h"
#include "platform/fileaddress.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewedits.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

#include <QClipboard>
#include <QMimeData>

// By then the first picture is up.
static const int firstCheckDelay = 1000;

static Bitmap clipboardBitmap()
{
    const QImage image = QGuiApplication::clipboard()->image();
    return Bitmap::fromImage(
        image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32));
}

ViewClipboard::ViewClipboard(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
{
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, &ViewClipboard::check);
    QTimer::singleShot(firstCheckDelay, this, &ViewClipboard::check);
}

void ViewClipboard::check()
{
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    if (std::exchange(holdsImage, data && data->hasImage()) != holdsImage)
        window->scheduleUpdate();
}

void ViewClipboard::copy(bool withFile)
{
    if (!window->view()->ensureDevelopedImage())
        return;
    const MyBitmapView *view = window->bitmapView();
    auto *data = new QMimeData;
    if (const QImage image = view->bitmap().toImage(view->selectionRect(), true); !image.isNull())
        data->setImageData(image);
    const QString file = window->currentFilename();
    const Subject subject = window->subject();
    // Mail and chat programs prefer the file, which holds more than a selected part.
    const bool isWhole = !subject.isChanged() && view->selectionRect().isEmpty();
    if (withFile && isWhole && subject.place() == Subject::OnDisk) {
        data->setUrls({ platform::fileAddress(file) });
        data->setText(QDir::toNativeSeparators(file));
    }
    QGuiApplication::clipboard()->setMimeData(data);
}

void ViewClipboard::paste()
{
    BitmapProcessPaste process;
    process.pasted = clipboardBitmap();
    if (process.pasted.isNull() || !window->view()->ensureDevelopedImage())
        return;
    if (const ZOV_BITMAP *shown = window->bitmapView()->bitmap().zovBitmap())
        takeProfileOf(*shown, process.pasted.zovBitmap());
    process.rect = window->bitmapView()->selectionRect();
    if (ViewSettings::instance()->pasteKeepRatio && !process.rect.isEmpty())
        process.rect.setSize(
            process.pasted.size().scaled(process.rect.size(), Qt::KeepAspectRatio).expandedTo({ 1, 1 }));
    window->edits()->apply(process);
}

void ViewClipboard::pasteBeside(int side)
{
    const Bitmap pasted = clipboardBitmap();
    if (pasted.isNull())
        return;
    window->edits()->apply([&](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) {
        takeProfileOf(*source, pasted.zovBitmap());
        return zovPasteBeside(source, target, pasted.zovBitmap(), side);
    });
}

#include "moc_viewclipboard.cpp"
