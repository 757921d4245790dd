/*
 * Shows the About content as a window's central widget or in a modal dialog that exists for one
 * call.
 */
#include "app/about/aboutwindow.h"

#include "core/icons.h"
#include "core/settingshelper.h"
#include "ui_dlgabout.h"

AboutWindow::AboutWindow(QWidget *parent)
    : AbstractWindow(parent)
{
    setCentralWidget(new AboutWidget(this));
}

QIcon AboutWindow::icon() const
{
    return namedIcon("cmd_about.png");
}

void showAboutDialog(QWidget *parent)
{
    // Turns null if the parent deletes the dialog during exec(), which makes the delete below
    // harmless.
    const QPointer<QDialog> dialog = new QDialog(parent);
    Ui::DlgAboutClass().setupUi(dialog);
    restoreDialogSize(dialog, {});
    dialog->exec();
    delete dialog;
}

#include "moc_aboutwindow.cpp"
