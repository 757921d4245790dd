/*
 * Has each settings record write itself into the given store, one after another on the caller's
 * thread, and reports nothing itself.
 */
#include "settings/storedrecords.h"

#include "app/core/appsettings.h"
#include "app/core/filetypemanager.h"
#include "app/core/mythumbsettings.h"
#include "app/core/viewsettings.h"
#include "browser/model/companionfiles.h"
#include "files/openwith.h"
#include "image/loadoptions.h"

void saveSettingsRecords(QSettings &store)
{
    LoadOptions::instance()->write("Load", &store);
    LoadOptions::instance()->saveSettings.writeSave("Save", &store);
    OpenWith::instance()->save(&store);
    CompanionFiles::instance()->writeSettings(store);
    MyThumbSettings::instance()->save(store);
    ViewSettings::instance()->save(store);
    FileTypeManager::instance()->writeCategories(store);
    AppSettings::instance()->save(store);
    // QSettings may hold changes back; only after this does its status cover the writes above.
    store.sync();
}
