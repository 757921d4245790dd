#include "settings/storedrecords.h"

#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/loadoptions.h"
#include "views/files/openwith.h"

static void writeRecords(QSettings &store)
{
    LoadOptions::instance()->write("Load", &store);
    LoadOptions::instance()->saveSettings.writeSave("Save", &store);
    OpenWith::instance()->save(&store);
    CompanionFiles::instance()->writeSettings(store);
    MyThumbSettings::instance()->save(store);
    ViewSettings::instance()->save(store);
    FileTypeManager::instance()->writeCategories(store);
    AppSettings::instance()->save(store);
}

// When the disk gets full in the middle, QSettings stores the first part of the file and reports no error.
static bool syncWhole(const QString &path)
{
    // Objects of one file share their changes, but the status of an old one may stem from long ago.
    QSettings store(path, QSettings::IniFormat);
    store.sync();
    QFile file(path);
    if (store.status() == QSettings::AccessError || !file.open(QIODevice::ReadOnly))
        return false;
    const QByteArrayList lines = file.readAll().split('\n');
    const auto holdsKey = [](const QByteArray &line) { return line.contains('='); };
    return std::count_if(lines.begin(), lines.end() - 1, holdsKey) >= store.allKeys().size();
}

bool saveSettingsRecords(QSettings &store)
{
    // A file that was cut has made room for the second attempt, and memory still holds every key.
    for (int attempt = 0; attempt < 2; ++attempt) {
        writeRecords(store);
        if (syncWhole(store.fileName()))
            return true;
    }
    return false;
}
