/*
 * Registers one key combination with the system and watches the application's native events for
 * it. setShortcut() gives up the earlier key before it takes the new one, and the filter compares
 * each hot key event with the current combination.
 */
#include "app/capture/qxtglobalshortcut.h"

#include "platform/hotkeys.h"

#include <QDebug>
#include <QPointer>

static quint32 modifiersOf(int combination)
{
    using namespace platform;
    return (combination & Qt::ALT ? hotKeyAlt : 0u) | (combination & Qt::CTRL ? hotKeyControl : 0u)
        | (combination & Qt::SHIFT ? hotKeyShift : 0u) | (combination & Qt::META ? hotKeyMeta : 0u);
}

static quint32 keyOf(int combination)
{
    return platform::virtualKeyOf(combination & ~(Qt::ALT | Qt::CTRL | Qt::SHIFT | Qt::META));
}

// The same combination always gives the same number, so unregister() can work it out again. The
// modifiers sit above the low eight bits: modifiers 2 with key 0x70 give 0x270.
static int idOf(int combination)
{
    return int(modifiersOf(combination) << 8 | keyOf(combination));
}

QxtGlobalShortcut::QxtGlobalShortcut(const QKeySequence &shortcut, QObject *parent)
    : QObject(parent)
{
    qApp->installNativeEventFilter(this);
    // Who belongs to the application object outlives its connection to the display.
    connect(qApp, &QCoreApplication::aboutToQuit, this, &QxtGlobalShortcut::unregister);
    setShortcut(shortcut);
}

QxtGlobalShortcut::~QxtGlobalShortcut()
{
    unregister();
}

bool QxtGlobalShortcut::setShortcut(const QKeySequence &shortcut)
{
    unregister();
    combination = shortcut.isEmpty() ? 0 : shortcut[0];
    // The refusal may come after the object is gone, hence the guarded pointer in the callback.
    registered = platform::registerHotKey(
        idOf(combination), modifiersOf(combination), keyOf(combination), [alive = QPointer<QxtGlobalShortcut>(this)] {
            if (alive)
                emit alive->refused();
        });
    if (!registered)
        qWarning() << "QxtGlobalShortcut failed to register:" << QKeySequence(combination).toString();
    return registered;
}

void QxtGlobalShortcut::unregister()
{
    if (combination && !(registered && platform::unregisterHotKey(idOf(combination))))
        qWarning() << "QxtGlobalShortcut failed to unregister:" << QKeySequence(combination).toString();
    // Zero makes a second call do nothing, as when the destructor follows aboutToQuit.
    combination = 0;
    registered = false;
}

bool QxtGlobalShortcut::nativeEventFilter(const QByteArray &eventType, void *message, long *)
{
    quint32 key, modifiers;
    // Several shortcuts may be installed, and each sees the others' events, so key and modifiers
    // must both match. While disabled, the key stays registered but its presses send no signal.
    if (registered && enabled && platform::hotKeyFromEvent(eventType, message, &key, &modifiers)
        && key == keyOf(combination) && modifiers == modifiersOf(combination))
        emit activated();
    // Lets the event go on to other filters and to Qt.
    return false;
}

#include "moc_qxtglobalshortcut.cpp"
