// Asks for the new name of a file or folder. Serves one question.
#pragma once

#include <QDialog>

#include <memory>

namespace Ui {
class DlgRenameFile;
}

class DlgRenameFile : public QDialog {
    Q_OBJECT

public:
    explicit DlgRenameFile(QWidget *parent = nullptr);
    ~DlgRenameFile() override;

    // Empty when cancelled. name may be a path. nameOnly: no field for the extension.
    static QString askNewName(QWidget *parent, const QString &name, bool nameOnly = false);

    void setName(const QString &name, bool nameOnly);
    QString newName() const;

private:
    void onMenu();

    std::unique_ptr<Ui::DlgRenameFile> ui;
};
