// Between a script's output settings and those of a run. Any thread.
#pragma once

#include "tools/convert/engine/convertsettings.h"
#include "tools/convert/scripts/scriptxml.h"

// What is absent is off. False when the format is none that can be written here.
bool applyScriptOutput(const ScriptOutput &script, ConvertSettings *settings);

// Scripts from Windows separate folders by "\", which here only escapes.
QString portableNameTemplate(const QString &text);
// With the value of the first "%VARIABLE%" in its place.
QString expandFolderVariable(QString folder);
