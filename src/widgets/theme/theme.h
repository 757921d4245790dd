// The look of the interface, the setting "Start/style". GUI thread.
#pragma once

#include "core/themevalue.h"

#include <QString>

// What the main window does at start: the stored theme, then its icons.
void applyStoredTheme();

// Style, palette and style sheet of the application. False, and no change, for Theme::Custom.
bool applyTheme(int theme);
// The colours of the viewer and browser settings follow the theme again, also those that the user chose.
void applyThemeColors();
// The user's "style_sheet.qss" in that folder; false when there is none.
bool applyStyleSheet(const QString &folder);
// The sheet that makes the theme "Custom", with icons and colours that suit it.
void applyCustomSheet(const QString &sheet);
void setThemeIconPaths();

int currentTheme();
bool isDarkInterface();
