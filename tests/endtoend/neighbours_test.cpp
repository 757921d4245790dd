// The program among others: photos go by the mouse to another one and back, as with a file manager, and the screen is
// captured.
#include "tests/endtoend/photosteps.h"
#include "tests/support/desktop.h"
#include "tests/support/desktopportal.h"
#include "tests/support/programhome.h"
#include "tests/support/testing.h"

#include <QImage>
#include <QPixmap>
#include <QScreen>

using namespace testing;

class NeighboursTest : public QObject {
    Q_OBJECT

    std::unique_ptr<ProgramHome> home;

    // Fills a half of the screen.
    bool openAt(int left, const QString &folder) const
    {
        home->start({ "." }, folder);
        if (!activeWindowIs('/' + folder + browserTitle))
            return false;
        placeActiveWindow({ left, 0, 800, 950 });
        return eventually([=] { return activeWindow().place.x() >= left; });
    }

    static bool isLeft(const QColor &photo) { return patchesOf(photo).value(0).left() < 800; }

    // To where the other window's list has no photo. Whoever drags at nothing moves the window, and then they may have
    // changed sides.
    bool dragsRedPhoto(const QString &folder) const
    {
        const auto drag = [&] {
            // Out of sight while its window finds its size.
            if (eventually([] { return !patchesOf(red).isEmpty(); }))
                dragToOtherProgram(patchesOf(red).value(0).center(), { isLeft(red) ? 1550 : 750, 500 });
        };
        return repeatUntil(drag, [&] { return QFile::exists(home->filePath(folder) + "/a.png"); });
    }

    bool folderHolds(const QString &folder, const QStringList &names) const
    {
        return testing::folderHolds(home->filePath(folder), names);
    }

private slots:
    void init() { home = std::make_unique<ProgramHome>(programPath("vistoria")); }
    void cleanup() { home.reset(); }

    void photosGoThereAndBack()
    {
        QVERIFY(QDir(home->filePath("")).mkdir("best") && makePhotos(home->filePath("photos"), "png"));
        QVERIFY(openAt(0, "photos") && hasThumbnails({ red, green, violet }));
        QVERIFY(openAt(800, "best"));

        QVERIFY(dragsRedPhoto("best"));
        QVERIFY(folderHolds("best", { "a.png" }) && folderHolds("photos", { "b.png", "c.png" }));
        QVERIFY(eventually([] { return isLeft(red) != isLeft(green); }));
        QVERIFY(dragsRedPhoto("photos"));
        QVERIFY(folderHolds("best", {}) && folderHolds("photos", { "a.png", "b.png", "c.png" }));
    }

    void capturesTheScreen()
    {
        QVERIFY(makePhotos(home->filePath("photos"), "png"));
        home->start({ "a.png" });
        QVERIFY(viewerShows(red));
        const DesktopPortal portal([taken = home->filePath("taken.png")](const QString &, const QVariantMap &) {
            QGuiApplication::primaryScreen()->grabWindow(0).save(taken);
            return QVariantMap{ { "uri", QUrl::fromLocalFile(taken).toString() } };
        });
        QProcess *capture = home->start({ "-capture=desktop," + home->filePath("capture.png") });
        QVERIFY(eventually([&] { return capture->state() == QProcess::NotRunning; }));
        QCOMPARE(capture->exitCode(), 0);
        const QImage picture(home->filePath("capture.png"));
        QCOMPARE(picture.size(), QSize(1600, 1000));
        QCOMPARE(picture.pixelColor(patchesOf(red).value(0).center()), red);
    }
};

TEST_CLASS(NeighboursTest)
#include "neighbours_test.moc"
