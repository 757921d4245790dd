// Drives the file copier from the command line and prints a line for each of its signals.
#include "platform/process.h"
#include "views/files/copier/qtfilecopier.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QMetaEnum>

#include <cstdio>

using Answer = void (QtFileCopier::*)();

// `first` answers the first conflict and `later` all others, each as the copier's method to call.
// Both skip unless the command line says otherwise, so that nothing is overwritten unasked.
struct Options {
    bool move = false;
    Answer first = &QtFileCopier::skip, later = &QtFileCopier::skip;
    QStringList sources;
    QString folder;
};

static bool parse(QStringList arguments, Options *options)
{
    const QMap<QString, Answer> answers
        = { { "overwrite", &QtFileCopier::overwrite }, { "overwriteAll", &QtFileCopier::overwriteAll },
              { "skip", &QtFileCopier::skip }, { "skipAll", &QtFileCopier::skipAll } };
    // More than one argument has to be left, so after taking the option there is still a word for
    // -answer to take. A lone word at the end is treated as a path, even with a dash.
    while (arguments.size() > 1 && arguments.first().startsWith('-')) {
        const QString option = arguments.takeFirst();
        if (option == "-move") {
            options->move = true;
        } else if (option == "-answer") {
            const QStringList names = arguments.takeFirst().split(',');
            // A single answer is both the first and the last of the list, so "skip" serves for all
            // conflicts, while "overwrite,skip" overwrites once and then skips. An unknown name
            // gives a null pointer, which is refused below.
            options->first = answers.value(names.first());
            options->later = answers.value(names.last());
        } else {
            return false;
        }
    }
    if (arguments.size() < 2 || !options->first || !options->later)
        return false;
    // The folder is the last word; once it is taken, the rest are sources.
    options->folder = QFileInfo(arguments.takeLast()).absoluteFilePath();
    for (const QString &source : qAsConst(arguments))
        options->sources.append(QFileInfo(source).absoluteFilePath());
    return true;
}

// Works for enums known to Qt's meta-object system; a value without a declared key gives a null
// pointer.
template <typename Enum>
static const char *nameOf(Enum value)
{
    return QMetaEnum::fromType<Enum>().valueToKey(value);
}

// Has to be called before the answers are connected in main. Slots run in the order of their
// connection, so an error is printed before the reaction to it sets off further signals.
static void printSignals(QtFileCopier *copier)
{
    QObject::connect(copier, &QtFileCopier::started, copier, [copier](int id) {
        printf("started %d %s -> %s\n", id, qPrintable(copier->sourceFilePath(id)),
            qPrintable(copier->destinationFilePath(id)));
    });
    QObject::connect(copier, &QtFileCopier::dataTransferProgress, copier,
        [](int id, qint64 bytes) { printf("progress %d %lld\n", id, bytes); });
    QObject::connect(copier, &QtFileCopier::error, copier, [](int id, QtFileCopier::Error error, bool stopped) {
        printf("error %d %s%s\n", id, nameOf(error), stopped ? " stopped" : "");
    });
    QObject::connect(copier, &QtFileCopier::finished, copier,
        [](int id, bool failed) { printf("finished %d %s\n", id, failed ? "error" : "ok"); });
    QObject::connect(copier, &QtFileCopier::stateChanged, copier,
        [](QtFileCopier::State state) { printf("state %s\n", nameOf(state)); });
    QObject::connect(copier, &QtFileCopier::canceled, copier, [] { puts("canceled"); });
    QObject::connect(
        copier, &QtFileCopier::done, copier, [](bool failed) { printf("done %s\n", failed ? "error" : "ok"); });
}

// Folders and single files have different methods in the copier, so each source is looked up on
// disk first.
static void queue(QtFileCopier *copier, const Options &options)
{
    for (const QString &source : options.sources) {
        if (QFileInfo(source).isDir())
            options.move ? copier->moveFiles(source, options.folder) : copier->copyFiles(source, options.folder);
        else
            options.move ? copier->move(source, options.folder) : copier->copy(source, options.folder);
    }
}

int main(int argc, char **argv)
{
    platform::prepareProcess();
    QCoreApplication application(argc, argv);
    // Each signal's line leaves at once, also into a pipe, so a reader can follow the copier while
    // it works.
    setvbuf(stdout, nullptr, _IOLBF, 0);
    Options options;
    if (!parse(application.arguments().mid(1), &options)) {
        fputs("usage: zcopy [-move] [-answer A[,B]] SOURCE... FOLDER\n"
              "A answers the first conflict, B the later ones: overwrite, overwriteAll, skip, skipAll\n",
            stderr);
        return 2;
    }

    QtFileCopier copier;
    printSignals(&copier);
    QObject::connect(&copier, &QtFileCopier::error, &copier, [&](int, QtFileCopier::Error error, bool stopped) {
        // Returns the current answer and puts `later` in its place. With "overwrite,skip" the
        // first conflict calls overwrite(), and from then on `first` is skip() as well.
        if (stopped && error == QtFileCopier::DestinationExists)
            (copier.*std::exchange(options.first, options.later))();
        else if (stopped)
            copier.skip();
    });
    // The bool of done() becomes the exit code: 0 when all went well, 1 after a failure. Connected
    // before anything is queued, so the end can't be missed.
    QObject::connect(&copier, &QtFileCopier::done, &application, &QCoreApplication::exit);
    queue(&copier, options);
    return application.exec();
}
