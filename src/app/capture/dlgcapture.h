// Asks what to capture, when, and what then becomes of the picture. Serves one command.
#pragma once

#include <QDialog>

#include <memory>

class FormBinder;
struct CaptureSettings;

namespace Ui {
class DlgCapture;
}

class DlgCapture : public QDialog {
    Q_OBJECT

public:
    // Starts from the latest choice. True on OK, which fills the record and remembers it.
    static bool exec(QWidget *parent, CaptureSettings &settings);

    void accept() override;

private:
    explicit DlgCapture(QWidget *parent);
    ~DlgCapture() override;

    void bind(FormBinder form, CaptureSettings &settings);

    std::unique_ptr<Ui::DlgCapture> ui;
};
