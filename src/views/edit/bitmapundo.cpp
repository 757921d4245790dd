#include "views/edit/bitmapundo.h"

#include "views/edit/bitmapprocesses.h"
#include "views/picture/mybitmapview.h"

namespace {

class BitmapUndoCommand : public QUndoCommand {
public:
    explicit BitmapUndoCommand(const BitmapUndoSnapshot &snapshot)
        : keepsContent(snapshot.stack->keepsContent)
        , selection(snapshot.selection)
        , view(snapshot.stack->view)
        , before(snapshot.before)
        , after(view->bitmap())
    {
    }

    void undo() override
    {
        applyBitmapToView(view, before);
        view->setSelection(selection);
    }

    void redo() override { applyBitmapToView(view, after); }

    const bool keepsContent;

private:
    const QRect selection;
    MyBitmapView *const view;
    const Bitmap before;
    const Bitmap after;
};

} // namespace

bool BitmapUndoStack::hasNewContent() const
{
    bool isNew = count() && count() == undoLimit();
    for (int i = 0; i < index(); ++i)
        isNew |= !static_cast<const BitmapUndoCommand *>(command(i))->keepsContent;
    return isNew;
}

BitmapUndoSnapshot::BitmapUndoSnapshot(BitmapUndoStack *stack)
    : stack(stack)
    , before(stack->view->bitmap())
    , selection(stack->view->selectionRect())
{
}

void applyBitmapToView(MyBitmapView *view, const Bitmap &image)
{
    BitmapProcessCopy copy;
    copy.bitmap = image;
    view->applyProcess(&copy);
}

bool pushBitmapUndoCommand(const BitmapUndoSnapshot &snapshot)
{
    if (snapshot.before == snapshot.stack->view->bitmap())
        return false;
    snapshot.stack->push(new BitmapUndoCommand(snapshot));
    return true;
}
