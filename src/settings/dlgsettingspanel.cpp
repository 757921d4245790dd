#include "settings/dlgsettingspanel.h"

#include "platform/lastslash.h"
#include "widgets/diskanswer.h"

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
    if (chosen.isEmpty())
        return false;
    pathname = platform::withLastSlash(chosen);
    return true;
}

void showRestartNotice()
{
    QMessageBox::information(nullptr, "Vistoria", DlgSettingsPanel::tr("Please restart application."));
}

void warnAboutUnsavedFile(QWidget *parent, const QString &path)
{
    QMessageBox::warning(parent, "Vistoria", DlgSettingsPanel::tr("The file \"%1\" could not be written.").arg(path));
}

#include "moc_dlgsettingspanel.cpp"
