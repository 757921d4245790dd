#include "core/jobsettings.h"
#include "tests/image/testimages.h"
#include "tests/support/madefiles.h"
#include "tools/create/videogalleryprocess.h"

using namespace testing;

class VideoGalleryTest : public QObject {
    Q_OBJECT

    const QTemporaryDir scratch;
    // Ten seconds with a single key frame. The first half is red, the second green.
    const QString film = scratch.filePath("film.mp4");

    static void setUp(VideoGalleryProcess *process)
    {
        process->width = 1024;
        process->spacing = 4;
        process->columns = process->rows = 2;
        process->fontSize = 18;
        process->fontColor = Qt::white;
        process->fontBackColor = Qt::blue;
        process->borderColor = Qt::yellow;
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        QVERIFY(
            ffmpeg({ "-f", "lavfi", "-i", "color=red:320x240:d=10:r=10,drawbox=0:0:320:240:lime:fill:enable='gte(t,5)'",
                "-g", "1000", "-pix_fmt", "yuv420p", film }));
    }

    void arrangesFrames()
    {
        VideoGalleryProcess process;
        setUp(&process);
        QImage sheet = process.createSheet(film).toImage();
        QCOMPARE(sheet.size(), QSize(1024, 2 * 240 + 3 * 4));
        // 93 pixels into cells that are 506 wide.
        for (const auto &[x, y, color] : { std::tuple(96, 100, qRgb(0, 0, 255)), std::tuple(98, 100, qRgb(255, 0, 0)),
                 std::tuple(415, 100, qRgb(255, 0, 0)), std::tuple(418, 100, qRgb(0, 0, 255)),
                 std::tuple(608, 100, qRgb(255, 0, 0)), std::tuple(98, 250, qRgb(0, 255, 0)),
                 std::tuple(925, 486, qRgb(0, 255, 0)), std::tuple(925, 489, qRgb(0, 0, 255)) })
            QVERIFY2(isNear(sheet.pixel(x, y), color), qPrintable(QString("%1 %2").arg(x).arg(y)));

        process.drawBorder = process.info = process.timecode = true;
        process.width = 300;
        sheet = process.createSheet(film).toImage();
        // Cells of 142 x 106 below the text.
        const int header = sheet.height() - 2 * (106 + 2) - 3 * 4;
        QVERIFY(header > 5 * 18);
        QCOMPARE(sheet.pixel(4, header + 50), qRgb(255, 255, 0));
        QCOMPARE(sheet.pixel(4 + 143, header + 50), qRgb(255, 255, 0));
        QVERIFY(isNear(sheet.pixel(5, header + 10), qRgb(255, 0, 0)));
        QVERIFY(isNear(sheet.pixel(2, header + 50), qRgb(0, 0, 255)));

        process.start = 50;
        sheet = process.createSheet(film).toImage();
        QVERIFY(isNear(sheet.pixel(8, header + 10), qRgb(0, 255, 0)));
    }

    void namesWhatItCannotRead()
    {
        VideoGalleryProcess process;
        setUp(&process);
        const QString damaged = scratch.filePath("damaged.mp4");
        QVERIFY(writeFile(damaged, readFile(film).left(700)));
        process.files = QStringList{ film, damaged, film };
        QStringList names;
        connect(&process, &VideoGalleryProcess::imageCreated, &process, [&](const QString &name) { names += name; });
        QSignalSpy progress(&process, &VideoGalleryProcess::progressChanged);
        giveSettings(&process);
        static_cast<QThread &>(process).start();
        QVERIFY(process.wait());
        QTRY_COMPARE(names, QStringList({ "film.", "film." }));
        QCOMPARE(progress.count(), 3);
        QCOMPARE(process.unreadable, QStringList(damaged));
    }
};

TEST_CLASS(VideoGalleryTest)
#include "videogallery_test.moc"
