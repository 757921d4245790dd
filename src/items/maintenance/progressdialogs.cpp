/*
 * Shows a window-modal dialog while a thread works, either the Qt progress dialog with some
 * changes or one of its own design. Both end by reject(), whether through Abort or because the
 * work is done.
 */
#include "items/maintenance/progressdialogs.h"

#include "core/jobsettings.h"
#include "ui_myprogressdialog.h"

#include <QLabel>
#include <QProgressBar>
#include <QThread>

// A range from 0 to 0 makes Qt show a busy bar.
MyProgressDialogEx::MyProgressDialogEx(const QString &title, const QString &cancelText, QWidget *parent)
    : QProgressDialog({}, cancelText, 0, 0, parent)
{
    setWindowTitle(title);
    setWindowModality(Qt::WindowModal);
    setAutoClose(false);
    setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    // Otherwise a file name that looks like HTML would be shown as formatted text.
    findChild<QLabel *>()->setTextFormat(Qt::PlainText);
    bar()->setTextVisible(false);
    // Return and space go to whoever opened it: a second press must not stop the work.
    auto *cancelButton = findChild<QPushButton *>();
    cancelButton->setAutoDefault(false);
    cancelButton->setFocusPolicy(Qt::NoFocus);
}

QProgressBar *MyProgressDialogEx::bar() const
{
    return findChild<QProgressBar *>();
}

void MyProgressDialogEx::run(QThread *thread)
{
    // Connected before the start, so that even a very short run closes the dialog. The signal
    // comes from another thread and waits until exec() handles events.
    connect(thread, &QThread::finished, this, &QDialog::reject);
    giveSettings(thread);
    thread->start(QThread::InheritPriority);
    exec();
}

MyProgressDialog::MyProgressDialog(QWidget *parent)
    : QDialog(parent)
{
    Ui::MyProgressDialog ui;
    ui.setupUi(this);
    label = ui.label;
    setWindowModality(Qt::WindowModal);
    connect(ui.cancelButton, &QPushButton::clicked, this, &QDialog::reject);
    // This covers Escape and a reject() from a finished job as well as the button, so canceled()
    // doesn't prove that the user gave up.
    connect(this, &QDialog::rejected, this, &MyProgressDialog::canceled);
}

void MyProgressDialog::setLabelText(const QString &text)
{
    label->setText(text);
}

#include "moc_progressdialogs.cpp"
