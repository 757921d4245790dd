#include "settings/interface/filequestions.h"

#include "core/appsettings.h"
#include "widgets/filedialogs.h"

#include <QFileDialog>
#include <QPointer>

QString askFileToLoad(QWidget *parent, const QString &title, const QString &suffix)
{
    return chooseOpenFile(parent, title, AppSettings::instance()->userDataFolder(), '*' + suffix);
}

// The name is completed by the dialog, which then asks before a file is replaced.
QString askFileToSave(QWidget *parent, const QString &title, const QString &suffix)
{
    const QPointer<QFileDialog> dialog
        = new QFileDialog(parent, title, AppSettings::instance()->userDataFolder(), '*' + suffix);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix(suffix);
    const bool accepted = dialog->exec() == QDialog::Accepted && dialog;
    const QString path = accepted ? dialog->selectedFiles().value(0) : QString();
    delete dialog;
    return path;
}
