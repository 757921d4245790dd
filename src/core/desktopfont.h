// Texts are written in the desktop's font, and grow with it, until the user chooses another one.
#pragma once

class QSettings;

// Earlier versions also stored the desktop's font of their first start. To be called before the records are loaded.
void forgetDesktopFont(QSettings &settings);
