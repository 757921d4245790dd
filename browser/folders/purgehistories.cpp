/*
 * Clears the two singletons for recent files and folders, then overwrites the history keys with
 * empty text; the keys themselves stay in the store.
 */
#include "browser/folders/purgehistories.h"

#include "browser/folders/recentfilesmenu.h"
#include "browser/folders/recentfolder.h"

void purgeHistories(QSettings &store)
{
    RecentFilesMenu::instance()->clear();
    RecentFolder::instance()->clear();
    for (const char *key : { "Start/History", "Convert/InputPathname", "Convert/History", "Search/default",
             "Search/folder", "Start/LastFilename", "Start/PathBrowser" })
        store.setValue(key, QString());
}
