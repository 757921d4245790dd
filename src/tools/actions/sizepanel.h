// What the panels for a new picture size and a new canvas size have in common: presets, and width and
// height in a unit of the user's choice.
#pragma once

#include "tools/actions/fieldpanel.h"

#include <QStackedWidget>

// Batch scripts store these numbers.
enum SizeUnit { Pixels, Percent, Inches, Centimetres, Millimetres };

// The pixels that `length` stands for, at a side of `side` pixels. An unknown resolution counts as 72 dpi.
int lengthInPixels(double length, int unit, int side, int dpi);

// One length, with a number of its own for pixels, percent and the lengths on paper. Changing the unit
// converts nothing.
class SizeBox : public QStackedWidget {
    Q_OBJECT

public:
    SizeBox(int startPixels, QWidget *parent);

    void setUnit(int unit);
    // For pixels and lengths on paper.
    void setMinimumLength(int minimum);

    QSpinBox *pixels;
    QDoubleSpinBox *percent;
    QDoubleSpinBox *length;

signals:
    void changed();
};

class SizePanel : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertResizeClass)

protected:
    // Adds the presets. The sizes follow when the panel wants them.
    SizePanel();
    // Width, height and the rows of `more`.
    void addSizeRows(const QList<QPair<QLabel *, QWidget *>> &more = {});
    void placeUnitsBeside(QWidget *size);
    // A choice of preset is about to change the boxes.
    virtual void prepareForPreset() {}
    // Whatever the user changes makes the preset "Custom", unless it was the preset that did.
    void forgetPreset();

    QComboBox *presets;
    QComboBox *units;
    QLabel *widthLabel, *heightLabel;
    SizeBox *width, *height;

private:
    void onPreset(int index);

    bool presetIsAtWork = false;
};
