// The editor of the two style sheets that make the theme "Custom". Made for one run.
#pragma once

#include <QDialog>

#include <memory>

namespace Ui {
class DlgEditClass;
}

class DlgEdit : public QDialog {
    Q_OBJECT

public:
    explicit DlgEdit(QWidget *parent = nullptr);
    ~DlgEdit() override;

    // Two null texts when the user cancels.
    QPair<QString, QString> editStyleSheets(const QString &sheet, const QString &systemSheet);

signals:
    // "Apply": both texts as one.
    void styleChanged(const QString &style);

private:
    std::unique_ptr<Ui::DlgEditClass> ui;
};

// Runs the editor on the user's sheets, or on the program's own, then saves and applies the result.
// False when there is none to use: the user has cancelled.
bool editCustomStyle(QWidget *parent);
