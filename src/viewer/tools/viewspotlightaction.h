// The spotlight tool: the rectangles that the user draws keep their pixels, the rest is dimmed.
// The view shows the result while the tool is open.
#pragma once

#include "image/bitmap.h"
#include "viewer/tools/viewaction.h"

#include <QTimer>

class BitmapProcessSpotlight;

class ViewSpotlightAction : public ViewAction {
    Q_OBJECT

public:
    ViewSpotlightAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);
    ~ViewSpotlightAction() override;

    void cancel() override;
    bool hasResult() const override;
    void settle() override;

private:
    QSpinBox *addSetting(const QString &label, int minimum, int value);
    void addResetButton(const QList<QSpinBox *> &spins);
    BitmapProcessSpotlight spotlight() const;
    bool showsPreview() const;
    void renderPreview();

    void onSelectionStarted();
    void onSelectionChangedEnd();
    void onRemove();
    void onApply();

    QPushButton *undoButton;
    QSpinBox *opacitySpin, *brightnessSpin, *blurSpin, *redSpin, *greenSpin, *blueSpin;
    QTimer renderTimer;
    QList<QRect> rects; // the finished ones
    QRect currentRect;
    Bitmap baseImage;
    Bitmap preview; // made from baseImage
};
