// The batch scripts of old versions: one command on each line, with words of their own. Read only.
#pragma once

#include "tools/convert/scripts/scriptxml.h"

// False, with the script unchanged, when the file can't be read or holds no command that is known.
bool readTextScript(const QString &path, const ActionRegistry &registry, Script *script);
