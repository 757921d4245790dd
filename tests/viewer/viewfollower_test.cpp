#include "tests/viewer/viewerfixture.h"

#include "image/fileversion.h"
#include "image/loadoptions.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "viewer/viewsaver.h"
#include "widgets/diskanswer.h"

#include <QScopedValueRollback>

using namespace testing;

class ViewFollowerTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { startImageLibrary(); }

    void theShownPictureFollowsItsFile()
    {
        ViewerFixture f;
        f.window->show();
        QVERIFY(f.open("b.png"));
        QTest::qWait(500); // the window watches once nobody pages any more
        const QByteArray whole = readFile(f.path("c.png"));

        // Gone or incomplete, it leaves the picture where it is.
        QVERIFY(QFile::remove(f.path("b.png")));
        QTest::qWait(500);
        QCOMPARE(f.shownSize(), QSize(50, 20));
        QVERIFY(writeFile(f.path("b.png"), whole.left(whole.size() / 2)));
        QTest::qWait(500);
        QCOMPARE(f.shownSize(), QSize(50, 20));
        QVERIFY(writeFile(f.path("b.png"), whole));
        QTRY_COMPARE(f.shownSize(), QSize(60, 20));
        QVERIFY(!f.window->isModified());

        // What is edited at once is the new picture, too.
        QVERIFY(quadrants(30, 10).save(f.path("b.png")));
        f.window->onRotate90();
        QCOMPARE(f.shownSize(), QSize(10, 30));
        QCOMPARE(f.user.seen, QStringList());
    }

    void theShownPictureFollowsItsOptions()
    {
        ViewerFixture f;
        f.window->show();
        QVERIFY(writeJpeg(f.path("turned.jpg"), quadrants(50, 20), 6));
        QVERIFY(f.open("turned.jpg"));
        QCOMPARE(f.shownSize(), QSize(20, 50));
        const QScopedValueRollback<bool> option(LoadOptions::instance()->useEXIFRotation, false);
        f.window->onLoadOptionsChanged();
        QTRY_COMPARE(f.shownSize(), QSize(50, 20));
        f.window->onRotate180();
        LoadOptions::instance()->useEXIFRotation = true;
        f.window->onLoadOptionsChanged();
        QTest::qWait(1000);
        QCOMPARE(f.shownSize(), QSize(50, 20));
        QCOMPARE(f.user.seen, QStringList());
    }

    void optionsReachAPictureOnItsWay()
    {
        ViewerFixture f;
        f.window->show();
        QVERIFY(writeJpeg(f.path("turned.jpg"), noise(3000, 2000), 6));
        QVERIFY(f.window->open(f.path("turned.jpg")));
        QVERIFY(f.window->view()->isLoading());
        const QScopedValueRollback<bool> option(LoadOptions::instance()->useEXIFRotation, false);
        f.window->onLoadOptionsChanged();
        QTRY_COMPARE(f.shownSize(), QSize(3000, 2000));

        // The user pages on before it is read anew, and comes back.
        f.window->files()->completeList();
        LoadOptions::instance()->useEXIFRotation = true;
        f.window->onLoadOptionsChanged();
        QVERIFY(f.window->files()->goTo(ItemSelectionModel::PreviousFile));
        QCOMPARE(f.shownName(), "c.png");
        QVERIFY(f.window->files()->goTo(ItemSelectionModel::NextFile));
        QTRY_COMPARE(f.shownSize(), QSize(2000, 3000));
    }

    // A rating goes into the file behind the user's back, while the window may be looking at it.
    void ourOwnWriteIsNoChangeByOthers()
    {
        const QTemporaryDir folder;
        const QString path = folder.filePath("a.jpg");
        ShownVersion shown;
        {
            const MetadataWrite write(path);
            QVERIFY(writeFile(path, "half"));
            shown.note(path);
            QVERIFY(writeFile(path, "whole file"));
        }
        QVERIFY(shown.isCurrent(Patience::UserDecides));
        QVERIFY(writeFile(path, "of others"));
        QVERIFY(!shown.isCurrent(Patience::UserDecides));
    }

    void theNoticeGoesWithItsFile()
    {
        ViewerFixture f;
        f.window->show();
        const QByteArray whole = readFile(f.path("b.png"));
        QVERIFY(
            writeFile(f.path("cut.png"), whole.left(whole.size() * 3 / 4)) && writeFile(f.path("film.mp4"), "film"));
        f.open("cut.png");
        const auto bars = [&] {
            const QList<QPushButton *> buttons = f.window->findChildren<QPushButton *>();
            return std::count_if(buttons.begin(), buttons.end(),
                [](const QPushButton *button) { return button->isVisible() && button->text() == "Reload"; });
        };
        QTRY_COMPARE(bars(), 1);
        f.open("film.mp4");
        QTRY_COMPARE(bars(), 0);
    }

    void editsStayAndTheUserIsTold()
    {
        // In a JPEG file the saved pixels are not quite those that were shown.
        for (const QString name : { "photo.png", "photo.jpg" }) {
            ViewerFixture f;
            AppSettings::instance()->showAgain = ~0u;
            f.window->show();
            QVERIFY(noise(50, 20).save(f.path(name)));
            QVERIFY(f.openTurned(name));
            QTest::qWait(500);
            const auto notice = [&] {
                QPushButton *reload = nullptr;
                for (QPushButton *button : f.window->findChildren<QPushButton *>())
                    reload = button->isVisible() && button->text() == "Reload" ? button : reload;
                return reload;
            };
            // As long as the picture is the same, there is nothing to tell.
            for (const QString title : { "first", "second" }) {
                QVERIFY(writeXmpFieldsToFile(f.path(name), { { "dc.title", title } }, 0, {}));
                QTRY_COMPARE(XmpMetadata(f.window->bitmapView()->bitmap().metadata()).value("dc.title"), title);
                QTest::qWait(500);
                QVERIFY(!notice());
                QVERIFY(f.window->save());
                QTest::qWait(500);
            }
            QCOMPARE(f.user.seen, QStringList());

            f.window->onRotate90();
            QVERIFY(quadrants(30, 10).save(f.path(name)));
            QTRY_VERIFY(notice());
            QCOMPARE(f.shownSize(), QSize(50, 20));
            f.user.answers = QStringList{ "Don't Save" };
            notice()->click();
            QCOMPARE(f.shownSize(), QSize(30, 10));
            QTRY_VERIFY(!notice());
        }
    }
};

TEST_CLASS(ViewFollowerTest)
#include "viewfollower_test.moc"
