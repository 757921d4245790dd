// A modal dialog or a menu is about the picture, the selection or the tab behind it, and the command that
// opened it expects them to be there afterwards. What the user didn't cause has to wait. GUI thread.
#pragma once

#include <functional>

class QObject;

bool isDialogOrMenuOpen();

// From the event loop, as soon as none is open. Never, if the context goes first.
void afterDialogsAndMenus(QObject *context, const std::function<void()> &work);
