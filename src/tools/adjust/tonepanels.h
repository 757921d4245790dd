// The panels that show the picture's histogram: curves and levels.
#pragma once

#include "image/bitmap.h"
#include "tools/adjust/dlgprocesspanel.h"

class DlgConvertCurves;
class DlgConvertLevels;

class DlgCurvesPanel : public DlgProcessPanel {
public:
    explicit DlgCurvesPanel(DlgConvertCurves *curves);

    std::unique_ptr<BitmapProcessBase> createProcess() const override;
    QByteArray saveState() const override;
    bool restoreState(const QByteArray &state) override;
    void reset() override;
    void setBitmap(const Bitmap &image) override;

private:
    DlgConvertCurves *const curves;
};

class DlgLevelsPanel : public DlgProcessPanel {
public:
    explicit DlgLevelsPanel(DlgConvertLevels *levels);

    std::unique_ptr<BitmapProcessBase> createProcess() const override;
    QByteArray saveState() const override;
    bool restoreState(const QByteArray &state) override;
    void reset() override;
    void setBitmap(const Bitmap &image) override;

private:
    DlgConvertLevels *const levels;
    Bitmap picture; // of the histogram
};
