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
    LoadOptions::instance()->copySettings.writeSave("SaveAs", &store);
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

// The records as they were loaded or last saved; empty when nobody has asked for that.
static QVariantMap knownValues;

static QVariantMap currentValues()
{
    // No file can have this name, so these settings never leave the memory.
    QSettings memory("/dev/null/settings", QSettings::IniFormat);
    writeRecords(memory);
    QVariantMap values;
    for (const QString &key : memory.allKeys())
        values.insert(key, memory.value(key));
    return values;
}

void rememberSettingsRecords()
{
    knownValues = currentValues();
}

static void writeChanges(QSettings &store)
{
    const QVariantMap values = currentValues();
    for (auto known = knownValues.cbegin(); known != knownValues.cend(); ++known) {
        if (!values.contains(known.key()))
            store.remove(known.key());
    }
    for (auto entry = values.cbegin(); entry != values.cend(); ++entry) {
        if (*entry != knownValues.value(entry.key()) || !store.contains(entry.key()))
            store.setValue(entry.key(), *entry);
    }
    knownValues = values;
}

bool saveSettingsRecords(QSettings &store)
{
    if (knownValues.isEmpty())
        writeRecords(store);
    else
        writeChanges(store);
    if (syncWhole(store.fileName()))
        return true;
    // A file that was cut has made room for the second attempt, and memory still holds every key.
    for (const QString &key : store.allKeys())
        store.setValue(key, store.value(key));
    return syncWhole(store.fileName());
}
