// Points the shared catalog at a new, empty folder for one test.
#pragma once

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/catalogsettings.h"
#include "image/zovfileinfo.h"
#include "tests/support/testing.h"

// The settings and the CDB are shared by the whole process, so a second fixture alive at the same
// time would redirect the first.
struct CatalogFixture {
    enum Start { Opened, Closed };

    // With Closed, open() runs while useCatalog is still false, so a test can put its own file at
    // path() before the first real open.
    explicit CatalogFixture(Start start = Opened)
    {
        AppSettings::instance()->dbFlag = AppSettings::CustomFolder;
        AppSettings::instance()->dbFolder = folder.path() + '/';
        catalogSettings() = CatalogSettings();
        catalogSettings().excludeRemovable = false;
        catalogSettings().useCatalog = start == Opened;
        db = CDB::instance();
        db->open();
        catalogSettings().useCatalog = true;
    }

    ~CatalogFixture()
    {
        // Handlers capture locals of the test, which are already gone when this runs, so close()
        // must not reach them.
        db->setFailureHandler({});
        db->close();
    }

    QString path(const QString &name = "Lumora.db") const { return folder.filePath(name); }

    int rate(const QString &filePath, int rating) const { return db->setRating(filePath, rating, 10, date); }

    // -1 for a file without a row.
    int ratingOf(const QString &filePath) const { return db->getRating(db->getImageId(filePath)); }

    // Stays -1 if no row arrives; with several rows the last one counts.
    int number(const QByteArray &sql) const
    {
        int value = -1;
        db->query(sql, {}, [&](const SqlRow &row) { value = row.integer(0); });
        return value;
    }

    static ZovFileInfo noPicture()
    {
        ZovFileInfo info;
        info.content = ZovFileInfo::NoPicture;
        return info;
    }

    const QDateTime date{ QDate(2024, 1, 2), QTime(3, 4, 5) };
    QTemporaryDir folder;
    CDB *db;
};
