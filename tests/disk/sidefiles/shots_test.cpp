/*
 * Checks how a list of file names is split into shots, the files that make up one photo, and how
 * such a group gets a new name. shotsOf() works on names alone, so most cases need no disk; the
 * finder and takenBaseNames() are tried on real folders. Upper and lower case run through all of
 * it: names that differ only in case belong together until two files claim the same role.
 */
#include "core/filetypemanager.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/shots.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"

#include <QSettings>

class ShotsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        testing::startImageLibrary();
        QSettings none(QDir::homePath() + "/none.ini", QSettings::IniFormat);
        // Filled from a settings file that nothing here writes, so that the groups don't depend on
        // a user's own settings.
        CompanionFiles::instance()->readSettings(none);
        FileTypeManager::instance()->readCategories(none);
    }

    void whatBelongsTogether()
    {
        // In `shots` a bar parts the groups, and the order within a group counts as well. A
        // sidecar without an extension in its name goes to the first group that fits: a.xmp joins
        // a.jpg and not a.png.
        const struct {
            const char *names, *shots;
        } cases[] = {
            { "a.JPG a.wav a.xmp a.CR2 a.MOV b.jpg", "a.CR2 a.JPG a.MOV a.wav a.xmp | b.jpg" },
            { "a.jpg a.jpg.xmp a.png a.png.xmp a.xmp", "a.jpg a.jpg.xmp a.xmp | a.png a.png.xmp" },
            { "a.dng a.dng.pp3 a.heic a.tif", "a.dng a.heic a.dng.pp3 | a.tif" },
            { "a.b.jpg a.c.jpg a.b.xmp a.jpg", "a.b.jpg a.b.xmp | a.c.jpg | a.jpg" },
            { "a.jpg a.jpg.png", "a.jpg | a.jpg.png" },
            // Two photos, or one whose parts are spelled differently.
            { "A.jpg a.jpg a.xmp A.xmp", "A.jpg A.xmp | a.jpg a.xmp" },
            { "a.JPG a.jpg a.jpg.xmp a.JPG.xmp", "a.JPG a.JPG.xmp | a.jpg a.jpg.xmp" },
            { "IMG.CR2 img.jpg Img.XMP", "IMG.CR2 img.jpg Img.XMP" },
            { "a.xmp a.wav", "a.xmp a.wav" },
            { "a.jpg a_01.jpg.xmp a_02.jpg a_02.jpg.xmp", "a.jpg a_01.jpg.xmp | a_02.jpg a_02.jpg.xmp" },
            { "a(1).jpg a.jpg a.jpg(1).json a.jpg.supplemental-metadata.json",
                "a(1).jpg a.jpg(1).json | a.jpg a.jpg.supplemental-metadata.json" },
            { "a.AAE a.HEIC a.MOV b.AAE", "a.HEIC a.MOV a.AAE | b.AAE" },
            { "notes a.jpg a", "notes | a.jpg | a" },
        };
        for (const auto &c : cases) {
            QStringList found;
            for (const Shot &shot : shotsOf(QString(c.names).split(' ')))
                found.append(shot.names.join(' '));
            // Both the grouping and the order are compared in one string, so a failure shows the
            // whole result.
            QCOMPARE(found.join(" | "), QString(c.shots));
        }
    }

    void whoseSidecarItIsWhereNamesDifferByCase()
    {
        const QTemporaryDir place;
        const QString folder = place.path() + '/';
        for (const char *name : { "a.JPG", "a.jpg", "a.jpg.xmp", "a.jpg_original" })
            QVERIFY(testing::writeFile(folder + name, "x"));
        // While a.jpg is there, the sidecar and the backup spelled like it are its own, and a.JPG
        // gets neither.
        QCOMPARE(CompanionFinder().followers(folder, "a.JPG", {}) + CompanionFinder().backups(folder, "a.JPG"),
            QStringList());
        QCOMPARE(CompanionFinder().followers(folder, "a.jpg", {}), QStringList("a.jpg.xmp"));
        // Not shared, because the one picture that owns it is in the set that leaves.
        QVERIFY(!CompanionFinder().isShared(folder + "a.jpg.xmp", { folder + "a.jpg" }));
        QVERIFY(QFile::remove(folder + "a.jpg"));
        // With a.jpg gone the same sidecar falls to a.JPG, whose name fits but for its case. Each
        // question gets a new finder, so this answer comes from the folder as it is now.
        QCOMPARE(CompanionFinder().followers(folder, "a.JPG", {}), QStringList("a.jpg.xmp"));
    }

    void filmsOfLivePhotos()
    {
        // Only A.MOV has a picture of its name in its own folder: b.mov has none, and a.mov lies
        // in /q while a.HEIC lies in /p.
        QStringList paths{ "/p/a.HEIC", "/p/A.MOV", "/p/b.mov", "/q/a.mov", "/p/c.jpg", "/p/c.xmp" };
        QCOMPARE(takeFilmsOfPictures(&paths), QStringList("/p/A.MOV"));
        // The films taken are removed from the list, and the rest keeps its order.
        QCOMPARE(paths, QStringList({ "/p/a.HEIC", "/p/b.mov", "/q/a.mov", "/p/c.jpg", "/p/c.xmp" }));
    }

    void oneNewNameForAll()
    {
        const QTemporaryDir folder;
        for (const char *name : { "Trip.xmp", "trip_1.JPG", "Trip_2.jpg.xmp", "Trip.3.jpg" })
            QVERIFY(testing::writeFile(folder.filePath(name), "x"));
        // Base names come back in lower case, so a new name can be checked without regard to case.
        // Trip_2.jpg.xmp loses both extensions, but Trip.3.jpg only the last, as ".3" is part of
        // the name.
        QCOMPARE(takenBaseNames(folder.path()), QSet<QString>({ "trip", "trip_1", "trip_2", "trip.3" }));
        const Shot shot = shotsOf({ "a.b.CR2", "a.b.JPG", "a.b.JPG.xmp" }).first();
        // Only the common base "a.b" is replaced; all that follows it stays, here ".JPG.xmp".
        QCOMPARE(shot.nameOf("a.b.JPG.xmp", "Trip_3"), QString("Trip_3.JPG.xmp"));
        const Shot download{ { "a(1).jpg", "a.jpg(1).json" } };
        // The number of a download stands behind the extension in the sidecar's name but belongs
        // to the base. It goes when the base becomes "b" and returns to its place when the new
        // base is "a(1)".
        QCOMPARE(download.nameOf("a.jpg(1).json", "b"), QString("b.jpg.json"));
        QCOMPARE(download.nameOf("a.jpg(1).json", "a(1)"), QString("a.jpg(1).json"));
    }
};

TEST_CLASS(ShotsTest)
#include "shots_test.moc"
