// Faultnote: shown by the program when it crashes.
//
//     Faultnote_x64 PRODUCT VERSION SYSTEM LANGUAGE DUMP-FOLDER DUMP-ID COMMENTS 1|0

#include "companions/crashreporter/faultnote.h"
#include "platform/process.h"

#include <QApplication>
#include <QIcon>
#include <QResource>

int main(int argc, char **argv)
{
    platform::prepareProcess();
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    // The program's own name and the eight arguments.
    if (arguments.size() < 9)
        return 1;
    QResource::registerResource(QCoreApplication::applicationDirPath() + "/UI/icons-light.rcc");
    QApplication::setWindowIcon(QIcon(":/lumora/Resources/vistoria.png"));

    // Filled by position, so the order must follow the fields of CrashDetails. A last argument
    // that isn't a number counts as 0 and forbids the upload; without the server variable the URL
    // is empty and the dialog keeps to its apology.
    CrashDetails details{ arguments[1], arguments[2], arguments[3], arguments[4], arguments[5], arguments[6],
        arguments[7], arguments[8].toInt() != 0, QUrl(qEnvironmentVariable("VISTORIA_REPORT_SERVER")),
        qEnvironmentVariable("VISTORIA_REPORT_CONTACT") };
    // Lives on the stack, so its destructor removes the dump after the event loop has ended.
    Faultnote dialog(details);
    dialog.show();
    return QApplication::exec();
}
