// For a file that can't be opened since its format is switched off.
#pragma once

#include <QString>

// What the user can do about it; empty for all other files.
QString rareFormatText(const QString &path);
