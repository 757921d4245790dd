// The watermark tool.
#pragma once

#include "viewer/tools/viewaction.h"

class Bitmap;

class ViewWatermarkAction : public ViewAction {
public:
    ViewWatermarkAction(const Bitmap &watermark, MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);
};
