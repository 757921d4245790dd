// The options for another colour depth, in the batch action and in the viewer's dialog.
#pragma once

#include "tools/actions/fieldpanel.h"

class DlgConvertColors : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertColorsClass)

public:
    // Scripts store these numbers.
    enum Method { Binary, Colors, Greys, Rgb, Rgba };

    explicit DlgConvertColors(QWidget *parent = nullptr);

    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

private:
    Method method() const;
    QComboBox *countBox() const;
    void onMethodChanged();

    QList<QPair<QAbstractButton *, int>> methods;
    QLabel *ditherLabel;
    QComboBox *dither, *greyCounts, *colorCounts;
    QWidget *alphaRow;
    QSpinBox *alpha;
    QCheckBox *replaceAlpha;
    MyColorButton *background;
};

// The library's mode for the two parameters.
int depthModeOf(int method, int colorCount);
