#include "views/edit/bitmapviewprocess.h"

#include "views/edit/bitmapprocessbase.h"
#include "views/picture/mybitmapview.h"
#include "widgets/cursorscope.h"

BitmapViewProcess::BitmapViewProcess(MyBitmapView *view, BitmapUndoStack *stack)
    : editedView(view)
    , snapshot(stack)
    , firstImage(view->bitmap())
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
    while (undoStep()) {}
    // The undo limit may have dropped the first steps.
    applyBitmapToView(editedView, firstImage);
    editedView = nullptr;
}
