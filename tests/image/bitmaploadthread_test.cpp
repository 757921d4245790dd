#include "image/bitmaploadthread.h"
#include "image/shareddecode.h"
#include "image/viewcache.h"
#include "tests/image/testimages.h"
#include "widgets/diskanswer.h"

using namespace testing;

class BitmapLoadThreadTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;
    QString large = folder.filePath("large.jpg");
    QString small = folder.filePath("small.jpg");

    static Bitmap take(BitmapLoadThread &loader, ZovFileInfo *info = nullptr)
    {
        Bitmap bitmap;
        ZovFileInfo unused;
        loader.takeBitmap(bitmap, info ? *info : unused);
        return bitmap;
    }

    static bool isUnderWay(const QString &path)
    {
        return askDisk([=] { return SharedDecode::isUnderWay(path); }).value();
    }

    static ViewCacheEntry pixel(const QString &name)
    {
        return { name, Bitmap(1, 1, ZOV_RGB), ZovFileInfo(), FileVersion(name) };
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        QVERIFY(writeJpeg(large, quadrants(3200, 2400)));
        QVERIFY(writeJpeg(small, quadrants(64, 32)));
    }

    void everySignalFindsItsOwnImage()
    {
        BitmapLoadThread loader;
        QSignalSpy loaded(&loader, &BitmapLoadThread::loaded);
        loader.load(large, 160, 120);
        loader.waitIdle();
        QVERIFY(loaded.last()[2].toBool());
        for (const QList<QVariant> &signal : qAsConst(loaded)) {
            QCOMPARE(loader.readyFilename(), large);
            ZovFileInfo info;
            QCOMPARE(take(loader, &info).width() == 3200, signal[2].toBool());
            QCOMPARE(info.reduced, !signal[2].toBool());
        }
        QVERIFY(loader.readyFilename().isEmpty());
        QVERIFY(take(loader).isNull());
    }

    void aNewerRequestWins()
    {
        BitmapLoadThread loader;
        for (int i = 0; i < 10; ++i)
            loader.load(large, 160 * (i % 2), 120);
        loader.load(small, 160, 120);
        loader.waitIdle();
        QCOMPARE(loader.readyFilename(), small);
        QCOMPARE(take(loader).width(), 64);
        loader.load(large, 0, 0); // the destructor has to end this one
    }

    void failuresAreReported()
    {
        for (const QString &path : { folder.filePath("clip.MP4"), folder.filePath("missing.jpg") }) {
            BitmapLoadThread loader;
            QSignalSpy loaded(&loader, &BitmapLoadThread::loaded);
            loader.load(path, 160, 120);
            loader.waitIdle();
            QCOMPARE(loaded.size(), 1);
            QCOMPARE(loaded[0], QVariantList({ path, false, false }));
            QCOMPARE(loader.readyFilename(), path);
        }
    }

    void aRequestJoinsTheReadAhead()
    {
        // On a busy machine the picture may be complete before it is asked for.
        bool joined = false;
        for (int attempt = 0; attempt < 5 && !joined; ++attempt) {
            ViewCache cache;
            BitmapLoadThread loader;
            cache.start(large);
            cache.add(pixel(small));
            loader.load(large, 160, 120);
            loader.waitIdle();
            QTRY_VERIFY(cache.contains(large));
            Bitmap cached;
            ZovFileInfo info;
            QVERIFY(cache.take(large, cached, info));
            joined = cached == take(loader);
            QVERIFY(!isUnderWay(large));
        }
        QVERIFY(joined);
    }

    void theEarlyDecodeIsAdoptedOnce()
    {
        SharedDecode::startEarly(small);
        QTRY_VERIFY(isUnderWay(small));
        BitmapLoadThread loader;
        loader.load(small, 0, 0);
        loader.waitIdle();
        QCOMPARE(take(loader).width(), 64);
        QVERIFY(!isUnderWay(small));
    }

    void theCacheKeepsTheTwoLastUsed()
    {
        ViewCache cache;
        for (const char *name : { "one", "two", "two", "three" })
            cache.add(pixel(name));
        QVERIFY(!cache.contains("one") && cache.contains("two"));
        cache.start("two");
        cache.add(pixel("four"));
        QVERIFY(cache.contains("two") && !cache.contains("three"));
    }

    void theCacheForgetsRewrittenFiles()
    {
        const QString path = folder.filePath("rewritten.jpg");
        QVERIFY(writeJpeg(path, quadrants(8, 8)));
        ViewCache cache;
        cache.start(path);
        QTRY_VERIFY(cache.contains(path));
        QVERIFY(writeJpeg(path, noise(40, 40)));
        QVERIFY(!cache.contains(path));
    }
};

TEST_CLASS(BitmapLoadThreadTest)
#include "bitmaploadthread_test.moc"
