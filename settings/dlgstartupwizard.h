// The questions of the very first start, asked before the settings store exists. GUI thread.
#pragma once

#include <QDialog>

class DlgStartupWizard : public QDialog {
public:
    explicit DlgStartupWizard(QWidget *parent);

    // Writes the chosen settings when the user accepts.
    void execAndApply();
};
