// A batch as one line for the command-line converter Morphlet.
#pragma once

#include "tools/convert/scripts/scriptxml.h"

// Of the script, the format and its options count. Files whose names would end their argument are left out.
QString commandForMorphlet(
    const QList<ProcessEntry> &actions, const ScriptOutput &script, const QStringList &files, QStringList *leftOut);
