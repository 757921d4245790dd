// IPTC edits on real files, with ExifTool as the judge.
#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "items/model/itemmodel.h"
#include "items/operations/iptcjob.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "tests/support/dialogs.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/phototags.h"
#include "tests/support/testing.h"
#include "widgets/threadprogress.h"

#include <QPushButton>
#include <QRegularExpression>

constexpr int headline = 105;

// The missing twins of the file's values, and the header of a JPEG file that had none.
static bool mayBeAdded(const QString &tag, int mode)
{
    static const QRegularExpression inXmp(
        R"(^\[XMP-(dc|photoshop|iptcCore|lr)\]|^\[XMP-xmpMM\] InstanceID|^\[XMP-xmp\] Creat(orTool|eDate))");
    return tag.startsWith("[JFIF]") || (mode != IptcOnly && tag.contains(inXmp))
        || ((mode == XmpAndIptc || mode == IptcAndXmp)
            && tag.startsWith("[IPTC]")); // new data begin with what XMP tells
}

// Pictures that the library does not read, and WebP, which has no place for IIM.
static bool mayBeRefused(const QString &path, int mode)
{
    ZovFileInfo file;
    return !ZOV::loadInfo(path, file, true) || (mode == IptcOnly && path.endsWith(".webp"));
}

static const QMap<QString, const char *> knownDifferences = {
    { "exiv2-bug937.jpg 0", "Its unmarked UTF-8 gets the mark, so ExifTool reads it otherwise" },
    { "exiv2-bug937.jpg 1", "Its unmarked UTF-8 gets the mark, so ExifTool reads it otherwise" },
};

// As the editor does it: all of the file's values go back, one of them changed.
static bool changeHeadline(const QString &path, int mode)
{
    IptcFields fields;
    IptcRecord record;
    readIptcByMode(readIptcSource(path, mode).blocks, mode, &record);
    fields.fromRecord(&record, true);
    fields.setText(headline, "Grüße");
    return writeIptcFields(path, fields, { mode, 1, 0 }) != Written::Failed;
}

class IptcFilesTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    QString makePhoto(const QString &name)
    {
        QImage image(9, 7, QImage::Format_RGB32);
        image.fill(Qt::red);
        image.save(folder.filePath(name));
        ExifTool::instance()->writeTags(
            folder.filePath(name), { "-IPTC:Keywords=old", "-XMP:Title=Sea" }, false, false);
        return folder.filePath(name);
    }

private slots:
    void initTestCase()
    {
        testing::startImageLibrary();
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        zovInit(1);
    }

    void jobWritesEveryFile()
    {
        const QStringList photos = { makePhoto("a.jpg"), makePhoto("b.jpg") };
        ItemModel model;
        model.setItems({ new ItemData(photos[0]), new ItemData(photos[1]) });
        setIPTCStruct job;
        job.fields.setText(headline, "{Filename}");
        job.options.flags = IptcWriteOptions::KeepWhereNewIsEmpty;
        QVERIFY(runIptcJob(nullptr, &model, { 0, 1 }, job));
        QCOMPARE(model.itemAt(1)->iptcValue(headline), "b");
        for (const auto &[tag, value] :
            { std::pair("XMP:Headline", "a"), { "IPTC:Keywords", "old" }, { "XMP:Title", "Sea" } })
            QCOMPARE(ExifTool::instance()->tagValue(photos[0], tag), value);
    }

    void jobGoesOnAfterAFailureAndTellsOnce()
    {
        const QStringList files = { folder.filePath("bad1.jpg"), folder.filePath("bad2.jpg"), makePhoto("good.jpg") };
        QVERIFY(testing::writeFile(files[0], "no picture") && testing::writeFile(files[1], "no picture"));
        ItemModel model;
        model.setItems({ new ItemData(files[0]), new ItemData(files[1]), new ItemData(files[2]) });
        setIPTCStruct job;
        job.fields.setText(headline, "new");

        QStringList boxes;
        QObject user;
        testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            boxes.append(box->windowTitle());
            box->accept();
        });
        QVERIFY(!runIptcJob(nullptr, &model, { 0, 1, 2 }, job));
        QCOMPARE(boxes, QStringList("Error"));
        QCOMPARE(testing::readFile(files[0]), "no picture");
        QCOMPARE(model.itemAt(2)->iptcValue(headline), "new");
    }

    void stopLeavesTheOtherFilesAlone()
    {
        const QByteArray photo = testing::readFile(makePhoto("stop.jpg"));
        ItemModel model;
        QVector<ItemData *> items;
        QVector<int> rows;
        for (int row = 0; row < 5000; ++row) {
            items.append(new ItemData(folder.filePath(QString("stop%1.jpg").arg(row, 4, 10, QChar('0')))));
            QVERIFY(testing::writeFile(items.last()->filePath(), photo));
            rows.append(row);
        }
        model.setItems({ items.begin(), items.end() });
        setIPTCStruct job;
        job.fields.setText(headline, "new");

        QObject user;
        testing::whileShown<MyProgressThreadDialog>(
            &user, [](MyProgressThreadDialog *dialog) { dialog->cancelButton->click(); });
        QVERIFY(!runIptcJob(nullptr, &model, rows, job));
        QCOMPARE(model.itemAt(0)->iptcValue(headline), "new");
        QCOMPARE(testing::readFile(model.itemAt(rows.last())->filePath()), photo);
    }

    // Windows-1251, as in many an old archive
    void unnamedCodePagesKeepTheirBytes()
    {
        const QByteArray caption = "\xcf\xf0\xe8\xe2\xe5\xf2";
        const QString path = makePhoto("cyrillic.jpg");
        EditedMetadata photo = readEmbeddedMetadata(path);
        IptcRecord record;
        setIptcValues(&record, 120, { caption });
        QCOMPARE(zovIptcStoreBlock(&photo.blocks, &record), 0);
        QCOMPARE(writeIptcXmpToFile(path, photo.blockData(ZOV_BLOCK_PHOTOSHOP), {}), 0);

        ItemModel model;
        model.setItems({ new ItemData(path) });
        setIPTCStruct job;
        job.fields.setText(headline, "Sea");
        job.options.mode = IptcAndXmp;
        job.options.flags = IptcWriteOptions::KeepWhereNewIsEmpty;
        QVERIFY(runIptcJob(nullptr, &model, { 0 }, job));
        const EditedMetadata written = readEmbeddedMetadata(path);
        IptcRecord stored;
        zovIptcRead(written.blocks, &stored);
        QCOMPARE(iptcValues(&stored, 120), QByteArrayList{ caption });
        QCOMPARE(iptcValues(&stored, headline), QByteArrayList{ "Sea" });
        QCOMPARE(stored.utf8, 0);
        QCOMPARE(ExifTool::instance()->tagValue(path, "XMP:Headline"), "Sea");
        QCOMPARE(ExifTool::instance()->tagValue(path, "XMP:Description"), "");
    }

    void clearingAllFieldsRemovesThem()
    {
        const QString path = makePhoto("c.jpg");
        QCOMPARE(writeIptcFields(path, {}, { IptcOnly, 1, 0 }), Written::Metadata);
        QCOMPARE(ExifTool::instance()->tagValue(path, "IPTC:Keywords"), "");
        QCOMPARE(ExifTool::instance()->tagValue(path, "XMP:Title"), "Sea");
    }

    void samplesLoseNothing_data()
    {
        if (testing::samplesFolder().isEmpty())
            QSKIP("VISTORIA_SAMPLES is not set");
        QTest::addColumn<QString>("sample");
        QTest::addColumn<int>("mode");
        for (const QFileInfo &file : QDir(testing::samplesFolder() + "/metadata").entryInfoList(QDir::Files)) {
            for (int mode : { IptcOnly, IptcAndXmp, XmpOnly, XmpAndIptc }) {
                if (canWriteEmbeddedMetadata(file.fileName()))
                    QTest::addRow("%s %d", qPrintable(file.fileName()), mode) << file.filePath() << mode;
            }
        }
    }

    void samplesLoseNothing()
    {
        QFETCH(QString, sample);
        QFETCH(int, mode);
        const QString copy = folder.filePath(QFileInfo(sample).fileName());
        QVERIFY(testing::writeFile(copy, testing::readFile(sample)));
        if (!changeHeadline(copy, mode)) {
            QVERIFY(testing::readFile(copy) == testing::readFile(sample));
            QVERIFY(mayBeRefused(sample, mode));
            return;
        }
        QCOMPARE(ExifTool::instance()->tagValue(copy, mode == IptcOnly ? "IPTC:Headline" : "XMP-photoshop:Headline"),
            "Grüße");
        const QSet<QString> before = testing::tagsOf(sample), after = testing::tagsOf(copy);
        QStringList differences = (before - after).values();
        // In this mode IPTC-IIM follows XMP wherever the two disagree.
        if (mode == XmpAndIptc)
            differences = differences.filter(QRegularExpression(R"(^(?!\[IPTC\]))"));
        for (const QString &tag : after - before) {
            // Texts that stood behind the picture come to their usual place.
            const bool wasBehind = before.contains(QString(tag).replace("[IPTC]", "[IPTC2]"));
            if (!wasBehind && !mayBeAdded(tag, mode))
                differences.append("added: " + tag);
        }
        if (const char *reason = knownDifferences.value(QTest::currentDataTag()))
            QEXPECT_FAIL("", reason, Continue);
        QVERIFY2(differences.isEmpty(), qPrintable(differences.join(" | ")));
        QVERIFY(QImage(copy) == QImage(sample));
    }
};

TEST_CLASS(IptcFilesTest)
#include "iptcfiles_test.moc"
