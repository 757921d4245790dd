// The two progress windows of the folder jobs: a file name, a busy bar and Abort. GUI thread.
#pragma once

#include <QProgressDialog>

class ElidedLabel;

class MyProgressDialogEx : public QProgressDialog {
public:
    MyProgressDialogEx(const QString &title, const QString &cancelText, QWidget *parent);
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
