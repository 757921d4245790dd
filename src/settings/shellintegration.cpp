#include "settings/shellintegration.h"

#include "core/registration.h"
#include "platform/associations.h"
#include "widgets/notice.h"

#include <QProcess>

static const char verb[] = "Vistoria";
static const char *const folderClasses[] = { "Directory", "Directory\\Background", "Drive" };

bool hasBrowseWithVerbs()
{
    return platform::hasFolderVerb(folderClasses[0], verb);
}

void addBrowseWithVerbs()
{
    const QString label = QCoreApplication::translate("DlgSettingsIntegration", "Browse with Vistoria");
    for (const char *className : folderClasses)
        platform::addFolderVerb(className, verb, label, QCoreApplication::applicationFilePath());
}

void removeBrowseWithVerbs()
{
    for (const char *className : folderClasses)
        platform::removeFolderVerb(className, verb);
}

void chooseFileAssociations(QWidget *parent)
{
    const QString title = QCoreApplication::translate("DlgSettingsIntegration", "File Associations");
    if (!registerWithSystem(QCoreApplication::applicationFilePath())) {
        showMessage(parent, title,
            QCoreApplication::translate("DlgSettingsIntegration", "Vistoria could not be registered with the system."));
    } else if (!platform::openDefaultAppsPage()
        && !QProcess::startDetached(QCoreApplication::applicationDirPath() + "/Typebind", {})) {
        showMessage(parent, title,
            QCoreApplication::translate(
                "DlgSettingsIntegration", "Vistoria can now be chosen under \"Open With\" in your file manager."),
            QMessageBox::Information);
    }
}
