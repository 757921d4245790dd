// The watermark tool: the user moves and resizes a second picture over the image.
#pragma once

#include "core/settingshelper.h"
#include "viewer/tools/viewaction.h"

class Bitmap;
class WatermarkObject;

class ViewWatermarkAction : public ViewAction {
    Q_OBJECT

public:
    // `drawing` is what readSvg() answers for a watermark from such a file.
    ViewWatermarkAction(Bitmap &watermark, const QByteArray &drawing, MyView *host, BitmapUndoStack *undoStack,
        QWidget *parent = nullptr);
    ~ViewWatermarkAction() override;

    bool hasResult() const override { return true; }
    void settle() override { onApply(); }

private:
    void onUpdate();
    void onApply();

    SettingsHelper settings{ "WatermarkAction" };
    WatermarkObject *watermarkObject;
    QSpinBox *opacitySpin;
};
