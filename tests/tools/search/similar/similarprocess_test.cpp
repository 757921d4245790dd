// The search itself: what it takes for equal or similar, and which files it compares at all.
#include "items/thumbnails/thumbnailmaker.h"
#include "platform/components.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/search/similar/signaturetable.h"
#include "tools/search/similar/similarprocess.h"

#include <QPainter>
#include <QRandomGenerator>

#include <cmath>
#include <numeric>
#include <unistd.h>

using namespace testing;

struct Options {
    SimilarMethod method;
    bool sameExtension = false;
    bool betweenFolders = false;
    const char *ignored = "";
    bool recursive = true;
    int value = 50;
};
Q_DECLARE_METATYPE(Options)

// Discs of many greys, the same for the same seed.
static QImage scene(quint32 seed, const QSize &size = QSize(900, 600))
{
    QRandomGenerator random(seed);
    QImage image(size, QImage::Format_RGB32);
    image.fill(Qt::gray);
    QPainter painter(&image);
    painter.setPen(Qt::NoPen);
    for (int i = 0; i < 60; ++i) {
        painter.setBrush(QColor::fromHsv(random.bounded(360), 100, random.bounded(256)));
        const int radius = random.bounded(size.width() / 6);
        painter.drawEllipse(QPoint(random.bounded(size.width()), random.bounded(size.height())), radius, radius);
    }
    return image;
}

static QImage brighter(QImage image)
{
    QPainter(&image).fillRect(image.rect(), QColor(255, 255, 255, 50));
    return image;
}

static ImageSignature signatureOf(const QImage &image, const ImageSignatureContext &context = {})
{
    const QImage grey = image.convertToFormat(QImage::Format_Grayscale8);
    ZOV_BITMAP bitmap = {};
    bitmap.width = grey.width();
    bitmap.height = grey.height();
    bitmap.bytesPerLine = grey.bytesPerLine();
    bitmap.data = const_cast<uchar *>(grey.constBits());
    ImageSignature signature;
    signature.fromBitmap(context, bitmap);
    return signature;
}

// What SignatureTable counts in bits, number by number. 0 for equal pictures, about 1 for opposite ones.
static double distance(const ImageSignature &a, const ImageSignature &b)
{
    double sum = 0;
    for (size_t i = 0; i < a.values.size(); ++i) {
        const int one = a.values[i], other = b.values[i];
        const bool strongBesideNone = std::abs(one - other) == 2 && (!one || !other);
        sum += strongBesideNone ? 9 : (one - other) * (one - other);
    }
    const double lengths = a.length() + b.length();
    return lengths > 0 ? std::sqrt(sum) / lengths : 0;
}

static QImage plain(const QSize &size, int grey)
{
    QImage image(size, QImage::Format_Grayscale8);
    image.fill(grey);
    return image;
}

class SimilarProcessTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    // Each group as the names of its files below the folder.
    QStringList search(const QStringList &places, const Options &options)
    {
        QList<SimilarProcess1::Item> items;
        for (const QString &place : places)
            items.append({ folder.filePath(place), options.recursive });
        SimilarProcess1 collection;
        collection.setItems(items, options.ignored);
        collection.run();
        SimilarProcess2 comparison;
        comparison.items = collection.result();
        comparison.method = options.method;
        comparison.value = options.value;
        comparison.sameExtension = options.sameExtension;
        comparison.betweenFolders = options.betweenFolders;
        signFiles(collectAllEntries(comparison.items), options.method, makePreviewLoadParams(),
            std::make_shared<std::atomic<bool>>(false))
            .waitForFinished();
        comparison.run();
        QStringList groups;
        for (const SimilarFiles &group : comparison.groups()) {
            QStringList names;
            for (const SimilarFile &file : group)
                names.append(file->path.mid(folder.path().size() + 1));
            groups.append(names.join(' '));
        }
        groups.sort();
        return groups;
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        const struct {
            const char *name, *content;
        } files[] = {
            { "A/1.dat", "same" },
            { "A/2.dat", "same" },
            { "A/sub/4.dat", "same" },
            { "B/3.dat", "same" },
            { "B/other.dat", "else" },
            { "B/.hidden.dat", "same" },
            // Two texts with one checksum.
            { "sums/a.txt", "plumless" },
            { "sums/b.txt", "buckeroo" },
            { "names/x/IMG_1.JPG", "1" },
            { "names/y/img_1.png", "2" },
            { "names/y/img_1.JPG", "3" },
            { "names/y/p.tar.gz", "4" },
            { "names/x/p.tar.gz", "5" },
            { "names/x/p.gz", "6" },
            // A live photo, a raw photo with its JPEG and sidecar, and another day's photo of a careful user.
            { "shots/IMG_2.HEIC", "1" },
            { "shots/IMG_2.MOV", "2" },
            { "shots/IMG_3.CR3", "3" },
            { "shots/IMG_3.JPG", "4" },
            { "shots/IMG_3.xmp", "5" },
            { "shots/IMG_3", "6" },
            { "shots/2015.07.14.jpg", "7" },
            { "shots/2015.07.15.jpg", "8" },
            { "shots/copy/IMG_2.MOV", "2" },
            { "shots/copy/IMG_3.cr3", "3" },
        };
        for (const auto &file : files)
            QVERIFY(writeFile(folder.filePath(file.name), file.content));
        QVERIFY(QFile::link(folder.filePath("A/1.dat"), folder.filePath("sums/link.txt")));
        QVERIFY(QFile::link(folder.filePath("sums"), folder.filePath("sums/up")));
        QVERIFY(
            QDir(folder.path()).mkpath("linked") && QFile::link(folder.filePath("A"), folder.filePath("linked/to")));
        QCOMPARE(::link(qPrintable(folder.filePath("sums/a.txt")), qPrintable(folder.filePath("sums/hard.txt"))), 0);
    }

    void groups_data()
    {
        QTest::addColumn<QStringList>("places");
        QTest::addColumn<Options>("options");
        QTest::addColumn<QStringList>("groups");

        const Options data{ SameFileData }, names{ SameFileName };
        QTest::newRow("data") << QStringList{ "A", "B" } << data
                              << QStringList{ "B/3.dat A/sub/4.dat A/2.dat A/1.dat" };
        Options options = data;
        options.recursive = false;
        QTest::newRow("without subfolders") << QStringList{ "A" } << options << QStringList{ "A/2.dat A/1.dat" };
        QTest::newRow("a file twice") << QStringList{ "A/1.dat", "A/1.dat", "sums/link.txt" } << data << QStringList();
        QTest::newRow("links and equal checksums") << QStringList{ "sums" } << data << QStringList();
        QTest::newRow("where the files really are")
            << QStringList{ "linked", "B" } << data << QStringList{ "B/3.dat A/sub/4.dat A/2.dat A/1.dat" };
        QTest::newRow("missing files") << QStringList{ "none", "nothing" } << data << QStringList();
        options = data;
        options.betweenFolders = true;
        QTest::newRow("data between folders") << QStringList{ "A", "B" } << options << QStringList{ "B/3.dat A/1.dat" };

        QTest::newRow("names") << QStringList{ "names" } << names
                               << QStringList{ "names/y/img_1.png names/y/img_1.JPG names/x/IMG_1.JPG",
                                      "names/y/p.tar.gz names/x/p.tar.gz" };
        QTest::newRow("names of shots") << QStringList{ "shots" } << names
                                        << QStringList{ "shots/copy/IMG_2.MOV shots/IMG_2.MOV",
                                               "shots/copy/IMG_3.cr3 shots/IMG_3.CR3" };
        options = names;
        options.sameExtension = true;
        QTest::newRow("whole names") << QStringList{ "names" } << options
                                     << QStringList{ "names/y/img_1.JPG names/x/IMG_1.JPG",
                                            "names/y/p.tar.gz names/x/p.tar.gz" };
        options = names;
        options.ignored = "tar.gz  PNG";
        QTest::newRow("ignored") << QStringList{ "names" } << options
                                 << QStringList{ "names/y/img_1.JPG names/x/IMG_1.JPG" };
    }

    void groups()
    {
        QFETCH(QStringList, places);
        QFETCH(Options, options);
        QFETCH(QStringList, groups);
        QCOMPARE(search(places, options), groups);
    }

    void copiesOfPhotosAreFound()
    {
        const QImage first = scene(1), second = scene(2);
        QVERIFY(QDir(folder.path()).mkpath("photos/more"));
        QVERIFY(first.save(folder.filePath("photos/a.png")));
        QVERIFY(first.scaled(300, 200).save(folder.filePath("photos/a_small.jpg"), nullptr, 40));
        QVERIFY(brighter(first).save(folder.filePath("photos/more/a_bright.jpg")));
        QVERIFY(second.save(folder.filePath("photos/b.png")));
        QVERIFY(second.transformed(QTransform().rotate(-90)).save(folder.filePath("photos/more/b_upright.jpg")));
        QVERIFY(scene(3).save(folder.filePath("photos/c.png")));
        QVERIFY(scene(3).save(folder.filePath("photos/c.png_original"), "png")); // a backup is no copy

        // As a camera writes it, and as an editor exports it.
        QVERIFY(QDir(folder.path()).mkpath("camera"));
        const QString held = folder.filePath("camera/d.jpg");
        QVERIFY(scene(4).save(held));
        QCOMPARE(
            platform::runProgram("exiftool", { "-q", "-n", "-overwrite_original", "-Orientation=6", held }, 60000), 0);
        QVERIFY(scene(4).transformed(QTransform().rotate(90)).save(folder.filePath("camera/d_exported.jpg")));

        Options options{ SimilarImageContent };
        options.value = 70;
        QCOMPARE(search({ "camera" }, options), QStringList("camera/d.jpg camera/d_exported.jpg"));
        QCOMPARE(search({ "photos" }, options),
            (QStringList{ "photos/a.png photos/a_small.jpg photos/more/a_bright.jpg",
                "photos/b.png photos/more/b_upright.jpg" }));
        options.recursive = false;
        options.betweenFolders = true;
        QCOMPARE(search({ "photos", "photos/more" }, options),
            (QStringList{ "photos/a.png photos/more/a_bright.jpg", "photos/b.png photos/more/b_upright.jpg" }));

        options.recursive = true;
        QVERIFY(QDir(folder.path()).mkdir("photos/other"));
        QVERIFY(QFile::copy(folder.filePath("photos/a.png"), folder.filePath("photos/other/a.png")));
        QCOMPARE(search({ "photos" }, options), QStringList("photos/more/a_bright.jpg photos/other/a.png"));
    }

    void signatures()
    {
        ImageSignatureContext context;
        QCOMPARE(signatureOf(scene(1)).values.size(), size_t(544));
        context.gridSize = SignatureTable::gridSize;
        QCOMPARE(signatureOf(scene(1), context).values.size(), size_t(1012));
        QVERIFY(signatureOf(plain({ 3001, 10 }, 1)).isEmpty());

        const ImageSignature photo = signatureOf(scene(1)), flat = signatureOf(plain({ 256, 170 }, 99));
        ImageSignature negative = photo;
        for (int8_t &value : negative.values)
            value = -value;
        QCOMPARE(flat.length(), 0.0);
        QCOMPARE(distance(flat, flat), 0.0);
        QCOMPARE(distance(photo, photo), 0.0);
        QCOMPARE(distance(photo, negative), 1.0);
        QVERIFY(distance(photo, flat) >= 1);
        // Too small to be cropped, so a dark edge stays.
        QVERIFY(signatureOf(plain({ 2, 1 }, 9)).length() == 0);
    }

    void theTableAgreesWithTheDistance()
    {
        QRandomGenerator random(5);
        std::vector<ImageSignature> signatures(100);
        SignatureTable table;
        for (int i = 0; i < 100; ++i) {
            // An empty one, a plain one, and each of the rest more like the one before.
            for (int n = 0; n < 1012 && i != 0; ++n) {
                const bool isLike = i > 2 && random.bounded(100) < i;
                signatures[i].values.push_back(i == 1 ? 0
                        : isLike                      ? signatures[i - 1].values[n]
                                                      : int8_t(random.bounded(-2, 3)));
            }
            table.append(signatures[i]);
        }
        std::vector<uint8_t> similarities(100 * 100);
        std::vector<int> rows(100);
        std::iota(rows.begin(), rows.end(), 0);
        table.compare(rows, 0, 50, similarities.data());
        table.compare(rows, 50, 100, similarities.data());
        for (int a = 0; a < 100; ++a) {
            for (int b = 0; b < 100; ++b) {
                const double expected = a == 0 || b == 0 ? 1 : distance(signatures[a], signatures[b]);
                QCOMPARE(int(similarities[a * 100 + b]), qMax(int(100 - 100 * expected), 0));
            }
        }
    }
};

TEST_CLASS(SimilarProcessTest)
#include "similarprocess_test.moc"
