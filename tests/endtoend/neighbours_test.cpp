// Two programs side by side, as the user has a file manager beside ours: photos go from one to the other by the mouse.
#include "tests/endtoend/photosteps.h"
#include "tests/support/desktop.h"
#include "tests/support/programhome.h"
#include "tests/support/testing.h"

using namespace testing;

class NeighboursTest : public QObject {
    Q_OBJECT

    const std::unique_ptr<ProgramHome> home = std::make_unique<ProgramHome>(programPath("vistoria"));

    // Fills a half of the screen.
    bool openAt(int left, const QString &folder) const
    {
        home->start({ "." }, folder);
        if (!activeWindowIs('/' + folder + browserTitle))
            return false;
        placeActiveWindow({ left, 0, 800, 950 });
        return true;
    }

    // Where the lists have no photo.
    const QPoint inPhotos{ 750, 500 }, inBest{ 1550, 500 };

    bool dragsRedPhoto(const QPoint &target, const QString &folder) const
    {
        return repeatUntil([&] { dragToOtherProgram(patchesOf(red).value(0).center(), target); },
            [&] { return QFile::exists(home->filePath(folder) + "/a.png"); });
    }

    bool folderHolds(const QString &folder, const QStringList &names) const
    {
        return testing::folderHolds(home->filePath(folder), names);
    }

private slots:
    void photosGoThereAndBack()
    {
        QVERIFY(QDir(home->filePath("")).mkdir("best") && makePhotos(home->filePath("photos"), "png"));
        QVERIFY(openAt(0, "photos") && hasThumbnails({ red, green, violet }));
        QVERIFY(openAt(800, "best"));

        QVERIFY(dragsRedPhoto(inBest, "best"));
        QVERIFY(folderHolds("best", { "a.png" }) && folderHolds("photos", { "b.png", "c.png" }));
        QVERIFY(eventually([&] { return patchesOf(red).value(0).left() > inPhotos.x(); }));
        QVERIFY(dragsRedPhoto(inPhotos, "photos"));
        QVERIFY(folderHolds("best", {}) && folderHolds("photos", { "a.png", "b.png", "c.png" }));
    }
};

TEST_CLASS(NeighboursTest)
#include "neighbours_test.moc"
