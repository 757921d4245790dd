// Edits the grid that is drawn over the image.
#pragma once

#include "edit/gridsettings.h"

#include <QDialog>

class DlgGrid : public QDialog {
    Q_OBJECT

public:
    explicit DlgGrid(QWidget *parent = nullptr);

    int exec(const GridSettings &current);

signals:
    void changed(const GridSettings &grid);

private:
    using QDialog::exec;
};
