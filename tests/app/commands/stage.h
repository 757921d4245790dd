// The real main window over a scratch folder of small files of every kind, set up for one scene
// at a time, and put back into it after whatever a command has done. One for a test's process.
#pragma once

#include "app/lumora.h"
#include "app/programservices.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"

#include <QTemporaryDir>

#include <functional>
#include <memory>

class AbstractViewWindow;
class BrowserWindow;
class MyView;
class PageManager;
class PageTabs;

namespace testing {

class Stage;

struct Scene {
    enum Page { Browser, Viewer, ViewerInFullScreen, BrowserInFullScreen };

    const char *name;
    Page page;
    QStringList files; // selected, or the one that is shown
    // After each command again, so doing it twice must be like doing it once.
    std::function<void(Stage &)> prepare = nullptr;
};

class Stage {
public:
    Stage();
    ~Stage();

    // With a new window, new files and the settings of a first start.
    bool start(const Scene &scene);
    // Much quicker, where it can keep the window. What a command has changed of the looks then stays.
    bool restore(const Scene &scene);
    // Until nothing is loading any more.
    bool settle() const;

    Lumora *mainWindow() const { return lumora.get(); }
    QWidget *frontWindow() const;
    PageTabs *tabs() const;
    PageManager *pages() const;
    BrowserWindow *browser() const;
    AbstractViewWindow *viewer() const; // null while the browser is in front
    MyView *view() const;               // the viewer's, or the browser's preview

    QString path(const QString &name = {}) const { return folder + '/' + name; }
    // The names of the folder's files, each with a checksum; and what the catalog has on them.
    QString contents() const;
    QString marks() const;

    void trigger(const char *command) const;

private:
    void makeOriginals();
    void takeNewFolder();
    void clearMarks() const;
    void closeOtherPages(const QWidget *kept) const;
    bool enter(const Scene &scene, int patience);
    bool enterBrowser(const Scene &scene, int patience);
    bool enterViewer(const Scene &scene);
    bool isBusy() const;

    QTemporaryDir scratch;
    QMap<QString, QByteArray> originals;
    QString folder;
    int folderCount = 0;
    QString untouched; // what contents() answers for a new folder
    std::unique_ptr<ProgramServices> services;
    MyThumbSettings firstThumbSettings;
    ViewSettings firstViewSettings;
    std::unique_ptr<Lumora> lumora;
};

} // namespace testing
