// The base of the viewer's in-place tools (crop, text, watermark, spotlight): a tool bar that the
// window puts above the image. A tool closes itself with deleteLater(). The window opens one only
// over a full image, and deletes it before the view and the undo stack. GUI thread.
#pragma once

#include <QToolBar>

class BitmapUndoStack;
class MyView;

class ViewAction : public QToolBar {
    Q_OBJECT

public:
    ViewAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);

    // The crop command was given while the tool is open.
    virtual void apply() {}
    // The window is about to show another image: take back what is only a preview.
    virtual void cancel() {}

signals:
    // The image was changed for good.
    void actionDone();

protected:
    MyView *const host;
    BitmapUndoStack *const undoStack;
};
