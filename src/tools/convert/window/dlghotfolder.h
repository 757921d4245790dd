// Edits the list of hot folders, which it keeps in the settings.
#pragma once

#include <QDialog>

#include <memory>

namespace Ui {
class DlgHotFolder;
}

class DlgHotFolder : public QDialog {
    Q_OBJECT

public:
    explicit DlgHotFolder(QWidget *parent = nullptr);
    ~DlgHotFolder() override;

    // True when it was accepted, and the list is stored.
    bool execSettings();

private:
    void addRow(const QString &folder, bool recursive);
    void onAddFolder();
    void onRemove();

    std::unique_ptr<Ui::DlgHotFolder> ui;
};
