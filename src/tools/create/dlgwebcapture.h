// Asks which web page is to be captured, and how wide.
#pragma once

#include <QDialog>

#include <memory>

namespace Ui {
class DlgWebCaptureClass;
}

class DlgWebCapture : public QDialog {
public:
    explicit DlgWebCapture(QWidget *parent);
    ~DlgWebCapture() override;

    // False when the user cancels; then nothing is stored or changed.
    bool getUrlAndWidth(QString &url, int &width);

private:
    std::unique_ptr<Ui::DlgWebCaptureClass> ui;
};

bool runWebCaptureDialog(QWidget *parent, QString &url, int &width);
