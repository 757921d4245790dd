#include "tools/rename/dlgrenamedup.h"

#include "tools/rename/renamenames.h"
#include "ui_dlgrenamedup.h"

#include <QPointer>

void editDuplicateNameOptions(QWidget *parent, DuplicateNameOptions &options)
{
    const QPointer<QDialog> dialog = new QDialog(parent);
    Ui::DlgRenameDup ui;
    ui.setupUi(dialog);
    ui.leSuffix->setText(options.suffix);
    (options.alwaysAdded ? ui.rbAlways : ui.rbNeeded)->setChecked(true);
    (options.useNumbers ? ui.rbNumber : ui.rbChar)->setChecked(true);
    if (dialog->exec() == QDialog::Accepted && dialog)
        options = { ui.rbAlways->isChecked(), ui.rbNumber->isChecked(), ui.leSuffix->text() };
    delete dialog;
}
