#include "app/launcher.h"

#include "app/capture/capturetofile.h"
#include "app/commandline.h"
#include "app/pagemanager.h"
#include "app/pagetabs.h"
#include "app/tabsession.h"
#include "app/toolcommands.h"
#include "app/windowmodes.h"
#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/listfile.h"
#include "tools/slideshow/slideshowlaunch.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

// The values of AppSettings::startInFull.
enum { InViewer, InFullScreenViewer, InFullScreenBrowser, InBrowser };

Launcher::Launcher(QWidget *window, PageTabs *tabs, PageManager *pages, WindowModes *modes, ToolCommands *tools)
    : QObject(window)
    , window(window)
    , tabs(tabs)
    , pages(pages)
    , modes(modes)
    , tools(tools)
    , captureToFile(new CaptureToFile(this))
{
}

// Pages are built while the window manager is busy with the window, and their messages have a parent to lie over.
void Launcher::later(const std::function<void()> &step)
{
    QMetaObject::invokeMethod(this, step, Qt::QueuedConnection);
}

void Launcher::run(const CommandLine &line, bool atStartUp)
{
    AppSettings::instance()->startedWithFile = false;
    if (atStartUp)
        TabSession::restore(pages, tabs, line.layout, line.request != CommandLine::StartUpView);

    switch (line.request) {
    case CommandLine::Paths:
        return openPaths(line, atStartUp);
    case CommandLine::Browse:
        later([=] { pages->browse(line.path, line.layout); });
        break;
    case CommandLine::FileList:
        later([=] { pages->browseFiles(readListedPaths(line.path, line.listFolder), line.layout); });
        break;
    case CommandLine::Paste:
        tools->onImport();
        if (tabs->count() == 0)
            pages->openEmpty();
        break;
    case CommandLine::Slideshow:
        if (line.missing)
            warnNotFound(*line.missing);
        else if (startSlideshowFile(line.path))
            return;
        showStartUpView(line.layout);
        break;
    case CommandLine::Capture:
        return captureToFile->start(line);
    case CommandLine::StartUpView:
        showStartUpView(line.layout);
        break;
    }
    window->show();
}

void Launcher::warnNotFound(const QString &path)
{
    showMessage(window, QCoreApplication::translate("Lumora", "Error"),
        QCoreApplication::translate("Lumora", "File not found!") + "\n\n" + path);
}

static int placeFor(const QStringList &files)
{
    // An archive opens in the browser, wherever pictures do.
    const bool isArchive = FileTypeManager::instance()->is(files.value(0), FileTypeManager::Archive);
    return files.size() == 1 && !isArchive ? AppSettings::instance()->startInFull : InViewer;
}

void Launcher::openPaths(const CommandLine &line, bool atStartUp)
{
    if (line.missing) {
        warnNotFound(*line.missing);
        if (line.files.isEmpty())
            later([=] { pages->openEmpty(); });
    } else if (!line.path.isEmpty()) {
        later([=] { pages->browse(line.path, line.layout); });
    }
    if (!line.files.isEmpty())
        later([=] { openFiles(line.files, line.layout, atStartUp); });
    if (placeFor(line.files) != InFullScreenViewer)
        window->show();
}

void Launcher::openFiles(const QStringList &files, int layout, bool atStartUp)
{
    AppSettings *settings = AppSettings::instance();
    const int place = placeFor(files);
    if (place == InBrowser || place == InFullScreenBrowser) {
        pages->browse(files.first(), layout);
        // A new browser reads its folder at the next turn of the event loop.
        if (place == InFullScreenBrowser) {
            later([this, settings] {
                if (!pages->isBrowserFullScreen())
                    pages->toggleBrowserFullScreen();
                settings->startedWithFile = true;
            });
        }
    } else if (place != InViewer) {
        pages->open(files.first(), atStartUp);
        modes->enterPageFullScreen();
    } else if (files.size() > 1 && (settings->singleView || !mayOpenTabs(window, files.size()))) {
        pages->openAsList(files, !atStartUp);
    } else {
        for (const QString &file : files)
            pages->open(file, files.size() > 1);
    }
    settings->startedWithFile = true;
}

void Launcher::showStartUpView(int layout)
{
    const AppSettings *settings = AppSettings::instance();
    if (tabs->count() > 0)
        return;
    if (!settings->startBrowser)
        return later([=] { pages->openEmpty(); });

    const QString lastFile = settings->settings().value("Start/LastFilename").toString();
    pages->startBrowser(settings->startFolder(), layout);
    constexpr int customFolder = 2;
    if (settings->restoreLastFilename && askForFacts(lastFile).value_or(platform::FileFacts()).exists
        && (settings->startupType != customFolder || pages->browser()->startsWithPath(lastFile)))
        pages->browser()->setFilename(lastFile);
}

#include "moc_launcher.cpp"
