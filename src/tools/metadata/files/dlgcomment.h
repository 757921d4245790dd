// Edits the comment inside a picture and the file's line in "descript.ion".
#pragma once

#include <QDialog>

#include <memory>

class SelectionSource;

namespace Ui {
class DlgCommentClass;
}

class DlgComment : public QDialog {
    Q_OBJECT

public:
    explicit DlgComment(QWidget *parent = nullptr);
    ~DlgComment() override;

    // Whether something was written.
    bool execForSelection(const SelectionSource &source);

private slots:
    void updateCurrent();
    void onUpdate();

private:
    using QDialog::exec;
    void write(bool all);

    const std::unique_ptr<Ui::DlgCommentClass> ui;
    bool written = false;
};
