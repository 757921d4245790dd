/*
 * Carries a start from the command line to an exit code. Some starts end early: with an answer on
 * stdout, with a capture that makes no window, or with the arguments handed to an instance that
 * already runs. Otherwise main() builds the services, prepares the catalog and lets
 * runMainWindow() run the event loop. The window is gone again before the services are saved, so
 * whatever it leaves with them while closing is still included.
 */
#include "app/capture/capturetofile.h"
#include "app/catalogstartup.h"
#include "app/commandline.h"
#include "app/lumora.h"
#include "app/programservices.h"
#include "app/qxtapplication.h"
#include "app/shutdown.h"
#include "app/startup.h"
#include "app/thumbnailserver.h"
#include "core/product.h"
#include "platform/process.h"
#include "platform/processend.h"
#include "platform/session.h"
#include "settings/dlgstartupwizard.h"

#include <QSettings>

// True when another instance is running and has been given our arguments.
static bool handOverToPrimary(QxtApplication &application)
{
    if (!AppSettings::instance()->settings().value("Start/oneInstance", false).toBool())
        return false;
    application.init(true, SingleApplication::UserMode, 1000);
    if (!application.isSecondary())
        return false;
    platform::allowForeground(application.primaryPid());
    constexpr int timeoutMs = 2000;
    // When the primary doesn't take the message within two seconds, the result is false and this
    // process goes on to open a window of its own.
    return application.sendMessage(encodeArguments(QCoreApplication::arguments()), timeoutMs);
}

// No window is made and nothing is stored, so the user's session and geometry stay as they are.
static int runCapture(const CommandLine &commandLine)
{
    const ProgramServices services(commandLine);
    CaptureToFile capture;
    QObject::connect(&capture, &CaptureToFile::finished, [](bool saved) { QCoreApplication::exit(saved ? 0 : 1); });
    capture.start(commandLine);
    return QApplication::exec();
}

// Locals are destroyed in reverse order, so shutdown goes before the window it refers to, and both
// are gone when this returns.
static int runMainWindow(QxtApplication &application, const CommandLine &commandLine, ProgramServices &services,
    platform::ProcessEnd &processEnd)
{
    Lumora window;
    QObject::connect(&application, &SingleApplication::receivedMessage, &window, &Lumora::singleInstanceMessage);
    window.processCommandLine(commandLine, true);
    Shutdown shutdown(application, processEnd, window, services);
    const int exitCode = QApplication::exec();
    shutdown.begin();
    return exitCode;
}

int main(int argc, char **argv)
{
    // QCoreApplication::arguments() needs an application object, which doesn't exist yet, so the
    // words are taken from argv.
    QStringList words;
    for (int i = 0; i < argc; ++i)
        words.append(QString::fromLocal8Bit(argv[i]));
    if (const QString answer = answerTo(words); !answer.isEmpty()) {
        fputs(qPrintable(answer), stdout);
        return 0;
    }
    platform::prepareProcess();
    platform::ProcessEnd processEnd;
    QCoreApplication::setOrganizationName(product::maker);
    QCoreApplication::setApplicationName(product::name);
    // Qt looks at its scaling settings when the application object is made, so this can't wait
    // until after it.
    if (isDpiScalingEnabled(argc, argv))
        enableDpiScaling();
    QxtApplication application(argc, argv);
    platform::finishPreparation();

    const QStringList arguments = QCoreApplication::arguments();
    // Scripts ask for this: nobody answers a wizard, and a running instance could give them no exit code.
    if (asksForCapture(arguments))
        return runCapture(CommandLine::parse(arguments));
    if (isSetupWizardNeeded(arguments))
        DlgStartupWizard(nullptr).execAndApply();
    if (arguments.contains("/hidden") && WindowMainCreate())
        return 0;
    if (handOverToPrimary(application))
        return 0;
    if (AppSettings::instance()->settings().value("Start/debug", 0).toInt() > 0)
        platform::openDebugConsole();

    const CommandLine commandLine = CommandLine::parse(arguments);
    ProgramServices services(commandLine);
    if (!prepareCatalog())
        return 0;
    const int exitCode = runMainWindow(application, commandLine, services, processEnd);
    services.save();
    return exitCode;
}
