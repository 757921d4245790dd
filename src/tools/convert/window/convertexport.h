// A batch as one line for the command-line converter Morphlet.
#pragma once

#include "tools/convert/scripts/scriptxml.h"

// Only the format and its options count of the script. Files whose names would end their argument are left out.
QString commandForMorphlet(
    const QList<ProcessEntry> &actions, const ScriptOutput &script, const QStringList &files, QStringList *leftOut);
