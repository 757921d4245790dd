/*
 * Registers key combinations for the whole desktop, by grabbing them from the X server or, where
 * seesWindows() is false, through the portal. Both kinds are held in one map under the caller's
 * id, which registering fills and unregistering empties. Incoming events are looked up in that map
 * and translated back into the virtual key and modifiers of the registration. One table ties Qt's
 * keys, virtual keys and X symbols together for all of this.
 */
#include "platform/hotkeys.h"

#include "platform/linux/desktop/portal.h"
#include "platform/linux/desktop/portalkeys.h"
#include "platform/screen.h"

#include <QMap>
#include <QVector>
#include <QX11Info>

#include <X11/XF86keysym.h>
#include <X11/keysym.h>
#include <memory>
#include <xcb/xcb_keysyms.h>
#include <xkbcommon/xkbcommon.h>

namespace {

// The second symbol is for a twin on the keypad; 0 means that there is none.
struct Key {
    int qtKey;
    quint32 virtualKey;
    xcb_keysym_t symbol, keypadSymbol = 0;
};

// The codes are those of the keyboard layout at the time of registering. A null portalKey tells
// that the key was grabbed and has to be released.
struct HotKey {
    quint32 modifiers, virtualKey;
    QVector<xcb_keycode_t> codes;
    std::shared_ptr<platform::PortalKey> portalKey; // instead of them, where the desktop hands out the keys
};

} // namespace

static QMap<int, HotKey> hotKeys;

// The server tells a combination with Caps Lock or Num Lock from the one without.
static const quint16 lockMasks[] = { 0, XCB_MOD_MASK_LOCK, XCB_MOD_MASK_2, XCB_MOD_MASK_LOCK | XCB_MOD_MASK_2 };

// Rows may share a virtual key, as Tab and Backtab do. codesOf gathers all of them, while
// portalName takes the first.
static QVector<Key> allKeys()
{
    QVector<Key> keys = {
        { Qt::Key_Escape, 0x1B, XK_Escape },
        { Qt::Key_Tab, 0x09, XK_Tab },
        { Qt::Key_Backtab, 0x09, XK_Tab },
        { Qt::Key_Backspace, 0x08, XK_BackSpace },
        { Qt::Key_Return, 0x0D, XK_Return, XK_KP_Enter },
        { Qt::Key_Enter, 0x0D, XK_Return, XK_KP_Enter },
        { Qt::Key_Insert, 0x2D, XK_Insert },
        { Qt::Key_Delete, 0x2E, XK_Delete },
        { Qt::Key_Pause, 0x13, XK_Pause },
        { Qt::Key_Print, 0x2A, XK_Print },
        { Qt::Key_Clear, 0x0C, XK_Clear },
        { Qt::Key_Home, 0x24, XK_Home },
        { Qt::Key_End, 0x23, XK_End },
        { Qt::Key_Left, 0x25, XK_Left },
        { Qt::Key_Up, 0x26, XK_Up },
        { Qt::Key_Right, 0x27, XK_Right },
        { Qt::Key_Down, 0x28, XK_Down },
        { Qt::Key_PageUp, 0x21, XK_Prior },
        { Qt::Key_PageDown, 0x22, XK_Next },
        { Qt::Key_Space, 0x20, XK_space },
        { Qt::Key_Asterisk, 0x6A, XK_asterisk, XK_KP_Multiply },
        { Qt::Key_Plus, 0x6B, XK_plus, XK_KP_Add },
        { Qt::Key_Comma, 0x6C, XK_comma, XK_KP_Separator },
        { Qt::Key_Minus, 0x6D, XK_minus, XK_KP_Subtract },
        { Qt::Key_Slash, 0x6F, XK_slash, XK_KP_Divide },
        { Qt::Key_VolumeMute, 0xAD, XF86XK_AudioMute },
        { Qt::Key_VolumeDown, 0xAE, XF86XK_AudioLowerVolume },
        { Qt::Key_VolumeUp, 0xAF, XF86XK_AudioRaiseVolume },
        { Qt::Key_MediaNext, 0xB0, XF86XK_AudioNext },
        { Qt::Key_MediaPrevious, 0xB1, XF86XK_AudioPrev },
        { Qt::Key_MediaStop, 0xB2, XF86XK_AudioStop },
        { Qt::Key_MediaPlay, 0xB3, XF86XK_AudioPlay },
    };
    // Relies on all three numberings running in step: the third letter is Qt::Key_C, 'C' and XK_c.
    const auto addRun = [&keys](int qtKey, quint32 virtualKey, xcb_keysym_t symbol, quint32 count) {
        for (quint32 i = 0; i < count; ++i)
            keys.append({ qtKey + int(i), virtualKey + i, symbol + i });
    };
    addRun(Qt::Key_F1, 0x70, XK_F1, 24);
    addRun(Qt::Key_0, '0', XK_0, 10);
    addRun(Qt::Key_A, 'A', XK_a, 26);
    return keys;
}

static QVector<xcb_keycode_t> codesOf(quint32 virtualKey)
{
    const std::unique_ptr<xcb_key_symbols_t, void (*)(xcb_key_symbols_t *)> layout(
        xcb_key_symbols_alloc(QX11Info::connection()), xcb_key_symbols_free);
    QVector<xcb_keycode_t> codes;
    for (const Key &key : allKeys()) {
        // Both keys are wanted, so that a combination with plus also works on the keypad.
        for (const xcb_keysym_t symbol : { key.symbol, key.keypadSymbol }) {
            if (key.virtualKey != virtualKey || !symbol)
                continue;
            // The list is allocated for the caller and ends with XCB_NO_SYMBOL. It is null when
            // the layout has no such key.
            xcb_keycode_t *found = xcb_key_symbols_get_keycode(layout.get(), symbol);
            for (const xcb_keycode_t *code = found; code && *code != XCB_NO_SYMBOL; ++code)
                codes.append(*code);
            free(found);
        }
    }
    return codes;
}

static quint16 maskOf(quint32 modifiers)
{
    using namespace platform;
    // Alt is taken for the first modifier of the server and Meta for the fourth. Control with
    // Shift gives 4 | 1 = 5.
    return (modifiers & hotKeyAlt ? XCB_MOD_MASK_1 : 0) | (modifiers & hotKeyControl ? XCB_MOD_MASK_CONTROL : 0)
        | (modifiers & hotKeyShift ? XCB_MOD_MASK_SHIFT : 0) | (modifiers & hotKeyMeta ? XCB_MOD_MASK_4 : 0);
}

// Grabs each code once for each state of the lock keys. After a refusal the grabs already made are
// still in place, so the caller has to release them.
static bool grab(const HotKey &key)
{
    xcb_connection_t *connection = QX11Info::connection();
    for (const xcb_keycode_t code : key.codes) {
        for (const quint16 locks : lockMasks) {
            const xcb_void_cookie_t request
                = xcb_grab_key_checked(connection, true, xcb_window_t(QX11Info::appRootWindow()),
                    maskOf(key.modifiers) | locks, code, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
            // Waits for the server's answer, so a combination that another program holds is
            // noticed here.
            if (xcb_generic_error_t *refusal = xcb_request_check(connection, request)) {
                free(refusal);
                return false;
            }
        }
    }
    return true;
}

// Also works on a key that was grabbed only in part: the server ignores the release of a
// combination that isn't held.
static void release(const HotKey &key)
{
    for (const xcb_keycode_t code : key.codes) {
        for (const quint16 locks : lockMasks)
            xcb_ungrab_key(
                QX11Info::connection(), code, xcb_window_t(QX11Info::appRootWindow()), maskOf(key.modifiers) | locks);
    }
    // Nothing here waits for an answer, so the requests have to be pushed out.
    xcb_flush(QX11Info::connection());
}

quint32 platform::virtualKeyOf(int qtKey)
{
    for (const Key &key : allKeys()) {
        if (key.qtKey == qtKey)
            return key.virtualKey;
    }
    // No row has the virtual key 0, and registerHotKey refuses it.
    return 0;
}

// As the portal writes it: "CTRL+SHIFT+Page_Up"
static QString portalName(quint32 modifiers, quint32 virtualKey)
{
    using namespace platform;
    const QVector<Key> keys = allKeys();
    const auto key = std::find_if(
        keys.begin(), keys.end(), [virtualKey](const Key &known) { return known.virtualKey == virtualKey; });
    // Stays empty for a virtual key that isn't in the table. Letters are named in lower case: Alt
    // with 'A' gives "ALT+a".
    char name[32] = "";
    if (key != keys.end())
        xkb_keysym_get_name(xkb_keysym_to_lower(key->symbol), name, sizeof name);
    return QString(modifiers & hotKeyControl ? "CTRL+" : "") + (modifiers & hotKeyAlt ? "ALT+" : "")
        + (modifiers & hotKeyShift ? "SHIFT+" : "") + (modifiers & hotKeyMeta ? "LOGO+" : "") + name;
}

bool platform::takesHotKeys()
{
    return seesWindows() || mayHavePortal("org.freedesktop.portal.GlobalShortcuts");
}

bool platform::registerHotKey(int id, quint32 modifiers, quint32 virtualKey, const std::function<void()> &refused)
{
    const auto isSame
        = [=](const HotKey &held) { return held.modifiers == modifiers && held.virtualKey == virtualKey; };
    // A combination may be held under one id only, as an event reports the combination and not the
    // id.
    if (!virtualKey || hotKeys.contains(id) || std::any_of(hotKeys.cbegin(), hotKeys.cend(), isSame) || !takesHotKeys())
        return false;
    if (!seesWindows()) {
        // Only this way makes use of `refused`; a grab that fails is told by the answer.
        const auto key = std::make_shared<PortalKey>(portalName(modifiers, virtualKey), refused);
        hotKeys.insert(id, { modifiers, virtualKey, {}, key });
        return true;
    }
    const HotKey key = { modifiers, virtualKey, codesOf(virtualKey), nullptr };
    // The current layout has no key for it, so there is nothing to grab.
    if (key.codes.isEmpty())
        return false;
    if (!grab(key)) {
        // Gives back what was grabbed before the refusal.
        release(key);
        return false;
    }
    hotKeys.insert(id, key);
    return true;
}

bool platform::unregisterHotKey(int id)
{
    if (!hotKeys.contains(id))
        return false;
    // For a portal key, dropping the map's reference is all that happens here; there are no grabs
    // to undo.
    if (const HotKey key = hotKeys.take(id); !key.portalKey)
        release(key);
    return true;
}

bool platform::hotKeyFromEvent(const QByteArray &eventType, void *message, quint32 *virtualKey, quint32 *modifiers)
{
    // Here the message is the address of the PortalKey. It is only compared, not read, so one that
    // is no longer registered simply finds no match.
    if (eventType == portalKeyEvent) {
        const auto isPressed = [message](const HotKey &key) { return key.portalKey.get() == message; };
        const auto pressed = std::find_if(hotKeys.cbegin(), hotKeys.cend(), isPressed);
        if (pressed == hotKeys.cend())
            return false;
        *virtualKey = pressed->virtualKey;
        *modifiers = pressed->modifiers;
        return true;
    }
    // The cast alone reads nothing; the fields are looked at only once the event type has proved
    // right.
    const auto *press = static_cast<const xcb_key_press_event_t *>(message);
    if (eventType != "xcb_generic_event_t" || (press->response_type & 0x7F) != XCB_KEY_PRESS)
        return false;
    // Drops the lock keys and mouse buttons from the state. Control with Num Lock arrives as 0x14,
    // and 0x14 & 0x4D leaves 0x04, the mask of Control alone.
    const quint16 held = press->state & maskOf(hotKeyAlt | hotKeyControl | hotKeyShift | hotKeyMeta);
    for (const HotKey &key : qAsConst(hotKeys)) {
        // The modifiers must be equal: with Shift held as well, a combination of Control alone
        // doesn't match.
        if (key.codes.contains(press->detail) && maskOf(key.modifiers) == held) {
            *virtualKey = key.virtualKey;
            *modifiers = key.modifiers;
            return true;
        }
    }
    return false;
}
