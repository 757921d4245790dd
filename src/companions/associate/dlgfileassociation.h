// The files that a double-click opens with the program. The image library must be ready. GUI thread.
#pragma once

#include <QDialog>

#include <memory>

class QTreeWidgetItem;

namespace Ui {
class DlgFileAssociation;
}

class DlgFileAssociation : public QDialog {
    Q_OBJECT

public:
    explicit DlgFileAssociation(QWidget *parent = nullptr);
    ~DlgFileAssociation() override;

    // Registers the program, shows the dialog and carries out the choice.
    void apply();
    void fillList();

private:
    void onItemChanged(QTreeWidgetItem *item);
    void onClear();
    void onSelectAll();
    void onUnregister();
    void setAllRows(Qt::CheckState state);
    bool applyRows();
    void warnOfProblem();

    std::unique_ptr<Ui::DlgFileAssociation> ui;
};
