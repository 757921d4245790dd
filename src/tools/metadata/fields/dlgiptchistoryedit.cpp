#include "tools/metadata/fields/dlgiptchistoryedit.h"

#include "ui_dlgiptchistoryedit.h"

bool DlgIptcHistoryEdit::editHistory(QWidget *parent, QStringList &list)
{
    QPointer<DlgIptcHistoryEdit> dialog = new DlgIptcHistoryEdit(parent);
    Ui::DlgIptcHistoryEditClass ui;
    ui.setupUi(dialog);
    ui.plainTextEdit->setPlainText(list.join('\n'));
    const bool accepted = dialog->exec() == Accepted && dialog;
    if (accepted)
        list = ui.plainTextEdit->toPlainText().split('\n', Qt::SkipEmptyParts);
    delete dialog;
    return accepted;
}
