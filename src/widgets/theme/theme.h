// The look of the interface, the setting "Start/style". GUI thread.
#pragma once

#include <QString>

namespace Theme {
enum Id { Black = -3, Dark = -2, Light = -1, Default = 0, Custom = 1 };
}

// What the main window does at start: the stored theme, then its icons.
void applyStoredTheme();

// Style, palette and style sheet of the application. False, and no change, for Theme::Custom.
bool applyTheme(int theme);
// Resets the colours of the viewer and browser settings to those that suit the theme.
void applyThemeColors(int theme);
// The user's "style_sheet.qss" in that folder; false when there is none.
bool applyStyleSheet(const QString &folder);
// The sheet that makes the theme "Custom", with icons and colours that suit it.
void applyCustomSheet(const QString &sheet);
void setThemeIconPaths();

int currentTheme();
bool isDarkInterface();
