// The editor of tone curves with its buttons, in the batch action and in the viewer's panel.
#pragma once

#include "tools/actions/dlgconvertpanel.h"

#include <QCoreApplication>

class CurvesView;
class QToolButton;

class DlgConvertCurves : public DlgConvertPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgCurves)

public:
    explicit DlgConvertCurves(QWidget *parent = nullptr);

    // It gives the tables, and takes the histogram of a picture.
    CurvesView *editor() const { return view; }
    // One curve for each colour, instead of one for all.
    void setColorMode(bool on);

    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

private:
    QToolButton *luminance, *allColors;
    CurvesView *view;
};
