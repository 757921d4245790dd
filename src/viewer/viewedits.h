// The edits of a viewer's image: the undo stack, whether there is something to save, the one-step
// operations and the open view tool. No edit starts on a reduced preview. A part of the window.
#pragma once

#include "core/unsavedwork.h"
#include "image/metadataedits.h"
#include "platform/logoutquestion.h"
#include "viewer/tools/viewaction.h"
#include "views/edit/bitmapprocesses.h"
#include "views/edit/bitmapundo.h"

#include <QPointer>

#include <optional>

class AbstractViewWindow;
class EditDialog;
class MetadataDialog;

class ViewEdits : public QObject {
    Q_OBJECT

public:
    explicit ViewEdits(AbstractViewWindow *window);
    ~ViewEdits() override;

    BitmapUndoStack *undoStack() { return &stack; }
    bool isModified() const { return unsavedWithoutStep || !stack.isClean(); }
    // Also what stands in an open tool, and becomes an edit when that is settled.
    bool hasUnsavedWork() const;
    // Nothing was done to the image since it was loaded, not even something saved or undone.
    bool isPristine() const { return !changedWithoutStep && stack.count() == 0; }
    // Also after a save, which leaves the metadata of the view as they were loaded.
    bool hasNewPixels() const { return stack.canUndo() || (stack.count() && stack.count() == stack.undoLimit()); }
    // For changes that have no undo step.
    void markModified();
    void markSaved();
    // Another image is coming, and the edits are no longer wanted.
    void reset();

    // One undo step each, limited to the selection where the operation can be.
    void apply(BitmapProcessBase &process);
    void apply(const ZovBitmapProcess::Function &function);
    void rotate(int degrees);
    void flip(bool vertically);
    void clearSelectedArea();
    void removeRedEyes();
    void deskew();

    // Takes the dialog, which has not run yet.
    void adjust(EditDialog *dialog);
    void removeBackground();
    void draw();
    void editPalette();
    void setResolution();
    void cleanMetadata();
    // Takes the dialog, which has not run yet.
    void editMetadata(MetadataDialog *editor);
    // In the picture on show; its file gets the change when the user saves.
    void changeMetadata(const MetadataEdits::Change &change);
    void editComment();
    void countColors();

    ViewAction *tool() const { return currentTool; }
    void crop();
    void addText();
    void addSpotlight();
    void addWatermark();
    // Before another image is shown; the crop tool stays open for it.
    void cancelTool();
    // Before the image is saved.
    void settleTool();
    void closeTool();

signals:
    void modifiedChanged();

private:
    bool prepareImage();
    // As one undo step.
    void replaceImage(const Bitmap &image);
    bool canOpenTool();
    void openTool(ViewAction *tool);
    void updateLogoutQuestion();

    AbstractViewWindow *const window;
    BitmapUndoStack stack;
    bool changedWithoutStep = false;
    bool unsavedWithoutStep = false;
    QPointer<ViewAction> currentTool;
    const UnsavedWork unsavedWork{ [this] { return hasUnsavedWork(); } };
    std::optional<platform::LogoutQuestion> logoutQuestion;
};
