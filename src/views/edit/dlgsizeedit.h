// Edits the size and the unit of one crop preset.
#pragma once

#include <QDialog>

#include <memory>

struct CropSize;

namespace Ui {
class DlgSizeEdit;
}

class DlgSizeEdit : public QDialog {
    Q_OBJECT

public:
    explicit DlgSizeEdit(QWidget *parent = nullptr);
    ~DlgSizeEdit() override;

    // Runs the dialog. True when the user confirmed; only then is the preset changed.
    bool editSize(CropSize &size);

private:
    void onUnitChanged();

    std::unique_ptr<Ui::DlgSizeEdit> ui;
};
