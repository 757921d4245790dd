// The crop tool: its fields and the view's selection follow each other.
#pragma once

#include "viewer/tools/viewaction.h"
#include "views/edit/cropsize.h"
#include "views/picture/viewselection.h"

class Bitmap;
class BitmapViewProcess;
class QComboBox;

class ViewCropAction : public ViewAction {
    Q_OBJECT

public:
    ViewCropAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);
    ~ViewCropAction() override;

    void apply() override;
    void cancel() override;

signals:
    void saveRequested(const Bitmap &bitmap, bool saveAs, bool next);

private:
    enum Entry { FreeEntry, FixedRatioEntry, FirstPresetEntry };

    void addSelectionFields();
    void addCommands();
    void loadPresets();
    void chooseFirstEntry();
    const CropSize *chosenPreset() const;
    void applyPreset(const CropSize &preset);

    // These change the controls alone, without telling the view.
    void showEntry(int entry);
    void showSize(const QSize &size);
    void showSelection();
    QSize typedSize() const;

    void onChoiceChanged(int entry);
    void onSpinChanged(const QSpinBox *changed);
    void onSpinPosChanged();
    void onSelectionChanged();
    void onSwap();
    void onCenter();
    void onEdit();
    void onPhotoLoaded();
    void requestSave(bool saveAs);

    const SelectionRule ruleBefore; // the later selections are not the tool's
    bool updating = false;          // the tool itself is changing the selection
    // What the last photo had, and the next one gets
    QRect lastFrame;
    int lastEntry = FreeEntry;
    bool isTurned = false; // the frame has lain across a photo, and no longer turns with them
    QComboBox *ratioChoice;
    QSpinBox *widthSpin, *heightSpin, *xSpin, *ySpin;
    QPushButton *cropButton, *saveAsButton, *saveNextButton;
    QList<CropSize> presets; // the visible ones
};

// Crops the edit's view to its selection, in one undo step.
void cropToSelection(BitmapViewProcess &edit);
