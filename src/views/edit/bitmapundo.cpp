#include "views/edit/bitmapundo.h"

#include "views/edit/bitmapprocesses.h"
#include "views/picture/mybitmapview.h"

namespace {

class BitmapUndoCommand : public QUndoCommand {
public:
    explicit BitmapUndoCommand(const BitmapUndoSnapshot &snapshot)
        : startsWithNewContent(snapshot.stack->hasNewContent())
        , endsWithNewContent(startsWithNewContent || !snapshot.stack->keepsContent)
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

    const bool startsWithNewContent;
    const bool endsWithNewContent;

private:
    const QRect selection;
    MyBitmapView *const view;
    const Bitmap before;
    const Bitmap after;
};

} // namespace

bool BitmapUndoStack::hasNewContent() const
{
    const auto *last = static_cast<const BitmapUndoCommand *>(command(index() - 1)),
               *next = static_cast<const BitmapUndoCommand *>(command(index()));
    return last ? last->endsWithNewContent : next && next->startsWithNewContent;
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
