// The adjustments that need no more than a few numbers: each is one row of a table, which names the options of
// the batch action, what is stored as a preset, and the operation.
#pragma once

class DlgProcess;
class QWidget;

enum class Adjustment {
    AutoCrop,
    Offset,
    OldCamera,
    ShadowHighlight,
    Vignetting,
    WhiteBalance,
    Posterize,
    Sepia,
    Solarize,
};

// The caller runs and deletes the dialog.
DlgProcess *createAdjustmentDialog(QWidget *parent, Adjustment adjustment);
