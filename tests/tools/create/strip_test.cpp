#include "tests/image/testimages.h"

#include "tools/create/stripprocess.h"

using namespace testing;

using Sizes = QVector<QSize>;
Q_DECLARE_METATYPE(StripLayout)

static StripLayout layoutOf(int mode, int spacing = 0, int perRow = 1)
{
    StripLayout layout;
    layout.mode = mode;
    layout.spacing = spacing;
    layout.perRow = perRow;
    return layout;
}

class StripTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

private slots:
    void initTestCase() { startImageLibrary(); }

    void layouts_data()
    {
        QTest::addColumn<StripLayout>("layout");
        QTest::addColumn<Sizes>("sizes");
        QTest::addColumn<QSize>("result");
        QTest::addColumn<QRect>("last"); // the last picture's box

        const Sizes two = { { 400, 300 }, { 200, 100 } };
        StripLayout strip = layoutOf(StripLayout::Horizontal, 10);
        strip.alignment = StripLayout::Center;
        QTest::newRow("strip") << strip << two << QSize(610, 300) << QRect(410, 100, 200, 100);
        strip.fit = true;
        QTest::newRow("strip, fitted") << strip << two << QSize(1010, 300) << QRect(410, 0, 600, 300);
        strip = layoutOf(StripLayout::Vertical);
        strip.resize = true;
        strip.width = 100;
        QTest::newRow("one width") << strip << two << QSize(100, 125) << QRect(0, 75, 100, 50);
        QTest::newRow("unreadable") << layoutOf(StripLayout::Horizontal, 10) << Sizes{ { 0, 0 }, { 50, 50 } }
                                    << QSize(60, 50) << QRect(10, 0, 50, 50);
        QTest::newRow("too wide for a picture")
            << layoutOf(StripLayout::Horizontal) << Sizes(3, QSize(2000000000, 1)) << QSize() << QRect();

        QTest::newRow("mosaic") << layoutOf(StripLayout::Mosaic, 10, 2) << Sizes(5, QSize(100, 50)) << QSize(210, 170)
                                << QRect(0, 120, 100, 50);
        StripLayout low = layoutOf(StripLayout::Mosaic, 0, 2);
        low.height = 100;
        QTest::newRow("mosaic, lower") << low << Sizes(4, QSize(100, 100)) << QSize(100, 100) << QRect(50, 50, 50, 50);

        low = layoutOf(StripLayout::Mosaic, 10, 4);
        low.width = 430;
        low.height = 110;
        QTest::newRow("mosaic, narrower")
            << low << Sizes(8, QSize(400, 200)) << QSize(430, 110) << QRect(330, 60, 100, 50);
        low = layoutOf(StripLayout::Mosaic, 0, 3);
        low.width = 1000;
        QTest::newRow("mosaic, as high as its rows")
            << low << Sizes(7, QSize(900, 600)) << QSize(1000, 666) << QRect(0, 444, 333, 222);
        QTest::newRow("mosaic, ending with a smaller picture")
            << low << Sizes{ { 900, 600 }, { 900, 600 }, { 900, 600 }, { 600, 400 } } << QSize(1000, 444)
            << QRect(0, 222, 333, 222);

        QTest::newRow("collage") << layoutOf(StripLayout::Collage, 0, 2)
                                 << Sizes{ { 100, 100 }, { 100, 50 }, { 60, 20 } } << QSize(300, 200)
                                 << QRect(0, 100, 300, 100);
        QTest::newRow("collage without room") << layoutOf(StripLayout::Collage, 200, 2) << Sizes(2, QSize(100, 100))
                                              << QSize(200, 100) << QRect(200, 100, 0, 0);
        QTest::newRow("collage of nothing")
            << layoutOf(StripLayout::Collage, 0, 1) << Sizes{ { 0, 0 }, { 10, 10 } } << QSize() << QRect();
    }

    void layouts()
    {
        QFETCH(StripLayout, layout);
        QFETCH(Sizes, sizes);
        QFETCH(QSize, result);
        QFETCH(QRect, last);
        QVector<StripItem> items;
        for (const QSize &size : qAsConst(sizes)) {
            StripItem item;
            item.width = size.width();
            item.height = size.height();
            items.append(item);
        }
        const QSize arranged = layout.arrange(items);
        QCOMPARE(arranged.isEmpty(), result.isEmpty());
        if (result.isEmpty())
            return;
        QCOMPARE(arranged, result);
        const StripItem &item = items.last();
        QCOMPARE(QRect(item.x, item.y, item.drawWidth, item.drawHeight), last);
    }

    void joinsPictures()
    {
        const QString turned = folder.filePath("turned.jpg"), clear = folder.filePath("clear.png");
        QVERIFY(writeJpeg(turned, quadrants(40, 20), 6));
        QImage transparent(20, 40, QImage::Format_ARGB32);
        transparent.fill(qRgba(0, 0, 255, 0));
        QVERIFY(transparent.save(clear));
        const QString missing = folder.filePath("missing.jpg"), film = folder.filePath("film.avi");
        QVERIFY(writeFile(film, "RIFF"));
        StripProcess process({ turned, missing, film, clear }, layoutOf(StripLayout::Horizontal), Qt::yellow);
        process.startJob(nullptr);
        const QImage joined = process.result.toImage();
        QCOMPARE(joined.size(), QSize(40, 40));
        QVERIFY(isNear(joined.pixel(15, 5), qRgb(255, 0, 0)));
        QVERIFY(isNear(joined.pixel(5, 35), qRgb(255, 255, 255)));
        QCOMPARE(process.unreadable, QStringList({ missing, film }));
        // Where all is transparent, so is the result.
        QCOMPARE(qAlpha(joined.pixel(30, 20)), 0);
        QVERIFY(!process.impossibleSize);
        QVERIFY(transparent.convertToFormat(QImage::Format_Indexed8).save(clear));
        StripProcess sprite({ clear, clear }, layoutOf(StripLayout::Horizontal), Qt::yellow);
        sprite.startJob(nullptr);
        QCOMPARE(qAlpha(sprite.result.toImage().pixel(30, 20)), 0);

        // Icons are drawn anew.
        const QString icon = folder.filePath("icon.svg");
        QVERIFY(writeFile(icon,
            "<svg xmlns='http://www.w3.org/2000/svg' width='10' height='10'><path d='M0 0H5V10H0z' fill='red'/></svg>"));
        StripLayout large = layoutOf(StripLayout::Horizontal);
        large.resize = true;
        large.height = 200;
        StripProcess drawn({ icon, icon }, large, Qt::white);
        drawn.startJob(nullptr);
        QCOMPARE(drawn.result.size(), QSize(400, 200));
        QCOMPARE(drawn.result.toImage().pixel(97, 50), qRgb(255, 0, 0));

        if (zovGhostscriptAvailable()) {
            const QString page = folder.filePath("page.pdf");
            Bitmap letter = Bitmap::fromImage(quadrants(425, 550));
            letter.setDpi(50, 50, false);
            QVERIFY(!letter.save(page, zovGetFormatIndexByName("pdf")));
            StripProcess pages({ page, page }, layoutOf(StripLayout::Horizontal), Qt::white);
            pages.startJob(nullptr);
            QCOMPARE(pages.result.size(), QSize(5100, 3300));
            QCOMPARE(pages.result.xDpi(), 300);
        }

        StripProcess huge({ turned, turned }, layoutOf(StripLayout::Horizontal, 2000000000), Qt::yellow);
        huge.startJob(nullptr);
        QVERIFY(huge.result.isNull() && huge.impossibleSize);
    }
};

TEST_CLASS(StripTest)
#include "strip_test.moc"
