// Asks what is to happen when a file would land on one that exists. Serves one conflict.
#pragma once

#include <QDialog>

class DlgFileReplace : public QDialog {
public:
    enum Answer { Closed, Skip, SkipAll, Replace, ReplaceAll, Rename };

    explicit DlgFileReplace(QWidget *parent = nullptr);
    ~DlgFileReplace() override;

    // An Answer. With Rename the destination becomes the path that the user chose.
    int ask(const QString &source, QString &destination);
};
