// Asks for the name under which something is saved, and offers the names that are in use.
#pragma once

#include <QDialog>

class DlgHistoryList : public QDialog {
public:
    // Empty after Cancel.
    static QString askName(QWidget *parent, const QStringList &names);

private:
    using QDialog::QDialog;
};
