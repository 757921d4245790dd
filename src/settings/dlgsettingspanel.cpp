/*
 * Gives the pages of the settings dialog defaults for what they need not override, and holds the
 * folder question and the two notices that pages share.
 */
#include "settings/dlgsettingspanel.h"

#include "platform/lastslash.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QFileDialog>

QString DlgSettingsPanel::title() const
{
    return {};
}

QPixmap DlgSettingsPanel::icon() const
{
    return {};
}

int DlgSettingsPanel::tabForRequest(int)
{
    return -1;
}

void DlgSettingsPanel::onWidgetChanged() {}

bool DlgSettingsPanel::getFolder(QString &pathname)
{
    return chooseFolder(this, pathname);
}

bool DlgSettingsPanel::chooseFolder(QWidget *parent, QString &pathname)
{
    const QString chosen
        = QFileDialog::getExistingDirectory(parent, {}, answeringPlace(pathname), QFileDialog::ShowDirsOnly);
    // A cancelled question gives an empty string; the caller's path is then left as it was.
    if (chosen.isEmpty())
        return false;
    pathname = platform::withLastSlash(chosen);
    return true;
}

void showRestartNotice()
{
    // Callers pass no parent, so none is given; tr() borrows the panel's context, as this is a
    // free function.
    showMessage(nullptr, "Vistoria", DlgSettingsPanel::tr("Please restart application."), QMessageBox::Information);
}

void warnAboutUnsavedFile(QWidget *parent, const QString &path)
{
    showMessage(parent, "Vistoria", DlgSettingsPanel::tr("The file \"%1\" could not be written.").arg(path));
}

#include "moc_dlgsettingspanel.cpp"
