/*
 * Lists and measures the windows of an X11 desktop, and takes pictures of the desktop and of the
 * mouse pointer. Functions that need the X server's view ask seesWindows() first and return an
 * empty result without it; grabDesktop() then turns to the desktop portal instead. Areas are in
 * the server's pixels with the root window's corner at 0,0, and desktopArea() is the limit that
 * windows and pictures are cut to. For a portal picture, placeOfScreen() finds a screen's part by
 * scaling.
 */
#include "platform/screen.h"

#include "platform/linux/desktop/portal.h"
#include "platform/linux/desktop/x11.h"

#include <QDateTime>
#include <QFileInfo>
#include <QMargins>
#include <QScreen>
#include <QUrl>
#include <QX11Info>

#include <algorithm>
#include <cstring>
#include <xcb/xfixes.h>

using platform::XcbReply;

static xcb_window_t rootWindow()
{
    return xcb_window_t(QX11Info::appRootWindow());
}

// Ten bytes give two 32-bit numbers; an incomplete one at the end is dropped. A missing property
// gives an empty vector, so callers read with value(), which then returns 0. Number must have the
// width that the property is stored in.
template <class Number>
static QVector<Number> numbersOf(xcb_window_t window, const char *property)
{
    const QByteArray bytes = platform::windowProperty(window, property);
    QVector<Number> numbers(bytes.size() / int(sizeof(Number)));
    std::memcpy(numbers.data(), bytes.constData(), size_t(numbers.size()) * sizeof(Number));
    return numbers;
}

// A window can vanish between being listed and being asked about. The reply is null then, and it
// counts as not viewable.
static bool isViewable(xcb_window_t window)
{
    xcb_connection_t *connection = QX11Info::connection();
    const XcbReply<xcb_get_window_attributes_reply_t> attributes(
        xcb_get_window_attributes_reply(connection, xcb_get_window_attributes(connection, window), nullptr), std::free);
    return attributes && attributes->map_state == XCB_MAP_STATE_VIEWABLE;
}

// From below; those of the window manager's list, or without one all that are on the screen.
static QVector<xcb_window_t> stackedWindows()
{
    const QVector<xcb_window_t> managed = numbersOf<xcb_window_t>(rootWindow(), "_NET_CLIENT_LIST_STACKING");
    // An empty list is believed when a window manager runs: it just has no windows. The root's
    // children are asked for only when neither property is there.
    if (!managed.isEmpty() || !platform::windowProperty(rootWindow(), "_NET_SUPPORTING_WM_CHECK").isEmpty())
        return managed;
    xcb_connection_t *connection = QX11Info::connection();
    const XcbReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(connection, xcb_query_tree(connection, rootWindow()), nullptr), std::free);
    QVector<xcb_window_t> windows;
    // The server also lists children from the lowest to the topmost, so both ways give the same
    // order. Each child costs a round trip in isViewable().
    if (tree)
        std::copy_if(xcb_query_tree_children(tree.get()),
            xcb_query_tree_children(tree.get()) + xcb_query_tree_children_length(tree.get()),
            std::back_inserter(windows), isViewable);
    return windows;
}

static QString titleOf(xcb_window_t window)
{
    // _NET_WM_NAME is UTF-8 by its definition. The older WM_NAME is the second choice, read in the
    // local encoding.
    const QByteArray title = platform::windowProperty(window, "_NET_WM_NAME");
    return title.isEmpty() ? QString::fromLocal8Bit(platform::windowProperty(window, "WM_NAME"))
                           : QString::fromUtf8(title);
}

QVector<platform::WindowInfo> platform::topLevelWindows()
{
    QVector<WindowInfo> windows;
    if (!seesWindows())
        return windows;
    // The stack comes from below and each window is put in front, so the topmost is first in the
    // result. Windows without a title are left out.
    for (const xcb_window_t window : stackedWindows()) {
        const QString title = titleOf(window);
        if (!title.isEmpty())
            windows.prepend({ window, title });
    }
    return windows;
}

quint64 platform::activeWindow()
{
    if (!seesWindows())
        return 0;
    const quint64 managed = numbersOf<xcb_window_t>(rootWindow(), "_NET_ACTIVE_WINDOW").value(0);
    if (managed)
        return managed;
    xcb_connection_t *connection = QX11Info::connection();
    const XcbReply<xcb_get_input_focus_reply_t> focus(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr), std::free);
    // 0 (none) and 1 (the root under the pointer) are special values of the protocol and not
    // windows, so both become 0.
    return focus && focus->focus > XCB_INPUT_FOCUS_POINTER_ROOT ? focus->focus : 0;
}

static QMargins marginsOf(xcb_window_t window, const char *property)
{
    // QMargins wants left, top, right, bottom, hence the order 0, 2, 1, 3. The sides 1, 1, 30, 5
    // become left 1, top 30, right 1, bottom 5. A missing property gives no margins.
    const QVector<qint32> sides = numbersOf<qint32>(window, property); // left, right, top, bottom
    return QMargins(sides.value(0), sides.value(2), sides.value(1), sides.value(3));
}

// A window of 800x600 at 100,130 with frame sides of 1, 1, 30, 5 gives 802x635 at 99,100. What
// lies outside the desktop is then cut off. Minimised or vanished windows give an empty rectangle.
QRect platform::windowFrame(quint64 id)
{
    if (!seesWindows())
        return QRect();
    const auto window = xcb_window_t(id);
    if (!isViewable(window))
        return QRect();
    xcb_connection_t *connection = QX11Info::connection();
    const XcbReply<xcb_get_geometry_reply_t> size(
        xcb_get_geometry_reply(connection, xcb_get_geometry(connection, window), nullptr), std::free);
    // The position in the geometry reply is relative to the parent, which is often the window
    // manager's frame. The window's own corner is therefore translated to the root.
    const XcbReply<xcb_translate_coordinates_reply_t> place(
        xcb_translate_coordinates_reply(
            connection, xcb_translate_coordinates(connection, window, rootWindow(), 0, 0), nullptr),
        std::free);
    if (!size || !place)
        return QRect();
    // Some programs draw their own frame, with a shadow that belongs to the window.
    return QRect(place->dst_x, place->dst_y, size->width, size->height)
               .marginsAdded(marginsOf(window, "_NET_FRAME_EXTENTS"))
               .marginsRemoved(marginsOf(window, "_GTK_FRAME_EXTENTS"))
        & desktopArea();
}

// Qt scales a screen's size, but leaves its corner.
QRect platform::screenArea(const QScreen *screen)
{
    // A size of 1280x720 with a ratio of 1.5 becomes 1920x1080, at the same corner.
    return QRect(screen->geometry().topLeft(), (QSizeF(screen->size()) * screen->devicePixelRatio()).toSize());
}

QRect platform::desktopArea()
{
    if (!seesWindows())
        return QRect();
    xcb_connection_t *connection = QX11Info::connection();
    const XcbReply<xcb_get_geometry_reply_t> size(
        xcb_get_geometry_reply(connection, xcb_get_geometry(connection, rootWindow()), nullptr), std::free);
    return size ? QRect(0, 0, size->width, size->height) : QRect();
}

// The depth counts the bits in use, not those stored: 24 and 32 are both read as four bytes for
// each pixel. Other depths give an invalid format, and grabRect() returns a null image.
static QImage::Format formatOf(int depth)
{
    switch (depth) {
    case 16:
        return QImage::Format_RGB16;
    case 24:
    case 32:
        return QImage::Format_RGB32;
    case 30:
        return QImage::Format_RGB30;
    default:
        return QImage::Format_Invalid;
    }
}

QImage platform::grabRect(const QRect &area)
{
    // The server refuses a request that reaches beyond the root window. Cutting the area first
    // also keeps negative corners out of the unsigned sizes below.
    const QRect visible = area & desktopArea();
    if (visible.isEmpty())
        return QImage();
    xcb_connection_t *connection = QX11Info::connection();
    const auto request = xcb_get_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, rootWindow(), int16_t(visible.x()),
        int16_t(visible.y()), uint16_t(visible.width()), uint16_t(visible.height()), ~0u);
    const XcbReply<xcb_get_image_reply_t> reply(xcb_get_image_reply(connection, request, nullptr), std::free);
    const QImage::Format format = reply ? formatOf(reply->depth) : QImage::Format_Invalid;
    if (format == QImage::Format_Invalid)
        return QImage();
    // The server pads each row to 32 bits, as Qt does.
    const QImage pixels(xcb_get_image_data(reply.get()), visible.width(), visible.height(), format);
    // The image only points into the reply. Should the server pack pixels more tightly than
    // formatOf() assumes, reading would run past the end: 100x10 pixels at depth 24 must come with
    // 4000 bytes.
    if (pixels.sizeInBytes() > qint64(xcb_get_image_data_length(reply.get())))
        return QImage();
    // This also copies them and sets the unused byte.
    return pixels.convertToFormat(QImage::Format_ARGB32).convertToFormat(QImage::Format_RGB32);
}

// Xwayland shows an X program nothing but the windows of others of its kind, and no pixel.
bool platform::seesWindows()
{
    return QX11Info::isPlatformX11() && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}

// The file was made for us alone, and lies among the user's pictures on some desktops.
static QImage takePicture(const QString &path, const QDateTime &asked)
{
    const QImage picture(path);
    // A file older than the request wasn't made for it and stays, as does one that couldn't be
    // read as a picture.
    if (const QFileInfo file(path); !picture.isNull() && file.lastModified() >= asked)
        QFile::remove(path);
    return picture.convertToFormat(QImage::Format_RGB32);
}

// On X11, take runs before this returns. Otherwise the portal's answer calls it, with a null image
// when there are no results; the lambda holds copies of take and the time for that.
void platform::grabDesktop(QObject *receiver, const std::function<void(const QImage &desktop)> &take)
{
    if (seesWindows())
        return take(grabRect(desktopArea()));
    // File times can be coarser than the clock. Asked at 5.7 s, a file stamped 5.0 s still counts
    // as new, because the limit is 4.7 s.
    const QDateTime asked = QDateTime::currentDateTime().addSecs(-1);
    new PortalRequest(receiver, "org.freedesktop.portal.Screenshot", "Screenshot",
        { QString(), QVariantMap{ { "interactive", false } } }, [=](const QVariantMap *results) {
            take(results ? takePicture(QUrl(results->value("uri").toString()).toLocalFile(), asked) : QImage());
        });
}

QRect platform::placeOfScreen(const QScreen *screen, const QSize &desktop)
{
    if (seesWindows())
        return screenArea(screen);
    // The desktop's picture has one scale for all screens.
    const QRect all = screen->virtualGeometry(), part = screen->geometry().translated(-all.topLeft());
    // With screens spanning 3840x1080 and a picture of 7680x2160, both factors are 2: a screen of
    // 1920x1080 at 1920,0 is found at 3840,0 with 3840x2160. Moving by the common corner first
    // keeps positions from being negative when a screen lies left of the main one.
    const qreal x = qreal(desktop.width()) / all.width(), y = qreal(desktop.height()) / all.height();
    return QRectF(part.x() * x, part.y() * y, part.width() * x, part.height() * y).toRect();
}

// The position is the picture's corner, not the point that clicks: a pointer at 500,400 with its
// hot spot at 4,4 gives 496,396. When the image is null, topLeft is left unchanged.
QImage platform::cursorImage(QPoint *topLeft)
{
    if (!seesWindows())
        return QImage();
    xcb_connection_t *connection = QX11Info::connection();
    // The server answers nothing else before it was asked for its version.
    const XcbReply<xcb_xfixes_query_version_reply_t> version(
        xcb_xfixes_query_version_reply(connection, xcb_xfixes_query_version(connection, 1, 0), nullptr), std::free);
    if (!version)
        return QImage();
    const XcbReply<xcb_xfixes_get_cursor_image_reply_t> cursor(
        xcb_xfixes_get_cursor_image_reply(connection, xcb_xfixes_get_cursor_image(connection), nullptr), std::free);
    if (!cursor)
        return QImage();
    *topLeft = QPoint(cursor->x - cursor->xhot, cursor->y - cursor->yhot);
    // The copy is needed because the reply owns the pixels and is freed on return.
    return QImage(reinterpret_cast<const uchar *>(xcb_xfixes_get_cursor_image_cursor_image(cursor.get())),
        cursor->width, cursor->height, QImage::Format_ARGB32_Premultiplied)
        .copy();
}
