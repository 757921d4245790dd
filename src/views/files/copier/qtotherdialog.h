// The question after a failed copy step; exec() gives a Choice.
#pragma once

#include <QDialog>

class QtOtherDialog : public QDialog {
    Q_OBJECT

public:
    enum Choice { Cancel, Skip, SkipAll, Retry };

    QtOtherDialog(const QString &source, const QString &destination, const QString &message, QWidget *parent);
};
