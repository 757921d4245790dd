// Edits the remembered values of a field, one to a line.
#pragma once

#include <QDialog>

class DlgIptcHistoryEdit : public QDialog {
public:
    // False after Cancel; the list is then as it was.
    static bool editHistory(QWidget *parent, QStringList &list);

private:
    using QDialog::QDialog;
};
