// Files and pictures on the clipboard, in the forms that file managers understand. GUI thread.
#pragma once

#include <QStringList>

namespace platform {

enum DropEffect { noFiles = 0, copyFiles = 1, moveFiles = 2 };

void setClipboardFiles(const QStringList &paths, bool cut);

// A DropEffect.
int clipboardDropEffect();

// At exit: lets a picture of ours on the clipboard outlive the program.
void keepClipboardImage();

} // namespace platform
