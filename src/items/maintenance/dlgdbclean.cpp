/*
 * Shows the maintenance options in a modal dialog whose check boxes are tied to settings keys by a
 * helper. The helper restores them before the dialog opens and saves them only after Run, so
 * Cancel changes neither the settings nor the caller's options.
 */
#include "items/maintenance/dlgdbclean.h"

#include "core/settingshelper.h"
#include "ui_dlgdbclean.h"

#include <QPointer>
#include <QPushButton>

bool DlgDBClean::exec(QWidget *parent, DBCleanOptions &options)
{
    // The parent may be destroyed while exec() handles events, and the dialog with it. The pointer
    // is then null, and the check boxes must not be read.
    QPointer<QDialog> dialog = new QDialog(parent);
    Ui::DlgDBClean ui;
    ui.setupUi(dialog);
    ui.buttonBox->button(QDialogButtonBox::Ok)->setText(tr("Run"));

    SettingsHelper helper("DBClean");
    helper.addPair({ ui.cbOptimize, "optimize", false });
    helper.addPair({ ui.cbEmptyFolder, "emptyFolder", true });
    helper.addPair({ ui.cbOrphanedFolder, "orphanedFolder", false });
    helper.addPair({ ui.cbOrphanedFile, "orphanedFile", false });
    helper.addPair({ ui.cbThumb, "thumb", false });
    helper.addPair({ ui.cbFiles, "files", false });
    restoreDialogState(helper, dialog);

    const bool accepted = dialog->exec() == QDialog::Accepted && dialog;
    if (accepted) {
        saveDialogState(helper);
        // The order is that of the fields in DBCleanOptions, not that of the pairs above.
        options = { ui.cbOptimize->isChecked(), ui.cbThumb->isChecked(), ui.cbEmptyFolder->isChecked(),
            ui.cbFiles->isChecked(), ui.cbOrphanedFolder->isChecked(), ui.cbOrphanedFile->isChecked() };
    }
    delete dialog;
    return accepted;
}
