// All batch actions, in the order of the menus: by their translated names. Made on the GUI thread, once
// for each window or run that needs it; whoever holds a pointer to an action must go before it. A dialog that offers
// one action's options finds the action here and asks it for its panel.
#pragma once

#include "tools/actions/processbase.h"

class ActionRegistry {
public:
    ActionRegistry();
    ~ActionRegistry();
    Q_DISABLE_COPY(ActionRegistry)

    const QList<ProcessBase *> &actions() const { return processList; }

    // Null for a name that belongs to no action.
    ProcessBase *findByScriptName(const QString &name) const;

private:
    QList<ProcessBase *> processList;
};

bool actionNameLess(const ProcessBase *first, const ProcessBase *second);

// For the user's eyes.
QString actionTitle(const ProcessBase *process);
QString categoryTitle(int category);
// As an XML element: "Oil_painting_2".
QString scriptName(const ProcessBase *process);
