// Renames, deletes and reorders the presets of the paint tools. Every way of closing it keeps the changes. Runs once;
// GUI thread.
#pragma once

#include <QDialog>
#include <QStyledItemDelegate>

#include <memory>

namespace Ui {
class DlgPresetsManageClass;
}

class DlgPresetsManage : public QDialog {
    Q_OBJECT

public:
    explicit DlgPresetsManage(QWidget *parent);
    ~DlgPresetsManage() override;

    void editPresets();

private:
    void onDelete();
    void moveSelected(int by);
    int selectedRow() const;

    std::unique_ptr<Ui::DlgPresetsManageClass> ui;
};

// A row shows the tool behind the name; only the name is edited.
class PresetsItemDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;
};
