// Whose a side file is: which of them go with a photo, and which are needed by another one.
#include "core/filetypemanager.h"
#include "disk/sidefiles/companionfiles.h"
#include "metadata/writing/sidecars.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"

#include <QSettings>

#include <functional>

// The tests build real folders of tiny files and ask CompanionFinder about them: leftSidecars()
// for what nobody needs once some photos leave, followers() for what goes with one photo, and
// isShared() for what a remaining photo still reads.
class CompanionFilesTest : public QObject {
    Q_OBJECT

    // "a.xmp=DNG" is a sidecar that names its file's extension.
    static void make(const QString &folder, const QStringList &files)
    {
        for (const QString &file : files) {
            // Everything after the first '=' is the owner, so a plain "a.xmp" has none and becomes
            // an empty file, while "a.xmp=DNG" becomes a file a.xmp that holds
            // photoshop:SidecarForExtension="DNG".
            const QString owner = file.section('=', 1);
            const QString text = owner.isEmpty() ? QString() : "photoshop:SidecarForExtension=\"" + owner + '"';
            QVERIFY(testing::writeFile(folder + file.section('=', 0, 0), text.toUtf8()));
        }
    }

    // Names are appended to the folder as they are, so the folder has to end in a slash. A set,
    // because the order in which sidecars are found doesn't matter to the callers.
    static QSet<QString> pathsOf(const QString &folder, const QStringList &names)
    {
        QSet<QString> paths;
        for (const QString &name : names)
            paths.insert(folder + name);
        return paths;
    }

    // Calls `visit` with each choice of up to `most` of the names.
    static void visitChoices(const QStringList &names, int most,
        const std::function<void(const QStringList &chosen)> &visit, const QStringList &chosen = {})
    {
        // The choice so far is visited before it grows, so the empty one comes first. Later picks
        // are taken only from the names behind the last one, which gives each combination once: a,
        // b, c with most = 2 gives none, a, ab, ac, b, bc, c.
        visit(chosen);
        for (int i = 0; i < names.size() && chosen.size() < most; ++i)
            visitChoices(names.mid(i + 1), most, visit, chosen + QStringList(names[i]));
    }

private slots:
    void initTestCase()
    {
        testing::startImageLibrary();
        // Nothing is written to this file here; both singletons are read from it so that the
        // expected results don't hang on a user's own settings.
        QSettings none(QDir::homePath() + "/none.ini", QSettings::IniFormat);
        CompanionFiles::instance()->readSettings(none);
        FileTypeManager::instance()->readCategories(none);
    }

    void sidecarsGoWithTheLastOfTheirPictures()
    {
        // `gone` are the photos that leave together, `left` the sidecars nobody needs afterwards.
        // In the first row a.xmp isn't left, since a.png still uses it; in the second a.png goes
        // too, and a.xmp is left as well.
        const struct {
            const char *files, *gone, *left;
        } cases[] = {
            { "a.jpg a.png a.xmp a.jpg.xmp", "a.jpg", "a.jpg.xmp" },
            { "a.jpg a.png a.xmp a.jpg.xmp", "a.jpg a.png", "a.jpg.xmp a.xmp" },
            { "a.JPG a.jpg a.jpg.xmp", "a.JPG", "" },
            { "a.JPG a.jpg.xmp", "a.JPG", "a.jpg.xmp" },
            // What only lies beside it owns nothing.
            { "a.mp4 a.srt a.thm a.xmp", "a.mp4", "a.xmp" },
            { "a.jpg a.gpx a.json a.log a.bak a.xmp", "a.jpg", "a.xmp" },
            { "a.jpg a.iiq a.xmp", "a.jpg", "" },
            { "a.jpg a.iiq a.xmp", "a.iiq a.jpg", "a.xmp" },
            // The sidecar says itself whose it is, if that photo is there.
            { "a.jpg a.dng a.xmp=DNG", "a.dng", "a.xmp" },
            { "a.jpg a.dng a.xmp=DNG", "a.jpg", "" },
            { "a.jpg a.png a.xmp=DNG", "a.jpg", "" },
        };
        for (const auto &c : cases) {
            const QTemporaryDir place;
            const QString folder = place.path() + '/';
            make(folder, QString(c.files).split(' '));
            const QStringList gone = QString(c.gone).split(' ');
            // The photos may have gone already.
            for (const bool isListed : { true, false }) {
                // The pass with all files present has to come first, because the second one
                // deletes them. There the finder is told beforehand which photos are leaving, as
                // it can't find them in the folder any more.
                const QSet<QString> leaving = pathsOf(folder, gone);
                CompanionFinder finder(isListed ? QStringList() : leaving.values());
                QSet<QString> left;
                for (const QString &name : gone) {
                    QVERIFY(isListed || QFile::remove(folder + name));
                    // Each photo is asked about with the whole set that is leaving, and the
                    // answers are joined, so it doesn't matter which of two owners reports a
                    // shared sidecar.
                    for (const QString &path : finder.leftSidecars(folder + name, leaving))
                        left.insert(path);
                }
                // Without SkipEmptyParts an empty `left` would split into one empty name, and the
                // folder itself would be expected.
                QCOMPARE(left, pathsOf(folder, QString(c.left).split(' ', Qt::SkipEmptyParts)));
            }
        }
    }

    void aSidecarFollowsNoneButItsOwnPicture()
    {
        const struct {
            const char *files, *picture, *followers;
        } cases[] = {
            { "a.jpg a.dng a.xmp", "a.jpg", "a.xmp" },
            { "a.jpg a.dng a.xmp=DNG", "a.jpg", "" },
            { "a.jpg a.dng a.xmp=DNG a.jpg.xmp", "a.jpg", "a.jpg.xmp" },
            { "a.jpg a.dng a.xmp=DNG", "a.dng", "a.xmp" },
            { "a.jpg a.png a.xmp=DNG", "a.jpg", "a.xmp" }, // it has gone
            { "a.JPG a.jpg a.xmp a.jpg.xmp", "a.JPG", "a.xmp" },
        };
        for (const auto &c : cases) {
            const QTemporaryDir place;
            const QString folder = place.path() + '/';
            make(folder, QString(c.files).split(' '));
            // Compared as lists, so the order of the followers counts here, unlike in the test
            // above.
            QCOMPARE(CompanionFinder().followers(folder, c.picture, {}),
                QString(c.followers).split(' ', Qt::SkipEmptyParts));
        }
    }

    // In all folders of a few files, whichever pictures leave.
    void noPictureLosesWhatItReads()
    {
        // Thirteen names, up to four at a time, make 1 + 13 + 78 + 286 + 715 = 1093 folders. a.xmp
        // and a.xmp=DNG are the same file on disk; when both are chosen, the one written later,
        // with the DNG owner, stands.
        const QStringList names = QString(
            "a.jpg a.JPG a.dng a.mp4 a.iiq a.txt a.xmp a.xmp=DNG a.jpg.xmp a.JPG.xmp a.dng.xmp a.b.jpg a.b.xmp")
                                      .split(' ');
        const QTemporaryDir place;
        int number = 0;
        visitChoices(names, 4, [&](const QStringList &files) {
            // Each choice gets a numbered folder of its own, or files of earlier choices would
            // count as neighbours.
            const QString folder = place.path() + '/' + QString::number(++number) + '/';
            make(folder, files);
            // The pattern is tied to the end of the name, so a.jpg.xmp isn't taken for a picture.
            // a.iiq and a.txt are only there as neighbours.
            const QStringList pictures = files.filter(QRegularExpression("\\.(jpg|JPG|dng|mp4)$"));
            // One finder can serve all choices of a folder, since the pictures are only said to
            // leave and no file is removed.
            CompanionFinder finder;
            visitChoices(pictures, 4, [&](const QStringList &gone) {
                const QSet<QString> leaving = pathsOf(folder, gone);
                for (const QString &picture : pictures) {
                    // Only pictures that stay are checked: the sidecar such a picture reads must
                    // count as shared, whatever else leaves.
                    const QString sidecar = gone.contains(picture) ? QString() : sidecarOf(folder + picture).path;
                    QVERIFY2(sidecar.isEmpty() || finder.isShared(sidecar, leaving),
                        qPrintable(files.join(' ') + " without " + gone.join(' ') + ": " + sidecar));
                }
            });
        });
    }
};

TEST_CLASS(CompanionFilesTest)
#include "companionfiles_test.moc"
