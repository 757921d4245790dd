// The spotlight tool.
#pragma once

#include "viewer/tools/viewaction.h"

class ViewSpotlightAction : public ViewAction {
public:
    ViewSpotlightAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);
};
