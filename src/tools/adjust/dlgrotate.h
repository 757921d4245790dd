// Turns the shown picture by any angle. GUI thread.
#pragma once

#include "tools/adjust/editdialog.h"
#include "views/edit/bitmapprocesses.h"

namespace Ui {
class DlgRotate;
}

class BitmapProcessRotate : public LibraryProcess {
public:
    double angle = 0; // degrees, clockwise
    bool smooth = false;
    bool crop = false; // to what has no empty corners
    QColor color;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) override;
};

class DlgRotate : public EditDialog {
    Q_OBJECT

public:
    explicit DlgRotate(QWidget *parent);
    ~DlgRotate() override;

    bool exec(BitmapViewProcess &edited) override;

protected:
    void showPreview() override;
    // Turning the wheel anywhere turns the picture.
    void wheelEvent(QWheelEvent *event) override;

private:
    std::unique_ptr<BitmapProcessRotate> createProcess() const;

    std::unique_ptr<Ui::DlgRotate> ui;
};
