// The text tool.
#pragma once

#include "viewer/tools/viewaction.h"

class ViewTextAction : public ViewAction {
public:
    ViewTextAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);
};
