// The watermark tool: the user moves and resizes a second picture over the image.
#pragma once

#include "core/settingshelper.h"
#include "viewer/tools/viewaction.h"

class Bitmap;
class WatermarkObject;

class ViewWatermarkAction : public ViewAction {
    Q_OBJECT

public:
    ViewWatermarkAction(const Bitmap &watermark, MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);
    ~ViewWatermarkAction() override;

    void settle() override { onApply(); }

private:
    void onUpdate();
    void onApply();

    SettingsHelper settings{ "WatermarkAction" };
    WatermarkObject *watermarkObject;
    QSpinBox *opacitySpin;
};
