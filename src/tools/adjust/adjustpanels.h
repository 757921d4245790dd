// The adjustments of tones, colours and margins. Those that need no more than a few numbers are rows of a table,
// which name the options, what is stored as a preset, and the operation.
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
    Conbright,
    EnhanceColors,
    Curves,
    Levels,
    Film,
};

// The caller runs and deletes the dialog.
DlgProcess *createAdjustmentDialog(QWidget *parent, Adjustment adjustment);
