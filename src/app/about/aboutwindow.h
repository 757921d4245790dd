// The two frames of AboutWidget: a tab page and a modal dialog.
#pragma once

#include "widgets/abstractwindow.h"

class AboutWindow : public AbstractWindow {
    Q_OBJECT

public:
    explicit AboutWindow(QWidget *parent);

    QMenuBar *menuBar() const override { return nullptr; }
    QList<QToolBar *> toolBars() const override { return {}; }
    QIcon icon() const override;
    QString title() const override { return tr("About"); }
    QString currentFilename() const override { return {}; }
    void changeVisibility(bool) override {}
    void setFullScreenMode(bool) override {}
};

void showAboutDialog(QWidget *parent);
