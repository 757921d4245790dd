// Batch scripts (".lbs"): a list of steps with their parameters, the output settings, and the
// options of the output formats. Reading takes hostile files: deep nesting ends the reading, and
// what is unknown is left out and named. Any thread.
#pragma once

#include "tools/actions/processbase.h"

class ActionRegistry;
class QIODevice;

// What a script holds beside its steps.
struct ScriptOutput {
    QList<ScriptEntry> formats; // by their names in capitals
    ProcessParams output;       // where the results go and how they are called
    ProcessParams options;      // what happens to existing files, dates, originals ...
};

struct Script {
    QString name;
    QList<ProcessEntry> actions;
    ScriptOutput output;
    QStringList unknownSteps; // by their names; the actions lack them
};

// Opens the device. False when not all could be written.
bool writeScript(QIODevice *device, const QString &name, const QList<ScriptEntry> &actions, const ScriptOutput &output);
// False, with the script unchanged, when this is none. The device need not be open.
bool readScriptDevice(QIODevice *device, const ActionRegistry &registry, Script *script);
// Also takes the text form of old versions, see scripttext.h.
bool loadScript(const QString &path, const ActionRegistry &registry, Script *script);
