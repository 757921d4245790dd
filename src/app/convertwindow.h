// The batch window as a tab.
#pragma once

#include "widgets/abstractwindow.h"

class DlgConvert;

class ConvertWindow : public AbstractWindow {
    Q_OBJECT

public:
    explicit ConvertWindow(QWidget *parent);

    DlgConvert *converter() const { return batch; }

    QMenuBar *menuBar() const override { return nullptr; }
    QList<QToolBar *> toolBars() const override { return {}; }
    QIcon icon() const override;
    QString title() const override { return windowTitle(); }
    QString currentFilename() const override { return {}; }
    void changeVisibility(bool) override {}
    void setFullScreenMode(bool) override {}

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    DlgConvert *batch;
};
