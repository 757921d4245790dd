// Sets the resolution that is stored with a picture; the pixels stay. GUI thread.
#pragma once

#include <QDialog>

#include <memory>

class Bitmap;

namespace Ui {
class DlgSetDpi;
}

class DlgSetDpi : public QDialog {
    Q_OBJECT

public:
    explicit DlgSetDpi(QWidget *parent);
    ~DlgSetDpi() override;

    using QDialog::exec;
    // True when the user accepted: the picture has the new resolution.
    bool exec(Bitmap &image);

private:
    void showPrintSize(const QSize &size);

    std::unique_ptr<Ui::DlgSetDpi> ui;
};
