// "Configure programs": edits the three lists of OpenWith, which it holds by reference.
#pragma once

#include <QDialog>

#include <memory>

namespace Ui {
class DlgOpenWith;
}

class DlgOpenWith : public QDialog {
    Q_OBJECT

public:
    DlgOpenWith(QStringList &names, QStringList &paths, QStringList &parameters, QWidget *parent);
    ~DlgOpenWith() override;

    // Runs the dialog; OK writes the table back into the lists.
    void editPrograms();

private:
    void addRow(const QString &name, const QString &path, const QString &arguments);
    void storeRows();
    void onAdd();
    void onDelete();
    void onSelectionChanged();

    std::unique_ptr<Ui::DlgOpenWith> ui;
    QStringList &names;
    QStringList &paths;
    QStringList &parameters;
    QString lastFolder;
};
