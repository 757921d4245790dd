#include "app/thumbnailserver.h"

#include "core/appsettings.h"
#include "core/knownformats.h"
#include "image/packeddib.h"
#include "image/zovfileinfo.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "platform/messagewindow.h"
#include "platform/text.h"
#include "platform/trace.h"

#include <QDataStream>

using platform::MessageWindow;

// Clients of this kind of interface look for a server under this name.
static const char windowClassName[] = "IrfanView";

// The path and its 0, the window to answer to, width and height, then padding.
constexpr int requestSize = 512;
constexpr quint64 bitmapDataId = 0x4D42;
constexpr qint64 answered = -1, notAnswered = 1;
// Small pictures are enlarged to the box, so the box alone decides how much memory an answer takes.
constexpr int maxSide = 16384;

static qint64 handleImageRequest(const QByteArray &request)
{
    const int pathLength = request.indexOf('\0');
    QDataStream in(request.mid(pathLength + 1));
    in.setByteOrder(QDataStream::LittleEndian);
    quint64 replyWindow;
    qint32 width, height;
    in >> replyWindow >> width >> height;
    if (pathLength < 0 || in.status() != QDataStream::Ok || width > maxSide || height > maxSide)
        return notAnswered;

    ZovScopedBitmap bitmap;
    ZovFileInfo info;
    int status = ZOV::loadDefault(platform::textFromLocal(request.left(pathLength)), &bitmap, &info);
    if (status == ZOV_OK && width > 0 && height > 0)
        status = zovResizeFit(&bitmap, nullptr, width, height, ZOV_FIT_KEEP_RATIO | ZOV_FIT_ENLARGE, 0);
    const QByteArray dib = status == ZOV_OK ? packedDibFromBitmap(&bitmap) : QByteArray();
    if (dib.isEmpty()) {
        platform::trace("error\n");
        return notAnswered;
    }
    constexpr int timeoutMs = 10000;
    platform::sendMessageData(replyWindow, 0, bitmapDataId, dib, timeoutMs);
    return answered;
}

static qint64 messageWindowProc(MessageWindow *window, quint32 message, const QByteArray &data)
{
    platform::trace("MSG %x \n", message);
    if (message == platform::destroyMessage) {
        window->quit(1);
        return 0;
    }
    if (data.size() == requestSize && data[0] != '\0')
        return handleImageRequest(data);
    // Whatever is no request is the stop command.
    window->destroy();
    return notAnswered;
}

bool WindowMainCreate()
{
    AppSettings *settings = AppSettings::instance();
    settings->load(settings->settings());
    QCoreApplication::setOrganizationName("Lumora");
    QCoreApplication::setApplicationName("Vistoria");

    std::unique_ptr<MessageWindow> window;
    window
        = MessageWindow::create(windowClassName, [&window](quint32 message, quint64, quint64, const QByteArray &data) {
              return messageWindowProc(window.get(), message, data);
          });
    if (!window) {
        platform::trace("WindowMainCreate() failed ==> %d \n", errno);
        return false;
    }

    zovInit(settings->allFormats);
    fillKnownFormats();
    platform::trace("TC start\n");
    window->run();
    platform::trace("TC stop\n");
    zovExit();
    return true;
}
