// The two progress windows of the folder jobs: a file name, a busy bar and Abort. GUI thread.
#pragma once

#include <QProgressDialog>

class ElidedLabel;
class QProgressBar;
class QThread;

class MyProgressDialogEx : public QProgressDialog {
public:
    MyProgressDialogEx(const QString &title, const QString &cancelText, QWidget *parent);

    // The worker tells it how far it is. Not through the dialog, which would handle events at each step.
    QProgressBar *bar() const;
    // Returns when the thread has ended, or at once after Abort. Who owns it stops it at canceled(), and waits for it
    // if it writes.
    void run(QThread *thread);
};

class MyProgressDialog : public QDialog {
    Q_OBJECT

public:
    explicit MyProgressDialog(QWidget *parent);

signals:
    void canceled();

public slots:
    void setLabelText(const QString &text);

private:
    ElidedLabel *label;
};
