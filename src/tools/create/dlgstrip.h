// The dialog that joins pictures into one new picture. Serves one command.
#pragma once

#include "image/picturesource.h"

#include <QDialog>

#include <memory>

namespace Ui {
class DlgStrip;
}

class DlgStrip : public QDialog {
    Q_OBJECT

public:
    explicit DlgStrip(QWidget *parent);
    ~DlgStrip() override;

    // See runStripDialog().
    Bitmap run(const PictureSources &pictures);

private:
    void connectControls();
    int mode() const;
    void setMode(int mode);
    void showUnit(int unit);
    Bitmap joinImages();
    void onMode();
    void fitPerRow();
    void onUnit(int unit);

    std::unique_ptr<Ui::DlgStrip> ui;
    int shownUnit = 0;
    bool perRowChosen = false; // else as many as make the result a square
};

// Without pictures the user fills the dialog's own list. Null when nothing was joined.
Bitmap runStripDialog(DlgStrip *dialog, const PictureSources &pictures);
// "Strip 1", "Strip 2" ...
QString nextStripName();
