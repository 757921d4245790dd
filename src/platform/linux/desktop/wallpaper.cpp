#include "platform/wallpaper.h"

#include "platform/components.h"
#include "platform/linux/desktop/bus.h"

#include <QImage>
#include <QJsonArray>
#include <QJsonDocument>
#include <QProcess>
#include <QUrl>

#include <xcb/xcb.h>

#include <cstdlib>
#include <memory>

static const int patience = 5000;

static bool setByGsettings(const QString &schema, const QStringList &keys, const QString &value)
{
    bool done = false;
    for (const QString &key : keys)
        done |= platform::runProgram("gsettings", { "set", schema, key, value }, patience) == 0;
    platform::runProgram("gsettings", { "set", schema, "picture-options", "spanned" }, patience);
    return done;
}

static bool setInPlasma(const QString &picture)
{
    // As an array, since a JSON document can't be a mere text.
    const QByteArray path = QJsonDocument(QJsonArray{ picture }).toJson(QJsonDocument::Compact);
    const QString script = "desktops().forEach(function (desktop) {"
                           " desktop.wallpaperPlugin = 'org.kde.image';"
                           " desktop.currentConfigGroup = ['Wallpaper', 'org.kde.image', 'General'];"
                           " desktop.writeConfig('Image', 'file://' + encodeURI("
        + QString::fromUtf8(path) + "[0])); });";
    return platform::isAnswer(platform::callService(QDBusConnection::sessionBus(), "org.kde.plasmashell",
        "/PlasmaShell", "org.kde.PlasmaShell", "evaluateScript", { script }));
}

// Each screen and workspace has a property of its own.
static bool setInXfce(const QString &picture)
{
    QProcess list;
    list.start("xfconf-query", { "-c", "xfce4-desktop", "-l" });
    if (!list.waitForFinished(patience))
        return false;
    bool done = false;
    for (const QString &property : QString::fromUtf8(list.readAllStandardOutput()).split('\n')) {
        const bool isStyle = property.endsWith("/image-style");
        if (isStyle || property.endsWith("/last-image"))
            done |= platform::runProgram("xfconf-query",
                        { "-c", "xfce4-desktop", "-p", property, "-s", isStyle ? "6" : picture }, patience)
                == 0;
    }
    return done;
}

using Connection = std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t *)>;

static xcb_atom_t atom(xcb_connection_t *connection, const char *name)
{
    const auto cookie = xcb_intern_atom(connection, 0, uint16_t(strlen(name)), name);
    const std::unique_ptr<xcb_intern_atom_reply_t, void (*)(void *)> reply(
        xcb_intern_atom_reply(connection, cookie, nullptr), free);
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

static xcb_pixmap_t upload(xcb_connection_t *connection, const xcb_screen_t *screen, const QImage &image)
{
    const xcb_pixmap_t pixmap = xcb_generate_id(connection);
    const xcb_gcontext_t context = xcb_generate_id(connection);
    xcb_create_pixmap(
        connection, screen->root_depth, pixmap, screen->root, uint16_t(image.width()), uint16_t(image.height()));
    xcb_create_gc(connection, context, pixmap, 0, nullptr);
    const qint64 requestBytes = 4 * (qint64(xcb_get_maximum_request_length(connection)) - 8);
    const int rows = int(std::clamp<qint64>(requestBytes / image.bytesPerLine(), 1, image.height()));
    for (int y = 0; y < image.height(); y += rows) {
        const int count = qMin(rows, image.height() - y);
        xcb_put_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, pixmap, context, uint16_t(image.width()), uint16_t(count),
            0, int16_t(y), 0, screen->root_depth, uint32_t(count * image.bytesPerLine()), image.constScanLine(y));
    }
    xcb_free_gc(connection, context);
    return pixmap;
}

// For window managers without a desktop of their own. The pixmap must outlive this program, so it belongs to a
// connection that leaves it behind; whoever sets the next wallpaper frees it by the second property.
static bool setOnRootWindow(const QString &picture)
{
    int screenNumber = 0;
    const Connection connection(xcb_connect(nullptr, &screenNumber), xcb_disconnect);
    const QImage image = QImage(picture).convertToFormat(QImage::Format_RGB32);
    if (xcb_connection_has_error(connection.get()) || image.isNull())
        return false;
    xcb_screen_iterator_t screens = xcb_setup_roots_iterator(xcb_get_setup(connection.get()));
    for (; screenNumber > 0 && screens.rem > 1; --screenNumber)
        xcb_screen_next(&screens);
    const xcb_screen_t *screen = screens.data;
    if (screen->root_depth < 24)
        return false;

    const xcb_atom_t current = atom(connection.get(), "_XROOTPMAP_ID"),
                     owned = atom(connection.get(), "ESETROOT_PMAP_ID");
    const auto cookie = xcb_get_property(connection.get(), 0, screen->root, owned, XCB_ATOM_PIXMAP, 0, 1);
    const std::unique_ptr<xcb_get_property_reply_t, void (*)(void *)> before(
        xcb_get_property_reply(connection.get(), cookie, nullptr), free);

    const xcb_pixmap_t pixmap = upload(connection.get(), screen, image);
    for (xcb_atom_t property : { current, owned })
        xcb_change_property(
            connection.get(), XCB_PROP_MODE_REPLACE, screen->root, property, XCB_ATOM_PIXMAP, 32, 1, &pixmap);
    if (before && before->type == XCB_ATOM_PIXMAP && xcb_get_property_value_length(before.get()) == 4)
        xcb_kill_client(connection.get(), *static_cast<const uint32_t *>(xcb_get_property_value(before.get())));
    xcb_change_window_attributes(connection.get(), screen->root, XCB_CW_BACK_PIXMAP, &pixmap);
    xcb_clear_area(connection.get(), 0, screen->root, 0, 0, 0, 0);
    xcb_set_close_down_mode(connection.get(), XCB_CLOSE_DOWN_RETAIN_PERMANENT);
    // The answer tells that the server has done all this.
    const std::unique_ptr<xcb_get_input_focus_reply_t, void (*)(void *)> last(
        xcb_get_input_focus_reply(connection.get(), xcb_get_input_focus(connection.get()), nullptr), free);
    return last != nullptr;
}

bool platform::setWallpaper(const QString &picture)
{
    const QString desktop = qEnvironmentVariable("XDG_CURRENT_DESKTOP").toLower();
    const QString address = QString::fromLatin1(QUrl::fromLocalFile(picture).toEncoded());
    if (desktop.contains("cinnamon"))
        return setByGsettings("org.cinnamon.desktop.background", { "picture-uri" }, address);
    if (desktop.contains("mate"))
        return setByGsettings("org.mate.background", { "picture-filename" }, picture);
    if (desktop.contains("gnome") || desktop.contains("unity"))
        return setByGsettings("org.gnome.desktop.background", { "picture-uri", "picture-uri-dark" }, address);
    if (desktop.contains("kde"))
        return setInPlasma(picture);
    if (desktop.contains("xfce"))
        return setInXfce(picture);
    if (!qEnvironmentVariableIsEmpty("SWAYSOCK"))
        return runProgram("swaymsg", { "output", "*", "background", '"' + picture + '"', "fill" }, patience) == 0;
    // Nobody sees the X server's root window on a Wayland desktop.
    return qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") && setOnRootWindow(picture);
}
