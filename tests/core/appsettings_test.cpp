/*
 * Checks where settings are stored, how they survive a move of the store or the catalog, and how
 * free names for copies are found. Many tests work on the shared AppSettings and CDB instances and
 * on real files in the application data folder, so cleanup() resets the settings after each one.
 * Tests that connect the catalog close it themselves at their end.
 */
#include "catalog/cdb.h"
#include "catalog/changelocations.h"
#include "core/appsettings.h"
#include "core/filenames.h"
#include "tests/support/testing.h"
#include "tools/share/password.h"

#include <QSettings>

class AppSettingsTest : public QObject {
    Q_OBJECT

    static void moveStoreTo(int mode)
    {
        // Starts from the present locations so that the catalog and thumbnails stay where they
        // are.
        StoreLocations places = AppSettings::instance()->locations();
        places.mode = mode;
        changeLocations(places);
    }

private slots:
    void cleanup()
    {
        // The instance goes first: a QSettings object writes its pending changes when destroyed
        // and could bring back the file removed next.
        AppSettings::destroyInstance();
        QFile::remove(AppSettings::appDataFolder() + "lumora.ini");
        QSettings("Lumora", "Vistoria").clear();
    }

    void choosesItsStore()
    {
        QTemporaryDir dir;
        const QString ini = dir.filePath("mine.ini");
        // The file doesn't exist at this point; the next lines create it, and then it is used.
        QCOMPARE(AppSettings({ "x", "-ini", ini, "-testnew" }).settingsMode(), 0);
        QVERIFY(testing::writeFile(ini, ""));
        QCOMPARE(AppSettings({ "x", "-ini", ini }).settings().fileName(), ini);

        // A value in the native store is not enough to select that store. That takes the locations
        // written below, which give mode 3.
        QSettings("Lumora", "Vistoria").setValue("Start/other", 1);
        QCOMPARE(AppSettings().settingsMode(), 0);
        // The thumbnails' own folder is empty here, and with the 4 before it they use the
        // catalog's folder.
        AppSettings::writeLocations({ AppSettings::NativeStore, 0, "", 2, "/photos/db/", 4, "" });
        AppSettings native;
        QCOMPARE(native.settingsMode(), 3);
        native.load(native.settings());
        QCOMPARE(native.thumbnailDbFolder(), "/photos/db/");
        QCOMPARE(native.settingsFolder(), AppSettings::appDataFolder());
    }

    void readsAndWritesItsGroups()
    {
        QTemporaryDir dir;
        const QString ini = dir.filePath("a.ini");
        // QSettings writes a group that is really called "General" as "%General", to tell it from
        // keys without a group.
        QVERIFY(testing::writeFile(ini,
            "[%General]\nundoMax=9\nm_copyTemplate=4\nversion=1.2.0\n[Policy]\nsettings=false\nNoMenuAllCategories=1\n"));
        AppSettings first({ "x", "-ini", ini });
        first.load(first.settings());
        QCOMPARE(first.undoMax, 9);
        QCOMPARE(first.policy, 0x11u);
        QVERIFY(!first.useAnonymousLogs); // nobody was asked
        // Under this policy a changed option isn't saved, so the second object reads 9 again. The
        // remembered answer for 12 is stored all the same.
        first.undoMax = 1;
        first.showAgainResults[12] = 3;
        first.save(first.settings());

        AppSettings second({ "x", "-ini", ini });
        second.load(second.settings());
        QCOMPARE(second.undoMax, 9);
        QCOMPARE(second.copyTemplate, 4);
        QCOMPARE(second.showAgainResults.value(12), 3);
        // Versions compare number by number: 1.6.10 is older than 1.8.8 because 6 < 8, and 1.10.0
        // is newer although it sorts before 1.8 as text. An incomplete "1.8" gives false.
        QVERIFY(second.isVersionAtLeast("1.8.8") && second.isVersionAtLeast("1.6.10"));
        QVERIFY(!second.isVersionAtLeast("1.10.0") && !second.isVersionAtLeast("1.8"));
    }

    void copyNamesAreFree()
    {
        // The odd names are deliberate: "%2" and "%3" look like the place markers of
        // QString::arg() and must come through unchanged, and a backslash is an ordinary character
        // in a Unix file name.
        const struct {
            int style;
            const char *name, *first, *second;
        } cases[] = {
            { 0, "photo.jpg", "photo - Copy.jpg", "photo - Copy (2).jpg" },
            { 1, "photo.jpg", "Copy of photo.jpg", "Copy (2) of photo.jpg" },
            { 2, "notes", "notes-Copy", "notes-Copy (2)" },
            { 3, "a%2b%3.jpg", "a%2b%3-(1).jpg", "a%2b%3-(2).jpg" },
            { 4, "a\\b.jpg", "a\\b-1.jpg", "a\\b-2.jpg" },
        };
        AppSettings settings;
        {
            QTemporaryDir dir;
            // In UTF-8 this takes 123 * 2 + 1 + 4 + 4 = 255 bytes, the usual limit for a file
            // name. The copy needs 7 bytes for " - Copy", so the base shrinks to 122 * 2 = 244,
            // and 244 + 7 + 4 is 255 again. Cutting must count bytes, yet never split a character.
            const QString longest = QString(123, QChar(0xE9)) + QString::fromUtf8("x\xF0\x9F\x98\x80.jpg");
            QVERIFY(testing::writeFile(dir.filePath(longest), "x"));
            QCOMPARE(
                settings.copyNameFor(dir.filePath(longest)), dir.filePath(QString(122, QChar(0xE9)) + " - Copy.jpg"));
        }
        for (const auto &c : cases) {
            QTemporaryDir dir;
            settings.copyTemplate = c.style;
            // Each round takes the name it was just given: a free name is returned as it is, then
            // come the first and the second copy.
            for (const char *expected : { c.name, c.first, c.second }) {
                QCOMPARE(settings.copyNameFor(dir.filePath(c.name)), dir.filePath(expected));
                QVERIFY(testing::writeFile(dir.filePath(expected), "x"));
            }
        }
    }

    void namesGoOnBeyondAThousand()
    {
        QTemporaryDir dir;
        testing::writeFile(dir.filePath("a.tif"), "");
        for (int n = 1; n <= 1000; ++n)
            testing::writeFile(dir.filePath(QString("a-%1.tif").arg(n)), "");
        AppSettings settings;
        settings.copyTemplate = 4;
        QCOMPARE(settings.makeCopyName(dir.path() + '/', "a", "tif"), "a-1001.tif");

        // A link to nowhere fails an ordinary existence check, but its name is taken nevertheless.
        QVERIFY(QFile::link("nowhere", dir.filePath("a_1.tif")));
        QCOMPARE(numberedFileName(dir.path(), "a", "tif"), dir.filePath("a_2.tif"));
    }

    void aMovedStoreKeepsEverything()
    {
        AppSettings::instance()->settings().setValue("SMTP/password", encryptPassword("open sesame"));
        for (int mode : { AppSettings::NativeStore, AppSettings::UserFolder }) {
            moveStoreTo(mode);
            // Forces the next access to find the store from what is on disk, as after a restart.
            AppSettings::destroyInstance();
            QSettings &settings = AppSettings::instance()->settings();
            QCOMPARE(AppSettings::instance()->settingsMode(), mode);
            QCOMPARE(decryptPassword(settings.value("SMTP/password").toString()), "open sesame");
            // The file holds a password, so others may not read it.
            QVERIFY(!(QFile::permissions(settings.fileName()) & (QFile::ReadGroup | QFile::ReadOther)));
            // With this file gone, the move back to the user folder has to write everything
            // afresh.
            if (mode == AppSettings::NativeStore)
                QFile::remove(AppSettings::appDataFolder() + "lumora.ini");
        }
    }

    void thumbnailsFollowTheCatalog()
    {
        AppSettings *settings = AppSettings::instance();
        QVERIFY(CDB::instance()->isConnected());
        // The temporary object writes its file as soon as the statement ends.
        QSettings(settings->userDataFolder() + "bookmark.ini", QSettings::IniFormat).setValue("a", 1);

        // So do searches, templates, own lists and add-ons, but what is there stays, and no photo comes along.
        QTemporaryDir dir;
        const QString target = dir.filePath("new/"), home = settings->userDataFolder();
        for (const char *name :
            { "search.ini", "press.iptc", "country.txt", "AddOns/faces/model.bin", "batch_log.txt", "a.jpg" })
            QVERIFY(testing::writeFile(home + name, "mine"));
        // Already there before the change, so it must win over the "mine" of the old folder.
        QVERIFY(testing::writeFile(target + "press.iptc", "present"));
        changeLocations({ 0, 2, target, 2, target, 4, "" });
        for (const char *name : { "search.ini", "country.txt", "AddOns/faces/model.bin" })
            QCOMPARE(testing::readFile(target + name), QByteArray("mine"));
        QCOMPARE(testing::readFile(target + "press.iptc"), QByteArray("present"));
        QVERIFY(!QFile::exists(target + "batch_log.txt") && !QFile::exists(target + "a.jpg"));
        QVERIFY(CDB::instance()->isConnected());
        QVERIFY(QFile::exists(target + "bookmark.ini"));
        // The databases are copied, not moved: the old folder keeps its own.
        for (const char *name : { "Lumora.db", "Thumb.db" })
            QVERIFY(QFile::exists(target + name) && QFile::exists(AppSettings::appDataFolder() + name));
        CDB::instance()->close();
    }

    void aCatalogThatIsThereIsNeitherLostNorTakenUnasked()
    {
        AppSettings *settings = AppSettings::instance();
        const StoreLocations home = settings->locations();
        QTemporaryDir dir;
        StoreLocations away = home;
        away.dbFlag = AppSettings::CustomFolder;
        away.dbFolder = dir.path() + '/';
        // Both helpers go through CDB::instance() at each call and so deal with whichever catalog
        // is open at that moment.
        const auto rating = [] { return CDB::instance()->getRating(CDB::instance()->getImageId("/p/a")); };
        const auto rate = [](int stars) { CDB::instance()->setRating("/p/a", stars, 1, QDateTime::currentDateTime()); };

        CDB::instance()->open();
        rate(1);
        QVERIFY(changeLocations(away));
        QCOMPARE(rating(), 1);
        // From here on the stars tell the catalogs apart: the one at home has 1, the one in the
        // other folder 2.
        rate(2);
        const struct {
            CatalogChoice choice;
            int stars;
            bool moved;
        } cases[] = {
            { CatalogChoice::ChangeNothing, 2, false },
            { CatalogChoice::BringTheOpenOne, 2, true },
            { CatalogChoice::UseTheOneThere, 1, true },
        };
        const QString there = AppSettings::appDataFolder();
        const auto bring = [](const QString &, const QString &) { return CatalogChoice::BringTheOpenOne; };
        // Another connection to either end, the open catalog or the one at the target, has to stop
        // the change and leave everything as it was.
        for (const QString &folder : { away.dbFolder, there }) {
            SqlConnection otherInstance;
            QVERIFY(otherInstance.open((folder + "Lumora.db").toUtf8(), SqlConnection::Access::existing));
            bool isOpenElsewhere = false;
            QVERIFY(!changeLocations(home, bring, &isOpenElsewhere));
            QVERIFY(isOpenElsewhere && rating() == 2 && settings->catalogFolder() == away.dbFolder);
        }
        // A folder with the name of the partial copy makes writing it fail. The catalog at the
        // target must then still be there, and not renamed either.
        QVERIFY(QDir(there).mkdir("Lumora.db.part"));
        QVERIFY2(!changeLocations(home, bring), "the copy can't be written");
        QVERIFY(QDir(there).rmdir("Lumora.db.part") && rating() == 2);
        QVERIFY(QFile::exists(there + "Lumora.db") && !QFile::exists(there + "Lumora_1.db"));
        for (const auto &c : cases) {
            int questions = 0;
            QVERIFY(changeLocations(home, [&](const QString &, const QString &) { return ++questions, c.choice; }));
            QCOMPARE(questions, 1);
            QCOMPARE(rating(), c.stars);
            QCOMPARE(settings->catalogFolder() == there, c.moved);
            // When the open catalog is brought along, the one it replaces is kept as Lumora_1.db.
            QCOMPARE(QFile::exists(there + "Lumora_1.db"), c.choice == CatalogChoice::BringTheOpenOne);
            if (!c.moved)
                continue;
            // Back to the beginning, with the old catalog in its place.
            CDB::instance()->close();
            // Files may be exchanged because the catalog was closed just before. Afterwards home
            // has its 1 star again for the next case.
            if (QFile::exists(there + "Lumora_1.db"))
                QVERIFY(
                    QFile::remove(there + "Lumora.db") && QFile::rename(there + "Lumora_1.db", there + "Lumora.db"));
            CDB::instance()->open();
            // Nobody is asked here, and the catalog already in that folder is used: its 2 stars
            // are back, not the 1 from home.
            QVERIFY(changeLocations(away));
            QCOMPARE(rating(), 2);
        }
        CDB::instance()->close();
    }

    void anUnchangedPlaceMovesNothing()
    {
        QTemporaryDir dir;
        const QString ini = dir.filePath("mine.ini"), own = AppSettings::appDataFolder() + "lumora.ini";
        QVERIFY(
            testing::writeFile(ini, "[Start]\nstartupType=2\n") && testing::writeFile(own, "[Start]\nstartupType=0\n"));
        QVERIFY(QFile::setPermissions(ini, QFile::ReadOwner));
        AppSettings settings({ "x", "-ini", ini });
        // The mode is the one in use, so nothing may be copied: the own file keeps its 0 and
        // doesn't get the 2 from mine.ini.
        settings.moveStore(settings.locations().mode);
        QCOMPARE(settings.settings().fileName(), ini);
        QCOMPARE(testing::readFile(own), "[Start]\nstartupType=0\n");
    }
};

TEST_CLASS(AppSettingsTest)
#include "appsettings_test.moc"
