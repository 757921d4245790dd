/*
 * Empties both live lists as well as the settings, because a later save writes an empty list as
 * empty instead of restoring old entries.
 */
#include "views/folders/purgehistories.h"

#include "views/folders/recentfilesmenu.h"
#include "views/folders/recentfolder.h"

void purgeHistories(QSettings &store)
{
    RecentFilesMenu::instance()->clear();
    RecentFolder::instance()->clear();
    for (const char *key : { "Start/History", "Convert/InputPathname", "Convert/History", "Search/default",
             "Search/folder", "Start/LastFilename", "Start/PathBrowser" })
        store.setValue(key, QString());
}
