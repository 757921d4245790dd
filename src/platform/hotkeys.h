// Key combinations that reach the program while another one has the focus. GUI thread.
#pragma once

#include <QByteArray>

#include <functional>

namespace platform {

enum HotKeyModifier : quint32 { hotKeyAlt = 1, hotKeyControl = 2, hotKeyShift = 4, hotKeyMeta = 8 };

// The number by which the functions below know a Qt::Key; 0 when it can't be a hot key.
quint32 virtualKeyOf(int qtKey);

// Whether the desktop lets programs have any.
bool takesHotKeys();
// False when anybody, this program too, holds the combination or the id, and where keys can't be taken. Some desktops
// ask the user, who may choose another combination; `refused` tells when he wants none.
bool registerHotKey(int id, quint32 modifiers, quint32 virtualKey, const std::function<void()> &refused);
bool unregisterHotKey(int id);

// For a native event filter: whether the event is the press of a registered combination, and of which.
bool hotKeyFromEvent(const QByteArray &eventType, void *message, quint32 *virtualKey, quint32 *modifiers);

} // namespace platform
