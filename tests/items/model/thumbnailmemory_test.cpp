#include "disk/archive/zipfiles.h"
#include "items/model/thumbnailmemory.h"
#include "tests/items/model/modeltesting.h"

class ThumbnailMemoryTest : public ModelTestBase {
    Q_OBJECT

private slots:
    void thumbnailsBeyondTheBudgetComeBack_data()
    {
        QTest::addColumn<bool>("rebuilt");
        QTest::newRow("from the catalog") << false;
        QTest::newRow("from the file") << true;
    }

    void thumbnailsBeyondTheBudgetComeBack()
    {
        QFETCH(bool, rebuilt);
        reset();
        const int count = 30;
        for (int i = 0; i < count; ++i)
            makePicture(QString("%1.png").arg(i), 40 + i, 40);
        ThumbnailMemory::instance()->budget = 5 * 40 * 40 * 4;
        auto model = opened();
        model->setThumbnailMode(true);
        model->setThumbnailsEnabled(true);
        if (rebuilt)
            model->rebuildThumbnails({});
        model->startLoading();
        const ItemModel::Items items = model->visibleItems();
        QCOMPARE(items.size(), count);
        QTRY_VERIFY(std::all_of(items.begin(), items.end(), std::mem_fn(&ItemData::isThumbnailLoaded)));

        QSignalSpy restored(ThumbnailMemory::instance(), &ThumbnailMemory::restored);
        const int missing
            = int(std::count_if(items.begin(), items.end(), [](auto *item) { return !item->thumbnail(); }));
        QVERIFY(missing >= count - 8);
        QTRY_COMPARE(restored.size(), missing);
        // All of them are in view now, so the budget has to give way.
        for (int i = 0; i < count; ++i) {
            QTRY_VERIFY(items[i]->thumbnail());
            QCOMPARE(items[i]->thumbnail()->size(), QSize(40 + i, 40));
        }
    }

    void anotherSizeIsFetchedWhenAViewAsks_data()
    {
        QTest::addColumn<bool>("packed");
        QTest::newRow("of a file") << false;
        QTest::newRow("of an archive's entry") << true;
    }

    void anotherSizeIsFetchedWhenAViewAsks()
    {
        QFETCH(bool, packed);
        reset();
        makePicture("a.png", 200, 100);
        if (packed)
            QVERIFY(zipFiles(folder + "b.zip", { folder + "a.png" }));
        ThumbAppearance &appearance = MyThumbSettings::instance()->appearance;
        appearance.displayWidth = appearance.displayHeight = 40;
        auto model = opened();
        if (packed)
            QVERIFY(model->setPathname(folder + "b.zip"));
        model->setThumbnailMode(true);
        model->setThumbnailsEnabled(true);
        model->startLoading();
        const ItemData *item = model->itemAt(model->findRow("a.png"));
        QTRY_VERIFY(item->isThumbnailLoaded());
        QCOMPARE(item->thumbnail()->size(), QSize(40, 20));

        appearance.displayWidth = appearance.displayHeight = 80;
        ThumbnailMemory::instance()->outdate();
        QVERIFY(item->isThumbnailLoaded());
        QCOMPARE(item->thumbnail()->size(), QSize(40, 20));
        QTRY_COMPARE(item->thumbnail()->size(), QSize(80, 40));
        appearance = ThumbAppearance();
    }
};

TEST_CLASS(ThumbnailMemoryTest)
#include "thumbnailmemory_test.moc"
