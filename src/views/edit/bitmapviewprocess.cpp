#include "views/edit/bitmapviewprocess.h"

#include "views/edit/bitmapprocessbase.h"
#include "views/picture/mybitmapview.h"
#include "widgets/cursorscope.h"

BitmapViewProcess::BitmapViewProcess(MyBitmapView *view, BitmapUndoStack *stack)
    : editedView(view)
    , snapshot(stack)
    , firstImage(view->bitmap())
    , firstSelection(view->selectionRect())
{
}

MyBitmapView *BitmapViewProcess::view() const
{
    return editedView;
}

BitmapViewProcess::~BitmapViewProcess()
{
    BitmapViewProcess::commit();
}

bool BitmapViewProcess::apply(BitmapProcessBase &process)
{
    if (!editedView)
        return false;
    process.bitmap = startImage();
    const CursorScope cursor(Qt::WaitCursor);
    return editedView->applyProcess(&process);
}

void BitmapViewProcess::commitStep()
{
    if (!editedView || !pushBitmapUndoCommand(snapshot))
        return;
    ++ownSteps;
    snapshot.before = editedView->bitmap();
}

bool BitmapViewProcess::undoStep()
{
    if (!editedView || !ownSteps || !snapshot.stack->canUndo())
        return false;
    --ownSteps;
    snapshot.stack->undo();
    snapshot.before = editedView->bitmap();
    return true;
}

void BitmapViewProcess::commit()
{
    commitStep();
    editedView = nullptr;
}

void BitmapViewProcess::cancel()
{
    if (!editedView)
        return;
    // Nobody wants to redo what was cancelled, so the steps go. An obsolete one is removed instead of undone.
    for (QUndoStack *stack = snapshot.stack; ownSteps && stack->canUndo(); --ownSteps) {
        const_cast<QUndoCommand *>(stack->command(stack->index() - 1))->setObsolete(true);
        stack->undo();
    }
    applyBitmapToView(editedView, firstImage);
    // A preview of another size has dropped it.
    editedView->setSelection(firstSelection);
    editedView = nullptr;
}
