// The program's pictures, as resources/icons/icons.txt lists them. They appear under
// ":/lumora/Resources/" and "ICONS:"; the light ones are there from the start. GUI thread.
#pragma once

#include <QIcon>

void useIconTheme(bool dark);

// The icon "ICONS:" + fileName. It reads its picture only when it is first drawn, is sharp in
// menus and on tool bars of any size, and follows the theme. Null when there is no such picture.
QIcon namedIcon(const QString &fileName);
