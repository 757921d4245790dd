#include "settings/shellintegration.h"

#include "platform/associations.h"

#include <QProcess>

static const char verb[] = "Vistoria";
static const char *const folderClasses[] = { "Directory", "Directory\\Background", "Drive" };

static const char associatedExtensions[]
    = "bmp gif jpg jpe jif jfif jpeg jp2 jpc pcx png psd tga tif tiff webp emf wmf avif jxl heic heif exr hdr "
      "crw nef raf cr2 arw dng pef srf rw2 cr3 pic iff dds pbm pcd pgm ppm ras rle xbm xpm jxr ico cur sld";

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
    const QString comment = QCoreApplication::translate("DlgSettingsIntegration",
        "Vistoria is a fast multi-format graphics browser, viewer, and converter. It reads more than 400 file "
        "formats.");
    if (!platform::registerApplication(
            QCoreApplication::applicationFilePath(), "Vistoria", comment, QString(associatedExtensions).split(' '))) {
        QMessageBox::warning(parent, title,
            QCoreApplication::translate("DlgSettingsIntegration", "Vistoria could not be registered with the system."));
    } else if (!platform::openDefaultAppsPage()
        && !QProcess::startDetached(QCoreApplication::applicationDirPath() + "/Typebind", {})) {
        QMessageBox::information(parent, title,
            QCoreApplication::translate(
                "DlgSettingsIntegration", "Vistoria can now be chosen under \"Open With\" in your file manager."));
    }
}
