// The command that packs the selected files into a zip archive.
#pragma once

#include <QDialog>

#include <memory>

class SelectionSource;

namespace Ui {
class DlgArchive;
}

class DlgArchive : public QDialog {
    Q_OBJECT

public:
    explicit DlgArchive(QWidget *parent = nullptr);
    ~DlgArchive() override;

    using QDialog::exec;
    // Asks for the archive's path and writes it. True when the user accepted the dialog.
    bool exec(const SelectionSource &source);
    void accept() override;

private slots:
    void onChoose();

private:
    void readSettings();
    void writeSettings();
    QString archivePath() const;
    void pack(const QStringList &files);

    std::unique_ptr<Ui::DlgArchive> ui;
    QString baseFolder; // where a bare name lands
};
