// Edits the grid that is drawn over the image, and keeps a list of named grids. Made for one run.
#pragma once

#include "views/edit/gridsettings.h"

#include <QDialog>

#include <memory>

namespace Ui {
class DlgGridClass;
}

class DlgGrid : public QDialog {
    Q_OBJECT

public:
    explicit DlgGrid(QWidget *parent = nullptr);
    ~DlgGrid() override;

    // OK makes the grid the default. The named grids are stored after Cancel too.
    int exec(const GridSettings &current);

signals:
    // With every change; after Cancel with the grid from before.
    void changed(const GridSettings &grid);

private:
    using QDialog::exec;

    GridSettings gridFromWidgets() const;
    void showGrid(const GridSettings &grid);
    void connectProperties();
    void appendGrid(const QByteArray &stored);

    void onChanged();
    void onSave();
    void onSelectionChanged();

    std::unique_ptr<Ui::DlgGridClass> ui;
};
