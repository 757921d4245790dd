// How edits of a shown image are undone: every step keeps the whole image before and after it.
// The images are shared, so recording, undoing and redoing copy no pixels. GUI thread.
#pragma once

#include "image/bitmap.h"

#include <QUndoStack>

class MyBitmapView;

class BitmapUndoStack : public QUndoStack {
public:
    using QUndoStack::QUndoStack;

    // Whether the picture shows something else than at first, also by steps beyond the limit.
    bool hasNewContent() const;

    MyBitmapView *view = nullptr; // that its steps act on
    bool keepsContent = false;    // the step that comes, as a turn does
};

// What the stack's view shows when an edit begins.
struct BitmapUndoSnapshot {
    explicit BitmapUndoSnapshot(BitmapUndoStack *stack);

    BitmapUndoStack *stack;
    Bitmap before;
    QRect selection;
};

// Shows the image, without an undo step.
void applyBitmapToView(MyBitmapView *view, const Bitmap &image);

// Records the way from the snapshot to what the view shows now. False, and no step, when that is
// still the same image.
bool pushBitmapUndoCommand(const BitmapUndoSnapshot &snapshot);
