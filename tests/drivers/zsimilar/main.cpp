// Finds equal or similar files in folders and those below them, without a window or a display. Prints a line
// for each group, with tabs between the paths.
#include "core/knownformats.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "platform/process.h"
#include "tools/search/similar/similarprocess.h"

#include <QFileInfo>
#include <QGuiApplication>

#include <cstdio>

// Collecting, signing and comparing must run in this order, as each step works on what the one
// before left. Folders become absolute paths first, so the printed paths don't depend on the
// working directory.
static SimilarProcess2::Groups findGroups(const QStringList &folders, SimilarMethod method, int percent)
{
    QList<SimilarProcess1::Item> items;
    for (const QString &folder : folders)
        items.append({ QFileInfo(folder).absoluteFilePath(), true });
    SimilarProcess1 collection;
    collection.setItems(items, QString());
    collection.run();

    SimilarProcess2 comparison;
    comparison.items = collection.result();
    comparison.method = method;
    comparison.value = percent;
    // The signing goes on in the background, so the wait is needed: the comparison below would
    // otherwise start while files are still being signed.
    signFiles(collectAllEntries(comparison.items), method, makePreviewLoadParams(),
        std::make_shared<std::atomic<bool>>(false))
        .waitForFinished();
    comparison.run();
    return comparison.groups();
}

int main(int argc, char **argv)
{
    platform::prepareProcess();
    // Qt chooses its platform plugin while the application object is built, so the variable has to
    // be set before that.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    platform::finishPreparation();

    const QStringList arguments = application.arguments().mid(1);
    // A missing or non-numeric word reads as 0 here, so both can be taken before the number of
    // arguments is checked.
    const int method = arguments.value(0).toInt(), percent = arguments.value(1).toInt();
    if (arguments.size() < 3 || method < SameFileName || method > SimilarImageContent) {
        fprintf(stderr,
            "usage: zsimilar METHOD PERCENT FOLDER...\n"
            "METHOD is 0 for equal names, 1 for equal data, 2 for pictures that are PERCENT alike.\n");
        return 2;
    }

    zovInit(1);
    fillKnownFormats();
    QStringList folders;
    for (const QString &folder : arguments.mid(2))
        folders.append(QFileInfo(folder).absoluteFilePath());
    for (const SimilarFiles &group : findGroups(folders, SimilarMethod(method), percent)) {
        QStringList paths;
        for (const SimilarFile &file : group)
            paths.append(file->path);
        printf("%s\n", qPrintable(paths.join('\t')));
    }
    zovExit();
    return 0;
}
