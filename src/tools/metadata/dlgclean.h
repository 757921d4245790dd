// Asks which metadata to remove from pictures; it removes nothing itself. Made for one call of exec().
#pragma once

#include <QDialog>

#include <memory>

namespace Ui {
class DlgCleanClass;
}

class DlgClean : public QDialog {
    Q_OBJECT

public:
    explicit DlgClean(QWidget *parent = nullptr);
    ~DlgClean() override;

    // ZOV_CLEAN_... bits, or 0 after Cancel. The viewer is not offered what only a file can lose.
    int exec(bool browserMode);

private:
    using QDialog::exec;

    std::unique_ptr<Ui::DlgCleanClass> ui;
};
