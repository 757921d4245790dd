// Edits the list of crop presets. GUI thread.
#pragma once

#include "views/edit/cropsize.h"

#include <QDialog>

#include <memory>

namespace Ui {
class DlgCropSize;
}

class DlgCropSize : public QDialog {
    Q_OBJECT

public:
    explicit DlgCropSize(QWidget *parent = nullptr);
    ~DlgCropSize() override;

    // Runs the dialog. True when the list was saved.
    bool editPresets();
    // Stays open when the list can't be saved.
    void accept() override;

private:
    int selectedRow() const;
    void showPresets(int currentRow);
    bool editSize(CropSize &size);
    void moveSelected(int step);

    void onSelectionChanged();
    void onAdd();
    void onEdit();
    void onRemove();
    void onDefaults();

    std::unique_ptr<Ui::DlgCropSize> ui;
    QList<CropSize> presets;
};
