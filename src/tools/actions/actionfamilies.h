// Each family of actions is one file, which ends with the function that adds them to the registry.
#pragma once

#include "tools/actions/libraryaction.h"

using ActionList = QList<ProcessBase *>;

void addCanvas(ActionList &list);
void addColor(ActionList &list);
void addCurves(ActionList &list);
void addDepth(ActionList &list);
void addEffects(ActionList &list);
void addFrames(ActionList &list);
void addGeometry(ActionList &list);
void addLevels(ActionList &list);
void addLooks(ActionList &list);
void addMask(ActionList &list);
void addMetadata(ActionList &list);
void addQrCode(ActionList &list);
void addResize(ActionList &list);
void addRotate(ActionList &list);
void addSimpleActions(ActionList &list);
void addText(ActionList &list);
void addTone(ActionList &list);
void addWatermark(ActionList &list);

// The category is a property of the place in the menus, not of the class.
inline void addAction(ActionList &list, int category, ProcessBase *process)
{
    process->category = category;
    list.append(process);
}

template <size_t count>
void addTableActions(ActionList &list, const TableAction::Row (&rows)[count])
{
    for (const TableAction::Row &row : rows)
        addAction(list, row.category, new TableAction(row));
}
