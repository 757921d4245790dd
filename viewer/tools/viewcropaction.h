// The crop tool.
#pragma once

#include "viewer/tools/viewaction.h"

class Bitmap;
class BitmapViewProcess;

class ViewCropAction : public ViewAction {
    Q_OBJECT

public:
    ViewCropAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);

signals:
    void saveRequested(const Bitmap &bitmap, bool saveAs, bool next);
};

// Crops the edit's view to its selection, in one undo step.
void cropToSelection(BitmapViewProcess &edit);
