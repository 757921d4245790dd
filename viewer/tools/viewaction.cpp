#include "viewer/tools/viewaction.h"

ViewAction::ViewAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent)
    : QToolBar(parent)
    , host(host)
    , undoStack(undoStack)
{
}

#include "moc_viewaction.cpp"
