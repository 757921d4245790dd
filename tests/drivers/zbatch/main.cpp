// Runs a batch script on files, without a window or a display. Prints a line for each report, and
// ends with 1 when a file failed.
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/process.h"
#include "tools/actions/actionregistry.h"
#include "tools/convert/engine/convertthread.h"
#include "tools/convert/scripts/outputparams.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QSettings>

#include <cstdio>

// Returns the exit code for a run that couldn't start, so that main can end with it in one
// statement. 2 keeps it apart from the 1 of a failed file.
static int complain(const QString &text)
{
    fprintf(stderr, "zbatch: %s\n", qPrintable(text));
    return 2;
}

static void printReport(const QString &path, const QString &text)
{
    printf("%s: %s\n", qPrintable(path), qPrintable(text));
}

// The kinds named here get words of their own; for the rest the file decides, and without one the
// library's text for the status is shown.
static QString outcomeText(const ConvertOutcome &outcome)
{
    switch (outcome.kind) {
    case ConvertOutcome::InputCopied:
        return "copied";
    case ConvertOutcome::SkippedExisting:
        return "skipped, the file exists";
    case ConvertOutcome::ReadOnlyOriginal:
        return "is read-only and stays";
    case ConvertOutcome::OriginalStays:
        return "not saved, the original stays";
    default:
        return outcome.hasFile() ? "saved" : zovGetStatusText(outcome.status);
    }
}

// False when the script wants its results to be packed or sent, which is the window's work.
static bool fillsFolder(const ScriptOutput &output)
{
    // One such step anywhere in the output's list is enough to turn the script down.
    return std::none_of(output.output.params.begin(), output.output.params.end(), [](const ProcessParam &param) {
        return QStringList{ "archive", "email", "ftp" }.contains(param.name);
    });
}

// Runs the whole batch and returns only when the thread has finished. The lambdas have qApp as
// their context, so they run in this thread's event loop, and neither `failed` nor the printing
// needs a lock, however many cores work.
static bool convert(const ConvertSettings &settings, int cores)
{
    ConvertThread thread(settings, cores);
    bool failed = false;
    QObject::connect(&thread, &ConvertThread::loaded, qApp,
        [&](int, const QString &path, const ConvertThread::MapInfo &info, int status, const QString &reason) {
            // Or-ed in, so that a later success can't hide an earlier failure.
            failed |= status != 0;
            // A reason given by the thread says more than the general text for the status, which
            // is used only when there is none.
            printReport(path,
                status ? (reason.isEmpty() ? QString(zovGetStatusText(status)) : reason)
                       : QString("loaded, %1x%2").arg(info["width"]).arg(info["height"]));
        });
    QObject::connect(&thread, &ConvertThread::saved, qApp,
        [&](int, const QString &path, const ConvertThread::MapInfo &info, const ConvertOutcome &outcome) {
            // A file that already existed and was skipped doesn't count as a failure; any other
            // outcome without a file does.
            failed |= !outcome.hasFile() && outcome != ConvertOutcome::SkippedExisting;
            QString text = outcomeText(outcome);
            if (outcome.hasFile())
                text += QString(", %1 bytes").arg(info["osize"]);
            if (outcome.hasFile() && info["pictures"] > 1)
                text += QString(", 1 of %1 pictures").arg(info["pictures"]);
            printReport(path, text);
        });
    QObject::connect(&thread, &ConvertThread::info, qApp,
        [](int, const QString &path, const QString &text) { printReport(path, text); });
    QObject::connect(&thread, &ConvertThread::stepFailed, qApp, [&](int, const QString &path, const QString &step) {
        // Counts as a failure of the run even if the picture is saved afterwards.
        failed = true;
        printReport(path, step + ": failed");
    });
    // Connected before the start, or a very short run could end unheard and exec() would not
    // return.
    QObject::connect(&thread, &ConvertThread::finished, qApp, &QCoreApplication::quit);
    thread.start();
    QCoreApplication::exec();
    return !failed;
}

int main(int argc, char **argv)
{
    platform::prepareProcess();
    // Qt chooses its platform plugin while the application object is made, so this has to be set
    // before it.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    platform::finishPreparation();
    // Into a pipe, stdout would otherwise be buffered in blocks and the reports would come late,
    // or be lost in a crash.
    setvbuf(stdout, nullptr, _IOLBF, 0);

    QStringList arguments = application.arguments().mid(1);
    int cores = QThread::idealThreadCount();
    if (arguments.value(0) == "-cores") {
        // A missing number or one that can't be read gives 0, which the check below refuses. The
        // option is only recognized in first place.
        cores = arguments.value(1).toInt();
        arguments = arguments.mid(2);
    }
    // At least the script and one file must be left.
    if (arguments.size() < 2 || cores < 1)
        return complain("usage: zbatch [-cores N] SCRIPT.lbs FILE...");

    zovInit(1);
    fillKnownFormats();
    QSettings defaults(QString(), QSettings::IniFormat); // an empty one
    FileTypeManager::instance()->readCategories(defaults);
    CompanionFiles::instance()->readSettings(defaults);
    MyThumbSettings::instance(); // two workers at once would each make one
    bool done = false;
    {
        // The block makes the registry, script and settings go before the libraries are shut down
        // below.
        const ActionRegistry registry;
        // Taken out of the list, so that only the pictures remain in it for the loop below.
        const QString path = arguments.takeFirst();
        Script script;
        if (!loadScript(path, registry, &script))
            return complain(path + ": no batch script");
        // Nobody is asked here whether the results will do without them.
        if (!script.unknownSteps.isEmpty())
            return complain(path + ": unknown steps: " + script.unknownSteps.join(", "));
        if (!fillsFolder(script.output))
            return complain(path + ": doesn't write into a folder");
        ConvertSettings settings;
        // Fills in the settings from the script, and fails when its format can't be written; the
        // actions and the inputs are added afterwards.
        if (!applyScriptOutput(script.output, &settings))
            return complain(path + ": the format \"" + script.output.output.value("format").toString()
                + "\" can't be written here");
        settings.actions = script.actions;
        for (const QString &file : qAsConst(arguments))
            settings.inputs.append(QFileInfo(file).absoluteFilePath());
        // There is nobody to ask about existing files, so they are left alone, and convert()
        // reports them as skipped without failing the run.
        if (settings.overwrite == ConvertSettings::Ask)
            settings.overwrite = ConvertSettings::Skip;
        done = convert(settings, cores);
    }
    terminateXmpToolkit();
    zovExit();
    // 0 only if no file and no step failed.
    return done ? 0 : 1;
}
