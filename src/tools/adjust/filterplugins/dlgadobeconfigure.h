// The folders in which filter modules are looked for. GUI thread.
#pragma once

#include <QDialog>

#include <memory>

namespace Ui {
class DlgAdobeConfigure;
}

class DlgAdobeConfigure : public QDialog {
    Q_OBJECT

public:
    explicit DlgAdobeConfigure(QWidget *parent);
    ~DlgAdobeConfigure() override;

    static QStringList folders();
    // True when the folders were changed or confirmed.
    int exec() override;

private:
    void onAdd();

    std::unique_ptr<Ui::DlgAdobeConfigure> ui;
};
