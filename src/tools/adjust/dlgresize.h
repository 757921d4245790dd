// Gives the shown picture another number of pixels, or only another canvas: one form in two modes. The new size
// stands in the boxes for pixels, into which all other ways to state it write. GUI thread.
#pragma once

#include "image/bitmap.h"
#include "tools/adjust/presetdialog.h"

#include <functional>
#include <memory>

class QDoubleSpinBox;
struct ResizeState;

namespace Ui {
class DlgResizeClass;
}

class DlgResize : public PresetDialog {
    Q_OBJECT

public:
    enum Purpose { Picture, Canvas };

    DlgResize(QWidget *parent, Purpose purpose);
    ~DlgResize() override;

    bool exec(BitmapViewProcess &edited) override;

    // The file with the drawing that is shown as it was loaded, to be drawn anew.
    QString drawing;
    int drawingPage = 0;

private:
    // Ways to state the size. One that the user has just used is not written again.
    enum Source { None, Percentages, Longest, Shortest, Megapixels, Print };

    void showCanvasForm(bool offerAlpha);
    void connectFields();
    void onEdit(QWidget *control, Source source, const std::function<void()> &reaction);
    void showModeFields();
    bool applySize();

    int followingHeight(double width) const;
    int followingWidth(double height) const;
    void setPixels(double width, double height);
    void takePercentages();
    void takeLongestSide();
    void takeShortestSide();
    void takeMegapixels();
    void takePrintSize();
    void takePrintSide(QDoubleSpinBox *edited, QDoubleSpinBox *other, double ratio);
    void keepRatio();
    void showDerived(Source source);
    void showPrintSize();

    double dotsPerInch() const;
    // The length that 1 stands for in the chosen unit, along a side of that many pixels.
    double inchesPerPrintUnit(int side) const;

    ResizeState currentState() const;
    void applyState(const ResizeState &state);
    void showDefaults();
    QByteArray currentValues() const override;
    void onPreset(int index) override;

    std::unique_ptr<Ui::DlgResizeClass> ui;
    const bool canvas;
    Bitmap drawnPicture;
    QSize imageSize;
    double imageDpi = 72;
    // Boxes are being written, not edited.
    bool updating = false;
};
