// Edits the comment inside a picture and the file's line in "descript.ion".
#pragma once

#include <QDialog>

#include <memory>

class QPlainTextEdit;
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
    bool mayLeave();
    void write(bool all);
    // False when nothing shall be written. A text that is to stay in the other files becomes null.
    bool confirmShownTexts(QString &description, QString &comment, const QPlainTextEdit *commentSource);

    const std::unique_ptr<Ui::DlgCommentClass> ui;
    bool written = false;
    bool hasUnwrittenText = false;
};
