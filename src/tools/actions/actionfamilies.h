// Each family of actions is one file, which ends with the function that adds them to the registry.
#pragma once

#include "tools/actions/processbase.h"

using ActionList = QList<ProcessBase *>;

void addSimpleActions(ActionList &list);

// The category is a property of the place in the menus, not of the class.
inline void addAction(ActionList &list, int category, ProcessBase *process)
{
    process->category = category;
    list.append(process);
}
