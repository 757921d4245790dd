// An edit in progress: a dialog or a view tool previews on the shown image until the user decides.
// Unless it is cancelled, what the view shows at the end becomes one undo step. GUI thread. When the
// view goes with its window under an open dialog, the edit is over.
#pragma once

#include "views/edit/bitmapundo.h"

#include <QPointer>

class BitmapProcessBase;

class BitmapViewProcess {
public:
    BitmapViewProcess(MyBitmapView *view, BitmapUndoStack *stack);
    virtual ~BitmapViewProcess();
    Q_DISABLE_COPY_MOVE(BitmapViewProcess)

    // Null once the edit is committed or cancelled, and when the view has gone.
    MyBitmapView *view() const;
    // Where previews start from: the image at the beginning, or after the last own step.
    const Bitmap &startImage() const { return snapshot.before; }

    // Shows the result of the operation on startImage(), under the wait cursor. False when it failed.
    bool apply(BitmapProcessBase &process);

    // A dialog's Apply button: records what is shown, and goes on from there.
    void commitStep();
    // False once the edit's own steps are all undone.
    bool undoStep();

    virtual void commit();
    // Back to the image at the beginning.
    virtual void cancel();

private:
    QPointer<MyBitmapView> editedView;
    BitmapUndoSnapshot snapshot;
    const Bitmap firstImage;
    const QRect firstSelection;
    // The stack's index says nothing here: it stands still once the stack is full.
    int ownSteps = 0;
};
