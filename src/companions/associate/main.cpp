// Typebind: chooses the files that the program opens. It takes no arguments.

#include "app/singleapplication.h"
#include "companions/associate/dlgfileassociation.h"
#include "libzov/core/zov.h"
#include "platform/process.h"

#include <QIcon>
#include <QLocale>
#include <QResource>
#include <QTranslator>

int main(int argc, char **argv)
{
    platform::prepareProcess();
    // Qt heeds high-DPI scaling only when it is set before the application object exists.
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    SingleApplication application(argc, argv);
    platform::finishPreparation();
    application.init(false, SingleApplication::UserMode, 1000);

    const QString folder = QCoreApplication::applicationDirPath();
    QResource::registerResource(folder + "/UI/icons-light.rcc");
    QApplication::setWindowIcon(QIcon(":/lumora/Resources/vistoria.png"));
    // Must outlive the dialog, as installing doesn't hand over ownership, and is loaded first so
    // that the dialog's texts can be translated.
    QTranslator texts;
    if (texts.load("lumora_" + QLocale().name(), folder + "/language"))
        QCoreApplication::installTranslator(&texts);

    // fillList() asks the library for its formats, so it must be ready before the dialog runs. The
    // block below destroys the dialog before zovExit().
    zovInit(true, "");
    {
        DlgFileAssociation dialog;
        // A second start brings the open dialog to the front.
        QObject::connect(&application, &SingleApplication::instanceStarted, &dialog, [&dialog] {
            dialog.raise();
            dialog.activateWindow();
        });
        dialog.apply();
    }
    zovExit();
    return 0;
}
