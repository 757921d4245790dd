// Scans sheet after sheet into numbered files. Serves one command.
#pragma once

#include <QDialog>

#include <memory>
#include <optional>

class Bitmap;
class ExportTarget;

namespace Ui {
class DlgAcquireInto;
}

class DlgAcquireInto : public QDialog {
    Q_OBJECT

public:
    explicit DlgAcquireInto(QWidget *parent);
    ~DlgAcquireInto() override;

    int exec() override;

private:
    void onScan();
    QString pathOf(int number, const QString &folder) const;
    std::optional<ExportTarget> targetFor(const QString &folder, int *number);
    void savePage(const Bitmap &page);
    // An empty folder: the page is not wanted.
    QString folderForAnotherTry(const QString &folder, const QString &path);

    std::unique_ptr<Ui::DlgAcquireInto> ui;
};
