#include "metadata/exiftool/exiftool.h"
#include "tests/support/testing.h"

#include <QProcess>
#include <QSemaphore>
#include <QtConcurrentRun>

class ExifToolTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;
    const QString photo = folder.filePath("-ä photo.jpg");
    ExifTool tool;

private slots:
    void initTestCase()
    {
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        QImage image(9, 7, QImage::Format_RGB32);
        image.fill(Qt::red);
        QVERIFY(image.save(photo));
    }

    void valuesCannotEndAReply()
    {
        tool.writeTags(photo, { "-XMP:Title={ready} {status 1}", "-Model=X100" }, false, false);
        QVERIFY(tool.succeeded());
        QCOMPARE(tool.tagValue(photo, "Title"), "{ready} {status 1}");
        QCOMPARE(tool.tagValue(photo, "EXIF:Model"), "X100");
    }

    void tagNamesCannotWrite()
    {
        const QByteArray before = testing::readFile(photo);
        for (const char *name : { "all=", "Model\n-all=", "Model\n", "" })
            QCOMPARE(tool.tagValue(photo, name), "");
        QCOMPARE(testing::readFile(photo), before);
    }

    void positionAndDates()
    {
        tool.writeGps(photo, "S12°30'18\"", "2°15'0.00\"w", -12.5, false);
        QVERIFY(tool.succeeded());
        QCOMPARE(tool.tagValue(photo, "Composite:GPSPosition#"), "-12.505 -2.25");
        QCOMPARE(tool.tagValue(photo, "Composite:GPSAltitude#"), "-12.5");
        tool.writeDates(photo, { QDate(2024, 1, 5), QTime(9, 3, 7) }, {}, {}, false, false);
        QVERIFY(tool.succeeded());
        QCOMPARE(tool.tagValue(photo, "DateTimeOriginal"), "2024:01:05 09:03:07");
        QCOMPARE(tool.tagValue(photo, "CreateDate"), "");
    }

    void failuresAreSeen()
    {
        tool.writeTags(folder.filePath("missing.jpg"), { "-Model=A" }, false, false);
        QVERIFY(!tool.succeeded());
        QVERIFY(tool.errorOutput().contains("missing.jpg"));
        tool.writeTags(photo, { "-Model=A\nB" }, false, false);
        QVERIFY(!tool.succeeded());

        // ExifTool calls a file without room for a value unchanged.
        const QString gif = folder.filePath("a.gif");
        QVERIFY(testing::writeFile(
            gif, QByteArray::fromBase64("R0lGODlhAQABAIAAAAAAAP///yH5BAAAAAAALAAAAAABAAEAAAICRAEAOw==")));
        tool.writeGps(gif, "N12°30'0\"", "E2°0'0\"", 0, false);
        QVERIFY(!tool.succeeded());
        tool.writeTags(gif, { "-GPSLatitude=" }, false, false);
        QVERIFY(tool.succeeded());
    }

    void deadProcessIsReplaced()
    {
        tool.execute({ "-stay_open", "false" });
        QVERIFY(!tool.succeeded());
        QCOMPARE(tool.tagValue(photo, "ImageWidth"), "9");
        auto *process = tool.findChild<QProcess *>();
        process->kill();
        process->waitForFinished();
        QCOMPARE(tool.tagValue(photo, "ImageHeight"), "7");
    }

    void workersHaveTheirOwnDriver()
    {
        const ExifTool *ours = ExifTool::instance();
        QSemaphore started;
        QFuture<bool> answer = QtConcurrent::run([&] {
            started.release();
            return ExifTool::instance() != ours && ExifTool::readAllTags(photo, true).contains("---- File ----");
        });
        started.acquire();
        QVERIFY(answer.result());
    }
};

TEST_CLASS(ExifToolTest)
#include "exiftool_test.moc"
