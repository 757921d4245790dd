// The question after a failed copy step; exec() gives a Choice. Where the name is at fault, one is proposed.
#pragma once

#include <QDialog>

class QLineEdit;

class QtOtherDialog : public QDialog {
    Q_OBJECT

public:
    enum Choice { Cancel, Skip, SkipAll, Retry, Rename };

    QtOtherDialog(const QString &source, const QString &destination, const QString &message, QWidget *parent,
        const QString &proposedName = {});
    QString newName() const;

private:
    QLineEdit *nameEdit;
};
