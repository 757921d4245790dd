#include "widgets/dlghistorylist.h"

#include "ui_dlghistorylist.h"

QString DlgHistoryList::askName(QWidget *parent, const QStringList &names)
{
    QPointer<DlgHistoryList> dialog = new DlgHistoryList(parent);
    Ui::DlgHistoryListClass ui;
    ui.setupUi(dialog);
    ui.cbList->addItems(names);
    ui.cbList->setCompleter(nullptr); // a new "Web" is not to replace "WebMail"
    ui.cbList->lineEdit()->selectAll();
    const QString name = dialog->exec() == Accepted && dialog ? ui.cbList->currentText() : QString();
    delete dialog;
    return name;
}
