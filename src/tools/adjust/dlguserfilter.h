// The user's own filters: a list, and the table of weights of the chosen one. GUI thread.
#pragma once

#include "tools/adjust/editdialog.h"
#include "tools/adjust/userfilterfile.h"

class QSpinBox;

namespace Ui {
class DlgUserFilter;
}

class DlgUserFilter : public EditDialog {
    Q_OBJECT

public:
    explicit DlgUserFilter(QWidget *parent);
    ~DlgUserFilter() override;

    bool exec(BitmapViewProcess &edited) override;

private:
    // Calls the function for each box that the size uses, row by row.
    template <class Function>
    void forEachCell(int size, Function function) const;
    void showCurrentFilter();
    void onEdited();
    void onAdd();
    void onDelete();
    std::unique_ptr<BitmapProcessBase> createProcess() const;
    void offerToSave();

    std::unique_ptr<Ui::DlgUserFilter> ui;
    std::array<QSpinBox *, 49> cells;
    UserFilterFile file;
    QList<UserFilterDef> savedFilters;
    int current = -1;
    bool showing = false; // the controls are being filled
};
