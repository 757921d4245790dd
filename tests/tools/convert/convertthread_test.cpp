// Whole runs without a window: which files come out, and that no original is lost on the way.
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfrontend.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/image/testimages.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/support/fulldisk.h"
#include "tests/support/madefiles.h"
#include "tools/actions/actionregistry.h"
#include "tools/convert/engine/convertthread.h"

#include <QDirIterator>
#include <QElapsedTimer>
#include <QImageReader>
#include <QProcess>
#include <QScopedValueRollback>
#include <QtEndian>

#include <csignal>

using namespace testing;
using Change = std::function<void(ConvertSettings &)>;
// QTest::addColumn and QFETCH pass their values through QVariant, so a function type has to be
// known to the meta-type system before it can be a column. The macro specialises a Qt template and
// therefore stands outside the unnamed namespace below.
Q_DECLARE_METATYPE(Change)

namespace {

// Halves both sides of a picture. The other steps here derive from it and replace one method each,
// so they inherit its name and its updateSize(). Whatever step fails is therefore reported as
// "Halve failed", the text the tests look for.
class HalveStep : public ProcessBase {
public:
    const char *name() const override { return "Halve"; }
    QWidget *createWidget() const override { return nullptr; }
    bool apply(const QString &, ZOV_BITMAP *image, const ProcessParams &, const ConvertTarget &) const override
    {
        // zovResize returns 0 on success, a step returns true. The division drops the rest, so
        // 20x21 becomes 10x10.
        return zovResize(image, nullptr, image->width / 2, image->height / 2, ZOV_RESIZE_TRIANGLE) == 0;
    }
    // Announces the size that apply() will give, with the same integer division, so that what is
    // planned and what is written agree. A different rounding here would make a name with
    // {DstWidth} or {DstHeight} disagree with the pixels.
    void updateSize(ZOV_FILEINFO *file, const ProcessParams &) const override
    {
        file->width /= 2;
        file->height /= 2;
    }
};

// Fails on each picture without touching it. Since the name is inherited, a list of HalveStep and
// FailingStep reports one failure for a picture, and its size shows that the first step did its
// work.
class FailingStep : public HalveStep {
public:
    bool apply(const QString &, ZOV_BITMAP *, const ProcessParams &, const ConvertTarget &) const override
    {
        return false;
    }
};

// Another program writes into the original while it is converted.
class EditedMeanwhile : public HalveStep {
public:
    // Leaves the pixels alone. For a path that ends in "2.jpg" it appends four bytes to the
    // original, and the step succeeds only if they were written; other paths succeed without being
    // opened.
    bool apply(const QString &path, ZOV_BITMAP *, const ProcessParams &, const ConvertTarget &) const override
    {
        // The destructor closes and flushes the file as apply() returns, so the original has
        // changed by the time the conversion goes on to save and delete.
        QFile file(path);
        return !path.endsWith("2.jpg") || (file.open(QIODevice::Append) && file.write("more") > 0);
    }
};

// Halves like its base, and in addition declares that EXIF data are to go. It removes nothing
// itself: the tests look at what the conversion makes of this announcement.
class CleaningStep : public HalveStep {
public:
    int cleanedMetadata(const ProcessParams &) const override { return ZOV_CLEAN_EXIF; }
};

// Another program or run puts a file where the result is to go.
class TakenMeanwhile : public HalveStep {
public:
    // Writes to the very path the result is meant for, after the name was planned and before the
    // result is saved. The content "another's" lets a test tell this file from an older one and
    // from a converted photo.
    bool apply(const QString &, ZOV_BITMAP *, const ProcessParams &, const ConvertTarget &target) const override
    {
        return writeFile(folder + target.destinationPath, "another's");
    }

    // Put directly before the destination path, so it has to end with a slash. The test sets it
    // before its runs.
    QString folder;
};

// What one run told: sorted lines of the form "kind path status", with paths relative to the
// temporary folder, and the counters read after the thread has finished.
struct Reports {
    QStringList texts;
    ConvertThread::Counts counts;
};

} // namespace

// A gradient that depends only on its arguments, so repeated runs start from equal bytes. The
// shade tells pictures of one size apart. qRgb keeps the low eight bits, so wide pictures wrap
// around: x = 60 with shade 2 gives 302, stored as 46.
static QImage picture(int width, int height, int shade)
{
    QImage image(width, height, QImage::Format_RGB32);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            image.setPixel(x, y, qRgb(x * 5 + shade, y * 7, shade * 3));
    }
    return image;
}

// Writes a TIFF whose pages are 30, 31, 32 and so on pixels wide, so no two pages are alike.
// Returns true only if the file could be begun, each page was added and the end was written.
static bool writePages(const QString &path, int pages)
{
    ZOV_SAVE_PARAMS params;
    zovSetDefaultSaveParams(&params);
    params.formatIndex = zovGetFormatIndexByName("tiff");
    void *file = ZOV::beginMultiPage(path, platform::WriteAs::ownFile(), pages, &params);
    // A null handle makes this false at once. That skips the loop and, by the short circuit in the
    // return line, the call that ends the file.
    bool written = file;
    for (int page = 0; written && page < pages; ++page) {
        ZovScopedBitmap bitmap;
        written = ZOV::fromImage(picture(30 + page, 20, page), &bitmap) && !ZOV::addPage(file, &bitmap, &params);
    }
    return written && zovMultiPageEnd(file) == 0;
}

// Maps the path of each file below a folder to its content, for comparing whole folders before and
// after a run. A folder that doesn't exist gives an empty map.
static Contents filesBelow(const QString &folder)
{
    Contents files;
    // Hidden files are included, so that a temporary file with a leading dot that a run leaves
    // behind makes the comparison fail.
    for (QDirIterator entry(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); entry.hasNext();) {
        const QString path = entry.next();
        // Cuts the folder and the slash after it, so the folder must be given without a slash at
        // its end: "/t/in/a/1.png" below "/t/in" becomes "a/1.png".
        files.insert(path.mid(folder.size() + 1), readFile(path));
    }
    return files;
}

// Each test, and each row of a data-driven one, starts from what init() makes: a new temporary
// folder, default settings and seven input files. A test then changes the settings, calls run()
// and compares files, report lines and counters.
class ConvertThreadTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> home;
    ConvertSettings settings;
    // The list of actions holds pointers to the steps. As members of the test object they outlive
    // the threads that use them.
    HalveStep halve;
    FailingStep failing;
    EditedMeanwhile editing;
    CleaningStep cleaning;
    TakenMeanwhile taking;

    // Makes a path in the temporary folder of the current test. With an empty argument the result
    // ends in a slash, which run() uses as the prefix to cut from reported paths.
    QString at(const QString &path) const { return home->path() + '/' + path; }

    // Two files of one name, one with pages, one turned, one damaged.
    bool makeInputs()
    {
        // Tests call this again to bring back originals that a run has deleted or changed. Without
        // the clearing, a second call would list 14 inputs instead of 7.
        settings.inputs.clear();
        // The order matters: the writing below and several tests address the files by index, for
        // example inputs[2] for the one with three pages. Both 1.png and 1.bmp, like 2.jpg and
        // 2.png, want the same name in a common folder of results.
        for (const char *name :
            { "a/1.png", "a/2.jpg", "a/pages.tif", "a/turned.jpg", "a/damaged.png", "b/1.bmp", "b/2.png" })
            settings.inputs.append(at(QString("in/") + name));
        const QByteArray png = encoded(picture(40, 30, 1), "PNG");
        // The damaged file is the first half of a valid PNG, so it begins like a picture and then
        // breaks off. The height of 21 in the last one is odd on purpose of rounding: halved, it
        // gives 10.
        return writeFile(settings.inputs[0], png) && writeFile(settings.inputs[1], encoded(picture(60, 20, 2), "JPG"))
            && writePages(settings.inputs[2], 3) && writeJpeg(settings.inputs[3], picture(50, 30, 5), 6)
            && writeFile(settings.inputs[4], png.left(png.size() / 2)) && QDir().mkpath(at("in/b"))
            && writeFile(settings.inputs[5], encoded(picture(10, 10, 3), "BMP"))
            && writeFile(settings.inputs[6], encoded(picture(20, 21, 4), "PNG"));
    }

    // Converts with the current settings on the given number of cores and returns when all is
    // done. The lambdas are connected with this object as context, so signals of the working
    // threads are queued to the test's thread and handled in the event loop below. That is why
    // they can fill the list without a lock.
    Reports run(int cores)
    {
        Reports reports;
        ConvertThread thread(settings, cores);
        const QString root = at("");
        // The path is taken by value because remove() changes it. Without the temporary folder's
        // name the lines can be compared with fixed texts, such as "saved out/pages.tif 0".
        const auto note = [&](const char *kind, QString path, int status) {
            reports.texts.append(QString("%1 %2 %3").arg(kind, path.remove(root)).arg(status));
        };
        // Only failed loads leave a line. A test can therefore count lines with "loaded" to learn
        // how many inputs couldn't be read.
        connect(&thread, &ConvertThread::loaded, this,
            [&](int, const QString &path, const ConvertThread::MapInfo &, int status, const QString &reason) {
                if (status)
                    note(qPrintable("loaded: " + reason), path, status);
            });
        // Three words for three outcomes, tested in this order: the original was kept in place of
        // a result, a file was written, or neither.
        connect(&thread, &ConvertThread::saved, this,
            [&](int, const QString &path, const ConvertThread::MapInfo &, const ConvertOutcome &outcome) {
                note(outcome == ConvertOutcome::OriginalStays ? "stays"
                        : outcome.hasFile()                   ? "saved"
                                                              : "failed",
                    path, outcome.status);
            });
        // Info texts carry no status, so 0 is written to keep the form of the line. Tests that
        // compare whole lines have to expect it at the end.
        connect(&thread, &ConvertThread::info, this,
            [&](int, const QString &path, const QString &text) { note(qPrintable(text), path, 0); });
        connect(&thread, &ConvertThread::stepFailed, this,
            [&](int, const QString &path, const QString &step) { note(qPrintable(step + " failed"), path, 0); });
        QEventLoop loop;
        // Connected before the start. Should the thread finish before exec() is reached, the quit
        // is already queued and ends the loop as soon as it runs.
        connect(&thread, &ConvertThread::finished, &loop, &QEventLoop::quit);
        thread.start();
        loop.exec();
        // With several cores the reports arrive in changing order. Sorted, those of one core and
        // of eight can be compared directly.
        reports.texts.sort();
        reports.counts = thread.counts();
        return reports;
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    // Runs before each test and each data row. Replacing the QTemporaryDir removes the folder of
    // the previous one, and the new settings drop all that it had changed. Results go to "out" as
    // JPEG unless a test says otherwise.
    void init()
    {
        home = std::make_unique<QTemporaryDir>();
        settings = ConvertSettings();
        settings.format = zovGetFormatIndexByName("jpeg");
        settings.folder = at("out");
        settings.useRecycleBin = false;
        QVERIFY(makeInputs());
    }

    // Of the seven inputs one is damaged, so six files are expected. With all pages, the TIFF
    // gives three instead of one: 5 + 3 = 8. Kept together in one file, its pages count once, so
    // it is 6 again.
    void coresMakeNoDifference_data()
    {
        QTest::addColumn<Change>("change");
        QTest::addColumn<int>("written");

        const auto row
            = [](const char *name, int written, const Change &change) { QTest::newRow(name) << change << written; };
        row("first pages", 6, [](ConvertSettings &) {});
        row("all pages", 8, [](ConvertSettings &s) { s.allPages = true; });
        // Names made of sizes and counters would differ between the two runs if the numbers were
        // given in the order in which the threads finish.
        row("numbers", 8, [](ConvertSettings &s) {
            s.allPages = true;
            s.filename = "{DstWidth}x{DstHeight}_##_$$";
        });
        row("pages together", 6, [](ConvertSettings &s) {
            s.multipage = true;
            s.format = zovGetFormatIndexByName("tiff");
        });
        row("own formats", 6, [](ConvertSettings &s) { s.format = -1; });
        row("structure", 6, [](ConvertSettings &s) { s.keepFolder = true; });
        // Where the BMP would be larger than its original, a copy of the original is the result.
        // It still counts as written, so the number stays 6.
        row("smaller files stay", 6, [](ConvertSettings &s) {
            s.checkFilesize = s.keepMeta = true;
            s.format = zovGetFormatIndexByName("bmp");
        });
    }
    // Converts the same inputs with one core and then with eight, and wants the same reports,
    // names and bytes. The single run sets what is expected.
    void coresMakeNoDifference()
    {
        QFETCH(Change, change);
        QFETCH(int, written);
        settings.actions = { { &halve, {} } };
        change(settings);

        const Reports alone = run(1);
        const Contents expected = filesBelow(at("out"));
        // The names must be free again. Otherwise the second run would meet the first one's
        // results and have to deal with files in its way.
        QVERIFY(QDir(at("out")).removeRecursively());
        const Reports together = run(8);

        QCOMPARE(together.texts, alone.texts);
        QCOMPARE(filesBelow(at("out")), expected);
        QCOMPARE(alone.counts.writtenCount, written);
        // The folder holds as many files as were counted, so nothing else, such as a temporary
        // file, was left there.
        QCOMPARE(expected.size(), written);
        QCOMPARE(together.counts.loadedCount, alone.counts.loadedCount);
    }

    // A copy of the smaller original would bring back what is to go.
    void largerResultsStayWhereMetadataGo()
    {
        // The extension of the result tells what happened: ".jpg" is a copy of the smaller
        // original, ".bmp" a converted file. The photo with an embedded preview is copied only
        // while its metadata are kept and none are cleaned. The other two are copied even then, as
        // they have nothing that would have to go.
        settings.format = zovGetFormatIndexByName("bmp");
        settings.checkFilesize = true;
        QVERIFY(writeJpeg(at("in/a/preview.jpg"), picture(50, 30, 5), picture(16, 10, 5)));
        const struct {
            const char *input;
            bool keepsMetadata, cleans;
            const char *result;
        } cases[] = { { "preview.jpg", true, false, "preview.jpg" }, { "preview.jpg", false, false, "preview.bmp" },
            { "preview.jpg", true, true, "preview.bmp" }, { "2.jpg", false, false, "2.jpg" },
            { "2.jpg", true, true, "2.jpg" }, { "turned.jpg", false, false, "turned.jpg" },
            { "turned.jpg", true, true, "turned.jpg" } };
        for (const auto &c : cases) {
            settings.inputs = QStringList(at("in/a/") + c.input);
            settings.keepMeta = c.keepsMetadata;
            // An empty list is set explicitly, or the cleaning step of one case would still be
            // active in the next.
            settings.actions = c.cleans ? QList<ProcessEntry>{ { &cleaning, {} } } : QList<ProcessEntry>();
            run(1);
            // Compares the whole list of files, so a copy beside a converted file would fail too.
            QCOMPARE(QStringList(filesBelow(at("out")).keys()), QStringList(c.result));
            QVERIFY(QDir(at("out")).removeRecursively());
        }
    }

    void sidecarsOfCleanedOriginalsAreNamed()
    {
        // With format -1 and no folder, each result takes the place of its original, and the
        // sidecars stay beside it. The step cleans EXIF, and only the sidecar of turned.jpg has
        // such a field, a latitude. The one with a title has to go unmentioned.
        settings.format = -1;
        settings.folder.clear();
        settings.keepMeta = true;
        settings.actions = { { &cleaning, {} } };
        QVERIFY(writeFile(at("in/a/turned.jpg.xmp"), Blocks("<exif:GPSLatitude>48,30N</exif:GPSLatitude>").packet()));
        QVERIFY(writeFile(at("in/a/2.jpg.xmp"), Blocks("<dc:title>Sea</dc:title>").packet()));
        QCOMPARE(run(1).texts.filter("still holds"),
            QStringList("It still holds what was removed from the photo beside it in/a/turned.jpg.xmp 0"));
    }

    void results()
    {
        // The second step fails under the same name as the first. The run must still save what it
        // has: 1.png with 40x30 is written with 20x15, which is halved exactly once.
        settings.actions = { { &halve, {} }, { &failing, {} } };
        settings.multipage = true;
        settings.format = zovGetFormatIndexByName("tiff");
        const Reports reports = run(1);
        QVERIFY2(reports.texts.contains("saved out/pages.tif 0"), qPrintable(reports.texts.join('\n')));
        // Steps run for each page: five files with one picture and one with three pages make eight
        // failures. The damaged file never gets as far as a step and gives the single "loaded"
        // line checked next.
        QCOMPARE(reports.texts.filter("Halve failed").size(), 8);
        QCOMPARE(reports.texts.filter("loaded").size(), 1);

        ZovFileInfo pages;
        QVERIFY(ZOV::loadInfo(at("out/pages.tif"), pages, true));
        QCOMPARE(pages.info.imageCount, 3);
        QCOMPARE(ZOV::probeImageSize(at("out/1.tif")), QSize(20, 15));
    }

    // A changed picture must not carry previews of its former pixels. The preview is searched for
    // as raw bytes and as base64, the form in which XMP holds it. The check for "Harbour" shows
    // that the metadata did arrive, without which a missing preview would prove nothing.
    void previewsOfOldPixelsGo()
    {
        const QByteArray preview = encoded(noise(20, 20), "JPG");
        settings.inputs = QStringList(at("in/photo.jpg"));
        settings.format = zovGetFormatIndexByName("png");
        settings.keepMeta = true;
        QVERIFY(writeWithPreviews(settings.inputs[0], quadrants(64, 48), preview));
        // Adds a further embedded picture to the packet by putting its attribute before the label.
        // It is tracked separately from the previews, because a turn drops those but keeps this,
        // while halving drops both.
        const QByteArray portrait = readEmbeddedMetadata(settings.inputs[0])
                                        .blockData(ZOV_BLOCK_XMP)
                                        .replace(" xmp:Label",
                                            " xmlns:GImage='http://ns.google.com/photos/1.0/image/'"
                                            " GImage:Data='UGhvdG8=' xmp:Label");
        QCOMPARE(writeXmpToFile(settings.inputs[0], portrait), 0);
        const ActionRegistry registry;
        ProcessParams turn;
        turn.add("angle", 90);
        const struct {
            const char *folder;
            QList<ProcessEntry> actions;
            bool keepsPreviews, keepsPicture;
        } cases[] = {
            { "same", {}, true, true },
            { "turned", { { registry.findByScriptName("Rotate"), turn } }, false, true },
            { "halved", { { &halve, {} } }, false, false },
        };
        for (const auto &c : cases) {
            settings.actions = c.actions;
            settings.folder = at(c.folder);
            run(1);
            const QByteArray result = readFile(settings.folder + "/photo.png");
            QVERIFY(result.contains("Harbour"));
            QCOMPARE(result.contains(preview), c.keepsPreviews);
            QCOMPARE(result.contains(preview.toBase64()), c.keepsPreviews);
            QCOMPARE(result.contains("GImage:Data"), c.keepsPicture);
        }

        // Beside the result that takes the place of its original
        const QByteArray sidecar = readEmbeddedMetadata(settings.inputs[0]).blockData(ZOV_BLOCK_XMP);
        // The actions of the last case are still set, so these runs halve the photo. Its sidecar
        // then serves the PNG that replaces it, and must lose the old previews yet keep its texts,
        // also where the result itself gets no metadata.
        settings.folder.clear();
        settings.delOrg = true;
        for (const bool keepsMetadata : { true, false }) {
            settings.keepMeta = keepsMetadata;
            // The previous round has deleted the photo and changed the sidecar, so both are
            // written anew.
            QVERIFY(writeWithPreviews(settings.inputs[0], quadrants(64, 48), preview));
            QVERIFY(writeFile(at("in/photo.xmp"), sidecar));
            run(1);
            const QByteArray left = readFile(at("in/photo.xmp"));
            QVERIFY(left.contains("Harbour") && !left.contains(preview.toBase64()));
        }
    }

    // An icon file holds one picture in several sizes.
    void iconsAreConvertedAsTheyAreShown()
    {
        // The largest picture stands second. Loading simply the first would give 16 pixels and
        // show here.
        settings.inputs = QStringList(at("in/app.ico"));
        QVERIFY(
            writeFile(settings.inputs[0], iconFile({ picture(16, 16, 1), picture(64, 64, 2), picture(32, 32, 3) })));
        run(1);
        QCOMPARE(QImage(at("out/app.jpg")).size(), QSize(64, 64));
        // Now each size becomes a file, named by its number in the order of the icon file: 1 is
        // 16, 2 is 64 and 3 is 32 pixels wide.
        settings.allPages = true;
        settings.filename = "$";
        run(1);
        for (const auto &[name, side] : { std::pair("1", 16), std::pair("2", 64), std::pair("3", 32) })
            QCOMPARE(QImage(at(QString("out/%1.jpg").arg(name))).width(), side);
    }

    void eachPageTakesTheDescriptionAlong()
    {
        const QVariantMap texts{ { "dc.description", "Letter" }, { "xmp.Rating", 4 },
            { allKeywordsKey, QStringList("Mail") } };
        // Only the TIFF with three pages remains as input. Its texts are written once for the
        // file, and each of the three results has to have them.
        settings.inputs = QStringList(settings.inputs[2]);
        settings.keepMeta = true;
        settings.allPages = true;
        QVERIFY(writeXmpFieldsToFile(settings.inputs[0], texts, XmpAlsoIptc, MetadataUpdateOptions()));
        run(1);
        const QStringList pages = filesBelow(at("out")).keys();
        QCOMPARE(pages.size(), 3);
        for (const QString &page : pages) {
            const EditedMetadata metadata = readEmbeddedMetadata(at("out/" + page));
            const XmpMetadata xmp(metadata.blocks);
            QCOMPARE(xmp.value("dc.description") + xmp.value("dc.subject"), QString("LetterMail"));
            QCOMPARE(xmp.rating(), 4);
        }
    }

    // Deleted is only what has become a whole file somewhere else.
    void deletedOriginals_data()
    {
        QTest::addColumn<Change>("change");
        QTest::addColumn<QStringList>("left");

        const auto row = [](const char *name, const QStringList &left, const Change &change) {
            QTest::newRow(name) << change << left;
        };
        const QStringList all
            = { "a/1.png", "a/2.jpg", "a/damaged.png", "a/pages.tif", "a/turned.jpg", "b/1.bmp", "b/2.png" };
        // Only the first of three pages was converted here, so deleting the TIFF would lose the
        // other two.
        row("first pages", { "a/damaged.png", "a/pages.tif" }, [](ConvertSettings &) {});
        row("all pages", { "a/damaged.png" }, [](ConvertSettings &s) { s.allPages = true; });
        row("pages together", { "a/damaged.png" }, [](ConvertSettings &s) {
            s.multipage = true;
            s.format = zovGetFormatIndexByName("tiff");
        });
        // A PPM is larger than the compressed originals, so these are copied, and an original that
        // was merely copied is not deleted. A BMP pads its rows and has the longer header, so
        // b/1.bmp, at index 5, does get smaller. It is converted, and is the one file that goes.
        row("copies of smaller files", all.mid(0, 5) + all.mid(6), [](ConvertSettings &s) {
            s.checkFilesize = s.keepMeta = true;
            s.format = zovGetFormatIndexByName("ppm");
        });
        row("edited meanwhile", { "a/2.jpg", "a/damaged.png", "a/pages.tif" }, [this](ConvertSettings &s) {
            s.actions = { { &editing, {} } };
        });
        // The folder would have to lie inside 1.png, which is a file, so it can't be created and
        // no result can be saved.
        row("no place for results", all, [](ConvertSettings &s) { s.folder = s.inputs.first() + "/no folder"; });
    }
    void deletedOriginals()
    {
        QFETCH(Change, change);
        settings.delOrg = true;
        change(settings);
        for (int cores : { 1, 8 }) {
            // The run before has deleted originals. The change made by the row stays in force,
            // since makeInputs() sets nothing but the inputs.
            QVERIFY(makeInputs());
            run(cores);
            QTEST(QStringList(filesBelow(at("in")).keys()), "left");
            QDir(at("out")).removeRecursively();
        }
    }

    // The settings say how large a photo is developed. Where it can't be, it is still shown, and never converted.
    void unknownCamerasPhotoIsShownAndStays()
    {
        const QByteArray preview = encoded(picture(64, 40, 1), "JPEG");
        // Builds the start of a RAF file: 16 characters of signature and 84 zeros make a header of
        // 100 bytes, and the JPEG follows at once. Its position, 100, is then written at byte 84
        // and its length at byte 88, both with the high byte first.
        QByteArray photo = "FUJIFILMCCD-RAW " + QByteArray(84, 0) + preview;
        qToBigEndian<quint32>(100, photo.data() + 84);
        qToBigEndian<quint32>(quint32(preview.size()), photo.data() + 88);
        const QString path = at("in/photo.raf");
        settings.inputs = QStringList{ path };
        QVERIFY(writeFile(path, photo));
        settings.delOrg = true;
        for (const int size : { LoadOptions::RawHalfSize, LoadOptions::RawFullSize }) {
            settings.loadOptions.RAWFlag = size;
            const QStringList texts = run(1).texts;
            QVERIFY2(texts.size() == 1 && texts.first().contains("This camera's raw data can't be read"),
                qPrintable(texts.join('\n')));
            QCOMPARE(readFile(path), photo);

            // The options for viewing are shared by the whole program, so the value is put back at
            // the end of each round.
            const QScopedValueRollback<int> viewing(LoadOptions::instance()->RAWViewingFlag, size);
            Bitmap shown;
            QCOMPARE(shown.load(path, LoadParams::forViewer(path), nullptr), 0);
            QCOMPARE(shown.size(), QSize(64, 40));
            // 64x40 fitted into 32x32 keeps its shape: half of both sides, 32x20.
            QCOMPARE(ZOV::thumbnailImage(path, 32, 32, makePreviewLoadParams(), nullptr).size(), QSize(32, 20));
        }
    }

    // Calls the deletion directly, without a run. On Unix the right to delete a file comes from
    // its folder, so the system itself would let a read-only file go. The refusal has to come from
    // deleteOriginal().
    void protectedOriginalStays()
    {
        QVERIFY(makeInputs());
        const QString path = at("in/b/2.png");
        QVERIFY(QFile::setPermissions(path, QFile::ReadOwner));
        // The time of the last change is read after the permissions were set, since setting them
        // moves it. Read earlier, the file would count as edited meanwhile, and the test would
        // pass for the wrong reason.
        const ConvertThread::ConvertedInput original
            = { path, QFileInfo(path).metadataChangeTime(), QString(), QString() };
        QVERIFY(!deleteOriginal(original, false));
        QVERIFY(QFile::exists(path));
    }

    void lossesAreNamed()
    {
        const QImage deep = picture(30, 20, 1).convertToFormat(QImage::Format_RGBA64);
        settings.inputs = QStringList{ at("in/deep.png"), at("in/b/1.bmp") };
        QVERIFY(deep.save(settings.inputs[0]));
        // Nothing is lost as long as the original stays, so nothing may be named.
        QCOMPARE(run(1).texts.filter("The original also had").size(), 0);
        settings.delOrg = true;
        // The same files again, now with deletion. Only the PNG with 16 bits per channel has more
        // than a JPEG can hold, so the BMP must not be mentioned.
        const QStringList losses = run(2).texts.filter("The original also had");
        QCOMPARE(losses.size(), 1);
        QVERIFY2(losses.first().contains("more than 8 bits") && losses.first().contains("deep.png"),
            qPrintable(losses.first()));

        // All frames are in a file of their own, but none tells when it is shown.
        settings.inputs = QStringList(at("in/film.gif"));
        const QByteArray frame = ',' + QByteArray::fromHex("0000 0000 0100 0100 00 02 02 4401 00");
        const QByteArray head = "GIF89a" + QByteArray::fromHex("01000100 800000 000000 ffffff");
        // One header followed by the same frame twice makes a film of two frames.
        QVERIFY(writeFile(settings.inputs[0], head + frame + frame + ';'));
        settings.allPages = true;
        const QStringList times = run(1).texts.filter("how long each frame is shown");
        QCOMPARE(times.size(), 1);
        // Each frame became a file, so there is no loss of pages to report. The lost times are
        // named, but they don't keep the original from being deleted.
        QVERIFY(!times.first().contains("further pages") && !QFile::exists(settings.inputs[0]));
    }

    // A failed step, and files of which a load gives a part, or takes any bytes for pixels
    void originalsWithMoreThanTheResultStay()
    {
        // The second file is two PGM pictures in a row, each 4x2 pixels and thus 8 bytes long:
        // "abcdefgh" and "ijklmnop". A load gives the first and leaves the second behind.
        const QByteArray photo = encoded(picture(40, 30, 1), "PNG"), pages = "P5 4 2 255\nabcdefghP5 4 2 255\nijklmnop",
                         jpeg = encoded(picture(200, 150, 1), "JPG");
        const struct {
            const char *name;
            QByteArray content;
            ProcessBase *step;
            const char *report;
        } cases[] = {
            { "photo.png", photo, &failing, "Halve failed" },
            { "pages.pgm", pages, &halve, "further pages" },
            { "any.raw", QByteArray(2000000, 'x'), &halve, "only other programs" },
            // That it is damaged shows after its result was given a name.
            { "rescued.jpg", jpeg.left(jpeg.size() * 9 / 10), &halve, "damaged|stays" },
        };
        settings.loadOptions.noReadError = true; // the user wants what there is of it
        // The original is at risk in two ways. Either its result goes to another folder and it
        // would be deleted, or the result keeps format and folder and would take its name. Its
        // bytes must be unchanged in both.
        for (const bool replaces : { false, true }) {
            for (const auto &c : cases) {
                settings.inputs = QStringList(at(QString("stay/") + c.name));
                QVERIFY(writeFile(settings.inputs[0], c.content));
                settings.actions = { { c.step, {} } };
                settings.folder = replaces ? QString() : at("out");
                settings.format = replaces ? -1 : zovGetFormatIndexByName("png");
                settings.overwrite = ConvertSettings::Replace;
                settings.delOrg = !replaces;
                const Reports reports = run(1);
                QCOMPARE(readFile(settings.inputs[0]), c.content);
                // One original is counted as kept in each case but one: a failed step whose result
                // goes to another folder. That file is still there as well, only not counted.
                QCOMPARE(reports.counts.stayedOriginals, replaces || c.step != &failing ? 1 : 0);
                QVERIFY2(!reports.texts.filter(QRegularExpression(c.report)).isEmpty(),
                    qPrintable(reports.texts.join('\n')));
                // A result with a name of its own was to replace nothing.
                settings.overwrite = ConvertSettings::Rename;
                settings.delOrg = false;
                QCOMPARE(run(1).counts.stayedOriginals, 0);
            }
        }
    }

    void allFilesOfAResultAreNamed()
    {
        // This format splits a picture into one file for each colour. Each of them needs a report
        // of its own under its real name, not just the name that was planned.
        settings.inputs = QStringList(at("in/a/1.png"));
        settings.format = zovGetFormatIndexByName("arcib");
        const QStringList grids{ "saved out/1_blue.hdr 0", "saved out/1_green.hdr 0", "saved out/1_red.hdr 0" };
        QCOMPARE(run(1).texts.filter("saved"), grids);
    }

    void aReplacedPhotoTakesItsMarksAlong()
    {
        settings.overwrite = ConvertSettings::Replace;
        settings.inputs = QStringList(at("in/dated.jpg"));
        const QString result = at("out/dated.jpg");
        // The file in the way was taken five seconds later, so it is another photo. Its rating of
        // 5 must not pass to the picture that replaces it, which is then without one: -1.
        const QDateTime taken(QDate(2024, 5, 1), QTime(10, 0));
        QVERIFY(writeFile(settings.inputs[0], datedPhoto(picture(40, 30, 9), taken)));
        QVERIFY(writeFile(result, datedPhoto(picture(70, 50, 9), taken.addSecs(5))));
        const CatalogFixture catalog;
        QVERIFY(catalog.rate(result, 5) > 0);
        run(1);
        QCOMPARE(ZOV::probeImageSize(result), QSize(40, 30));
        QCOMPARE(catalog.ratingOf(result), -1);
        // Who converts a second time keeps what the results have got since, also where they have no date.
        for (const bool keepsDate : { true, false, false }) {
            settings.keepMeta = keepsDate;
            QVERIFY(catalog.rate(result, 5) > 0);
            run(1);
            QCOMPARE(catalog.ratingOf(result), 5);
        }
    }

    void pagesAreAsSharpAsPaper()
    {
        // The page measures 72 by 144 points, that is 1 by 2 inches. At 300 dpi this gives 300x600
        // pixels, and at the chosen 100 dpi 100x200. The width in the name keeps the results of
        // the three runs apart.
        settings.inputs = QStringList(at("letter.pdf"));
        QVERIFY(writeFile(settings.inputs[0],
            "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
            "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 72 144]>>endobj\ntrailer<</Root 1 0 R>>\n"));
        settings.filename = "{Filename} {DstWidth}";
        run(1);
        QCOMPARE(ZOV::probeImageSize(at("out/letter 300.jpg")), QSize(300, 600));
        // Who has chosen a resolution gets that.
        settings.loadOptions.PDFDpi = 100;
        run(1);
        QCOMPARE(ZOV::probeImageSize(at("out/letter 100.jpg")), QSize(100, 200));
        // Takes back the chosen resolution. With a step in the list the page is loaded with 72x144
        // pixels, so halving gives 36x72 and not 150x300.
        settings.loadOptions = LoadOptions();
        // What a step counts in pixels is seen in its preview.
        settings.actions = { { &halve, {} } };
        run(1);
        QCOMPARE(ZOV::probeImageSize(at("out/letter 36.jpg")), QSize(36, 72));
    }

    // The catalog and the folder's descriptions may be the only places that have them.
    void marksOfDeletedOriginals()
    {
        const CatalogFixture catalog;
        DescriptionFile().setDescription(settings.inputs[0], "At the harbour");
        QVERIFY(catalog.rate(settings.inputs[0], 4) > 0);
        settings.delOrg = true;
        run(8);
        // Both 1.png and 1.bmp would like to be 1.jpg. The earlier input gets the name even with
        // eight cores, so its rating and description are expected there, and none may be left
        // under the deleted path.
        QCOMPARE(catalog.ratingOf(at("out/1.jpg")), 4);
        QCOMPARE(catalog.ratingOf(settings.inputs[0]), -1);
        QCOMPARE(DescriptionFile().description(at("out/1.jpg")), QString("At the harbour"));
    }

    void inPlace()
    {
        settings.folder.clear();
        settings.format = -1;
        settings.delOrg = true;
        settings.actions = { { &halve, {} } };
        run(8);
        const Contents files = filesBelow(at("in"));
        QCOMPARE(ZOV::probeImageSize(at("in/a/1.png")), QSize(20, 15));
        QCOMPARE(ZOV::probeImageSize(at("in/a/2.jpg")), QSize(30, 10));
        // The first page has a file of its own.
        QVERIFY(files.contains("a/pages_tif.tif"));
        // All seven inputs are still there by name: five are replaced by their halves, the damaged
        // one is untouched, and the TIFF stays because only its first page was converted. With the
        // file for that page it is eight.
        QCOMPARE(files.size(), settings.inputs.size() + 1);
    }

    // The folder of results holds links to photos: to another one, to an input, and to one that is chosen by its link.
    void onlyItsOwnLinkLeadsToTheOriginal()
    {
        settings.folder = at("best");
        settings.actions = { { &halve, {} } };
        settings.inputs = QStringList{ at("in/a/2.jpg"), at("in/a/turned.jpg"), at("best/own.jpg") };
        QVERIFY(QDir().mkpath(settings.folder) && writeFile(at("in/other.jpg"), "another photo"));
        QVERIFY(writeJpeg(at("in/own.jpg"), picture(80, 40, 1)));
        const Contents before = filesBelow(at("in"));
        // Each pair names the photo and then the link: best/2.jpg leads to in/other.jpg,
        // best/turned.jpg to in/a/turned.jpg and best/own.jpg to in/own.jpg. Only the last link is
        // itself an input.
        for (const QString pair : { "other 2", "a/turned turned", "own own" })
            QVERIFY(
                QFile::link(at("in/" + pair.section(' ', 0, 0) + ".jpg"), at("best/" + pair.section(' ', 1) + ".jpg")));
        run(8);
        // The first two links give way to files of their own, and the photos behind them stay as
        // they were. The third is kept, and the result is written to the photo it leads to: 80x40
        // becomes 40x20.
        QCOMPARE(ZOV::probeImageSize(at("best/2.jpg")), QSize(30, 10));
        QVERIFY(!QFileInfo(at("best/turned.jpg")).isSymLink());
        QVERIFY(QFileInfo(at("best/own.jpg")).isSymLink());
        QCOMPARE(ZOV::probeImageSize(at("in/own.jpg")), QSize(40, 20));
        Contents after = filesBelow(at("in"));
        // The one photo that was meant to change is evened out, so that the comparison covers all
        // the others.
        after["own.jpg"] = before["own.jpg"];
        QCOMPARE(after, before);
    }

    void sidecarsFollowATurnedPicture()
    {
        const QByteArray sidecar
            = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
              "<rdf:Description xmlns:tiff='http://ns.adobe.com/tiff/1.0/' tiff:Orientation='6' "
              "xmlns:r='http://www.metadataworkinggroup.com/schemas/regions/' "
              "xmlns:a='http://ns.adobe.com/xmp/sType/Area#'><r:Regions rdf:parseType='Resource'><r:RegionList><rdf:Bag>"
              "<rdf:li rdf:parseType='Resource'><r:Name>Ann</r:Name><r:Area a:x='0.25' a:y='0.5' a:w='0.5' a:h='0.5'/>"
              "</rdf:li></rdf:Bag></r:RegionList></r:Regions><subject xmlns='http://purl.org/dc/elements/1.1/'><rdf:Bag>"
              "<rdf:li>Mountain</rdf:li></rdf:Bag></subject></rdf:Description></rdf:RDF></x:xmpmeta>";
        settings.folder.clear();
        settings.keepMeta = settings.delOrg = true;
        for (const char *format : { "jpeg", "png" }) {
            settings.format = zovGetFormatIndexByName(format);
            QVERIFY(makeInputs() && writeFile(at("in/a/turned.xmp"), sidecar));
            settings.inputs = QStringList(at("in/a/turned.jpg"));
            // The photo gets the sidecar's packet with one word changed, so the keyword read later
            // tells which of the two it came from.
            QByteArray own = sidecar;
            QCOMPARE(writeXmpToFile(settings.inputs[0], own.replace("Mountain", "Lake")), 0);
            run(1);
            // A new file gets what counts. One that is replaced keeps its own.
            const bool isInPlace = !qstrcmp(format, "jpeg");
            QCOMPARE(XmpMetadata(at("in/a/turned.") + (isInPlace ? "jpg" : "png")).value("dc.subject"),
                isInPlace ? "Lake" : "Mountain");
            const XmpMetadata turned(at("in/a/turned.xmp"));
            QCOMPARE(turned.value("tiff.Orientation"), "1");
            // A region is stored by its centre, here (0.25, 0.5). Turned clockwise by 90 degrees,
            // x becomes 1 - y and y becomes x, so the centre is (0.5, 0.25). Less half of the size
            // 0.5, the corner is (0.25, 0).
            QCOMPARE(turned.regions().value(0).rect, QRectF(0.25, 0, 0.5, 0.5));
        }
    }

    // The original stays as it is, with what its sidecar says.
    void whoIsCroppedOutIsNamedOnlyBesideTheOriginal()
    {
        // The face is centred at 0.8 with a width of 0.2, so it reaches from 0.7 to 0.9. The crop
        // keeps the left 30 of 60 pixels, that is 0 to 0.5, and leaves it out entirely.
        const Blocks faces(
            "<r:Regions xmlns:r='http://www.metadataworkinggroup.com/schemas/regions/'"
            " xmlns:a='http://ns.adobe.com/xmp/sType/Area#' rdf:parseType='Resource'><r:RegionList><rdf:Bag>"
            "<rdf:li rdf:parseType='Resource'><r:Name>Bob</r:Name><r:Area a:x='0.8' a:y='0.5' a:w='0.2'"
            " a:h='0.5'/></rdf:li></rdf:Bag></r:RegionList></r:Regions>");
        const ActionRegistry registry;
        const ProcessParams half{
            { { "method", 0 }, { "value_1", 0 }, { "value_2", 0 }, { "value_3", 30 }, { "value_4", 20 } }, {}
        };
        settings.actions = { { registry.findByScriptName("Crop"), half } };
        settings.folder.clear();
        settings.keepMeta = true;
        const QString original = at("in/a/2.jpg"), sidecar = at("in/a/2.xmp");
        for (const char *format : { "jpeg", "png" }) {
            settings.format = zovGetFormatIndexByName(format);
            QVERIFY(makeInputs());
            settings.inputs = QStringList(original);
            QCOMPARE(writeXmpToFile(original, faces.packet()), 0);
            QVERIFY(writeFile(sidecar, faces.packet()));
            run(1);
            const bool isInPlace = !qstrcmp(format, "jpeg");
            const QString result = isInPlace ? original : at("in/a/2.png");
            QCOMPARE(ZOV::probeImageSize(result), QSize(30, 20));
            QVERIFY(XmpMetadata(readMetadata(result).blocks).regions().isEmpty());
            QVERIFY(!readFile(result).contains("Bob") && !readFile(result + ".xmp").contains("Bob"));
            // As JPEG the result has replaced the original, so the name must be gone from photo
            // and sidecar alike. As PNG it lies beside the original, which still shows the face,
            // and both original and sidecar keep the name.
            QCOMPARE(XmpMetadata(readMetadata(original).blocks).regions().size(), isInPlace ? 0 : 1);
            QCOMPARE(readFile(sidecar).contains("Bob"), !isInPlace);
        }
    }

    // "IPTC-IIM only" is the first mode of the action, and the sidecar counts before what stands in the file.
    void newIptcTextsShowBesideASidecar()
    {
        constexpr int caption = 120, city = 90, country = 101;
        settings.inputs = QStringList(at("in/a/2.jpg"));
        settings.folder.clear();
        settings.keepMeta = true;
        const ActionRegistry registry;
        ProcessParams texts;
        texts.add(QString("id_%1").arg(caption), "Ferry");
        texts.add(QString("id_%1").arg(country), "Poland");
        texts.add(QString("id_%1").arg(int(IptcDateCreated)), "20240506");
        settings.actions = { { registry.findByScriptName("IPTC-IIM_XMP"), texts } };
        const auto write = [&](const QVariantMap &values) {
            return writeXmpFieldsToFile(settings.inputs[0], values, XmpAlsoIptc, MetadataUpdateOptions());
        };
        // Writes one set of texts, takes the packet as the sidecar, and then writes another set
        // over it. Photo and sidecar now contradict each other in description and city, so each
        // value read later shows its source.
        QVERIFY(write({ { "dc.description", "Harbour" }, { "photoshop.City", "Trieste" } }));
        const QByteArray sidecar = readEmbeddedMetadata(settings.inputs[0]).blockData(ZOV_BLOCK_XMP);
        QVERIFY(write({ { "dc.description", "Lake" }, { "photoshop.City", "Como" } }));
        // A day without a time, and a text that was cleared
        const char more[] = "<rdf:Description rdf:about='' xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/'"
                            " photoshop:Country='' photoshop:DateCreated='2021-02-03'/></rdf:RDF>";
        // The second block clears the country and gives an older date. Both stand in the sidecar,
        // which counts first, and would hide the new values if the step's texts went only into the
        // photo.
        QVERIFY(writeFile(at("in/a/2.xmp"), QByteArray(sidecar).replace("</rdf:RDF>", more)));
        run(1);
        const EditedMetadata shown = readMetadata(settings.inputs[0]);
        QCOMPARE(shownIptcTexts(shown.blocks, caption), QStringList("Ferry"));
        QCOMPARE(shownIptcTexts(shown.blocks, country), QStringList("Poland"));
        QCOMPARE(shownIptcTexts(shown.blocks, IptcDateCreated), QStringList("20240506"));
        // No step has touched the city, so the sidecar's still shows. The XMP description stays as
        // well, since this mode changes the IPTC caption only.
        QCOMPARE(shownIptcTexts(shown.blocks, city), QStringList("Trieste"));
        QCOMPARE(XmpMetadata(shown.blocks).value("dc.description"), "Harbour");
        // The file keeps what the sidecar hides.
        QCOMPARE(XmpMetadata(readEmbeddedMetadata(settings.inputs[0]).blocks).value("photoshop.City"), "Como");
    }

    // A photo that is replaced is no copy with texts of its own, whatever its new capitals.
    void newCapitalsLeaveTheSidecarItsTexts()
    {
        settings.inputs = QStringList(at("in/a/2.jpg"));
        settings.folder.clear();
        settings.keepMeta = true;
        // 2.jpg becomes 2.JPG. Where the file system tells capitals apart this is a new path, and
        // yet it has to count as the same photo, with the texts and the rating of 2.xmp rather
        // than the older ones inside the file.
        settings.nameCase = NameCase::AllUpper;
        const auto write = [&](const QVariantMap &values) {
            return writeXmpFieldsToFile(settings.inputs[0], values, XmpAlsoIptc, MetadataUpdateOptions());
        };
        QVERIFY(write({ { "dc.description", "Harbour" }, { "xmp.Rating", 5 } }));
        const QByteArray sidecar = readEmbeddedMetadata(settings.inputs[0]).blockData(ZOV_BLOCK_XMP);
        QVERIFY(write({ { "dc.description", "Lake" }, { "xmp.Rating", 3 } }));
        QVERIFY(writeFile(at("in/a/2.xmp"), sidecar));
        run(1);
        const EditedMetadata shown = readMetadata(at("in/a/2.JPG"));
        QCOMPARE(XmpMetadata(shown.blocks).value("dc.description"), "Harbour");
        QCOMPARE(XmpMetadata(shown.blocks).rating(), 5);
    }

    // A new TIFF file has no tag for what is upright, so the sidecar would turn it.
    void noSidecarTurnsWhatWasUpright()
    {
        const QString tiff = at("in/a/1.tif");
        settings.folder.clear();
        settings.keepMeta = true;
        settings.format = zovGetFormatIndexByName("tiff");
        QVERIFY(makeInputs());
        settings.inputs = QStringList(at("in/a/1.png"));
        run(1);
        // The "#" makes ExifTool take the number as it stands. The TIFF now says 1, upright, while
        // the sidecar written next says 6.
        ExifTool::instance()->writeTags(tiff, { "-EXIF:Orientation#=1" }, false, false);
        QVERIFY(writeFile(at("in/a/1.xmp"),
            "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
            "xmlns:tiff='http://ns.adobe.com/tiff/1.0/' tiff:Orientation='6'/></rdf:RDF>"));
        settings.inputs = QStringList(tiff);
        run(1);
        // The correction goes into a sidecar under the TIFF's full name, because 1.xmp is also
        // that of 1.png, which is still there.
        QCOMPARE(XmpMetadata(tiff + ".xmp").value("tiff.Orientation"), "1");

        // Nor does the file's own text, once it comes without its sidecar.
        ExifTool::instance()->writeTags(tiff, { "-EXIF:Orientation#=1", "-XMP-tiff:Orientation#=6" }, false, false);
        run(1);
        QCOMPARE(XmpMetadata(readEmbeddedMetadata(tiff).blocks).value("tiff.Orientation"), "1");
    }

    // "a.xmp" may be that of the result, or of another picture.
    void sidecarsGoWithDeletedOriginals()
    {
        const QByteArray photo = encoded(picture(40, 30, 1), "PNG");
        const struct {
            const char *others, *results;
            bool useRecycleBin;
            QStringList left;
        } cases[] = {
            { "", "out", true, {} },
            { "", "out", false, { "a.png.xmp", "a.xmp" } },
            { "", "s", true, { "a.jpg", "a.xmp" } },
            { "s/a.gif", "out", true, { "a.gif", "a.xmp" } },
        };
        // The rules belong to the whole program. Set to their defaults, they don't depend on what
        // was in force before.
        CompanionFiles::instance()->setRules(CompanionFiles::defaultRules());
        settings.delOrg = true;
        settings.inputs = QStringList(at("s/a.png"));
        for (const auto &c : cases) {
            // An empty name of another file ends the condition early, so nothing is written for
            // it. The sidecars are empty, as only their names count here.
            QVERIFY(writeFile(settings.inputs[0], photo) && writeFile(at("s/a.xmp"), {})
                && writeFile(at("s/a.png.xmp"), {}) && (!*c.others || writeFile(at(c.others), {})));
            settings.useRecycleBin = c.useRecycleBin;
            settings.folder = at(c.results);
            run(1);
            // With the recycle bin both sidecars go along; without it they stay. a.png.xmp can
            // belong to a.png only and goes in the last two cases too, but there a.xmp stays for
            // a.jpg or a.gif, which share its name.
            QCOMPARE(QStringList(filesBelow(at("s")).keys()), c.left);
            QVERIFY(QDir(at("s")).removeRecursively());
        }
    }

    // Three runs in a row. The first gives a photo a title and rights, the second drops all
    // metadata but writes a caption, the third cleans what is left.
    void onlyWhatStepsWriteIsKept()
    {
        const QString titled = at("titled/turned.jpg"), result = at("out/turned.jpg");
        const ActionRegistry registry;
        ProcessParams title, caption, everything;
        title["dc_title"] = "Harbour";
        title["dc_rights"] = "Ann";
        caption["dc_description"] = "At the {XMP:Title}";
        everything["flags"] = 31;
        settings.inputs = QStringList(at("in/a/turned.jpg"));
        settings.folder = at("titled");
        settings.keepMeta = true;
        settings.loadOptions.saveSettings.JPEGRebuildThumb = true;
        settings.actions = { { registry.findByScriptName("XMP"), title } };
        run(1);
        // Shows that there is Exif in the source of the next run, so that its absence afterwards
        // means something.
        QVERIFY(readFile(titled).contains("Exif"));

        settings.inputs = QStringList(titled);
        settings.folder = at("out");
        settings.keepMeta = false;
        settings.actions = { { registry.findByScriptName("XMP"), caption } };
        run(1);
        // The caption takes in the title, so placeholders are still filled from the source's
        // metadata although these are not kept. The rights, which no step of this run writes, must
        // be gone.
        QCOMPARE(XmpMetadata(result).value("dc.description"), "At the Harbour");
        QVERIFY(XmpMetadata(result).values("dc.rights").isEmpty());
        QVERIFY(!readFile(result).contains("Exif"));

        settings.keepMeta = true;
        settings.actions = { { registry.findByScriptName("Clean_metadata"), everything } };
        run(1);
        QVERIFY(!readFile(result).contains("Exif") && !readFile(result).contains("adobe:ns:meta"));
    }

    void fullDisk()
    {
        settings.folder.clear();
        settings.format = -1;
        settings.delOrg = true;
        const Contents before = filesBelow(at("in"));
        Reports reports;
        {
            const FullDisk disk;
            reports = run(4);
        }
        QCOMPARE(filesBelow(at("in")), before);
        // Each input fails when it is saved, except the damaged one, which already fails to load
        // and so has no "failed" line.
        QCOMPARE(reports.texts.filter("failed").size(), settings.inputs.size() - 1);
        QCOMPARE(reports.counts.writtenCount, 0);
    }

    void questionsAndStop()
    {
        QVERIFY(writeFile(at("out/1.jpg"), "old") && writeFile(at("out/2.jpg"), "old"));
        settings.overwrite = ConvertSettings::Ask;
        ConvertThread thread(settings);
        QStringList questions;
        connect(&thread, &ConvertThread::overwriteQuestion, this, [&](const QString &path) { questions.append(path); });
        thread.start();
        // The macro runs the event loop while it waits, which lets the queued signal arrive. The
        // thread stands still until it gets an answer, so there is just this one question so far.
        QTRY_COMPARE(questions, QStringList(at("out/1.jpg")));
        thread.setOverwriteAnswer(OutputNaming::Yes);
        QTRY_COMPARE(questions.size(), 2);
        // The second question is left open. Stopping has to wake the waiting thread, and wait()
        // with its limit turns a thread that hangs into a failed test. The file in question must
        // keep its old content.
        thread.stop();
        QVERIFY(thread.wait(patienceMs));
        QVERIFY(readFile(at("out/1.jpg")) != "old");
        QCOMPARE(readFile(at("out/2.jpg")), QByteArray("old"));
        QCOMPARE(thread.counts().overwrittenCount, 1);

        // A window may close while a question is open.
        auto closed = std::make_unique<ConvertThread>(settings);
        connect(closed.get(), &ConvertThread::overwriteQuestion, this,
            [&](const QString &path) { questions.append(path); });
        closed->start();
        QTRY_COMPARE(questions.size(), 3);
        // The destructor has to end the thread although nobody answers. If it didn't, the test
        // would hang or abort here.
        closed.reset();
    }

    void nameTakenDuringTheRunCountsAsTaken()
    {
        const QStringList both = { "1.jpg", "1_1.jpg" };
        const struct {
            int overwrite;
            bool existed; // when the run planned the name
            QStringList results;
        } cases[] = {
            { ConvertSettings::Rename, false, both },
            { ConvertSettings::Replace, false, both },
            { ConvertSettings::Replace, true, both },
            { ConvertSettings::Skip, false, { "1.jpg" } },
        };
        // With the slash that TakenMeanwhile needs, as it puts folder and name together as they
        // are.
        taking.folder = at("out/");
        settings.actions = { { &taking, {} } };
        settings.inputs = settings.inputs.mid(0, 1);
        settings.delOrg = true;
        for (const auto &c : cases) {
            QDir(at("out")).removeRecursively();
            QVERIFY(makeInputs() && (!c.existed || writeFile(at("out/1.jpg"), "old")));
            // makeInputs() has listed all seven files again, but only the first is to be
            // converted.
            settings.inputs = settings.inputs.mid(0, 1);
            settings.overwrite = c.overwrite;
            run(1);
            // The file that appeared meanwhile is never replaced, not even where an older one was
            // to be. The result moves on to "1_1.jpg", or is dropped where existing files are
            // skipped, and then the original must not be deleted.
            QCOMPARE(QDir(at("out")).entryList(QDir::Files), c.results);
            QCOMPARE(readFile(at("out/1.jpg")), "another's");
            // A photo without a result stays.
            QCOMPARE(QFile::exists(settings.inputs.first()), c.results.size() == 1);
        }
    }

    void twoRunsIntoOneFolderKeepAllPhotos()
    {
        const int photos = 12;
        settings.overwrite = ConvertSettings::Rename;
        settings.delOrg = true;
        std::unique_ptr<ConvertThread> runs[2];
        for (auto &run : runs) {
            settings.inputs.clear();
            for (int i = 0; i < photos; ++i) {
                // Both runs have photos with equal names, in cam0 and cam1, so each result finds a
                // rival for its name in the common folder.
                settings.inputs.append(at(QString("cam%1/%2.png").arg(&run - runs).arg(i)));
                QVERIFY(writeFile(settings.inputs.last(), encoded(picture(40, 30, i), "PNG")));
            }
            run = std::make_unique<ConvertThread>(settings, 4);
        }
        // All are started before any is waited for, so that the runs overlap. No event loop is
        // needed, as no signal is listened to.
        for (auto &run : runs)
            run->start();
        for (auto &run : runs)
            QVERIFY(run->wait(patienceMs));
        // 12 photos from each run make 24 files. Fewer would mean that one result was written over
        // another while both originals were deleted.
        QCOMPARE(QDir(at("out")).entryList(QDir::Files).size(), 2 * photos);
    }

    // Another process, killed before each step that gives or takes a name.
    void killedAtEveryStep()
    {
        const QString script = at("script.lbs"), killSwitch = at("switch");
        QVERIFY(writeFile(script,
            "<Lumora_script version=\"1.0\" name=\"\"><Output folder=\"\" format=\"PNG\"><Options delOrg=\"true\"/></Output>"
            "</Lumora_script>"));
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("KILL_SWITCH", killSwitch);
        environment.insert("LD_PRELOAD", programPath("libkillswitch.so"));
        // The address sanitizer insists on being the first library loaded and would refuse to
        // start behind the preloaded one. This option turns that check off.
        environment.insert("ASAN_OPTIONS", environment.value("ASAN_OPTIONS") + ":verify_asan_link_order=0");
        const QStringList photos = { at("photos/a.jpg"), at("photos/b.png") };
        bool killed = true;
        int step = 0;
        // Each round lets the program come one step further before it is killed, and the loop ends
        // with the first run that gets through. The limit of 100 keeps it from going on forever.
        while (killed && ++step < 100) {
            QVERIFY(QDir(at("photos")).removeRecursively());
            QVERIFY(writeFile(photos[0], encoded(picture(60, 40, 2), "JPG")));
            QVERIFY(writeFile(photos[1], encoded(picture(60, 40, 3), "PNG")));
            QVERIFY(writeFile(killSwitch, QByteArray::number(step) + " /photos/"));
            QProcess program;
            program.setProcessEnvironment(environment);
            program.start(programPath("zbatch"), QStringList{ "-cores", "2", script } + photos);
            QVERIFY(program.waitForFinished(patienceMs));
            killed = program.exitStatus() == QProcess::CrashExit;
            // A killed program must have died of SIGKILL and no other signal, so a crash of its
            // own would show. One that was not killed must report success.
            QCOMPARE(program.exitCode(), killed ? SIGKILL : 0);

            const QDir folder(at("photos"));
            // Whatever bears the name of a picture has to be a whole one, at whichever step the
            // program died.
            for (const QString &name : folder.entryList({ "*.jpg", "*.png" }))
                QVERIFY2(!QImage(folder.filePath(name)).isNull(), qPrintable(name));
            // The JPEG turns into a PNG of another name, so at least one of the two must exist.
            // The PNG is replaced under its own name, which therefore must not be missing at any
            // moment.
            QVERIFY(folder.exists("a.jpg") || folder.exists("a.png"));
            QVERIFY(folder.exists("b.png"));
        }
        // If the switch had no effect, the first round would already run through and the loop
        // would have tested nothing.
        QVERIFY(step > 5);
        QVERIFY(!QFile::exists(photos[0]));
    }
};

TEST_CLASS(ConvertThreadTest)
#include "convertthread_test.moc"
