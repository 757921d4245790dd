/*
 * Runs real slideshows in a 400 x 300 window and watches them from outside. Changes of the window
 * title tell which pictures came and in which order, and grabbed pixels tell how they were drawn.
 * start replaces the show and empties the list of titles, so the list belongs to the latest run. A
 * show deletes itself when it ends, and the tests notice this by the pointer becoming null.
 */
#include "core/filetypemanager.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"
#include "tools/slideshow/slideshow.h"

#include <QPointer>

using namespace testing;

class SlideshowTest : public QObject {
    Q_OBJECT

    const QTemporaryDir directory;
    QPointer<Slideshow> show;
    QStringList titles; // the names of the files as they were shown

    QString path(const QString &name) const { return directory.filePath(name); }

    SlideshowOptions optionsFor(const QStringList &names) const
    {
        SlideshowOptions options;
        // A window of fixed size keeps the pixel positions used below predictable.
        options.fullScreen = false;
        options.winWidth = 400;
        options.winHeight = 300;
        options.showInfo = false;
        options.effectDuration = 20;
        options.timer = 0.02;
        for (const QString &name : names)
            options.files += path(name);
        return options;
    }

    void start(const SlideshowOptions &options)
    {
        delete show;
        titles.clear();
        show = new Slideshow(options);
        // The filter comes after the constructor, so a title set in there would be missed. The
        // tests rely on the first picture's title coming later.
        show->installEventFilter(this);
        // press sends its keys to the focus widget, which there is only in an active window. A
        // failure here leaves start, but not the test that called it.
        QVERIFY(QTest::qWaitForWindowActive(show, patienceMs));
    }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::WindowTitleChange)
            titles += QFileInfo(show->windowTitle()).fileName();
        // The event is passed on, so watching doesn't change how the show behaves.
        return QObject::eventFilter(watched, event);
    }

    void press(int key, Qt::KeyboardModifiers modifiers = {}) const
    {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key(key), modifiers);
    }

    QRgb colorAt(int x, int y) const { return show->grab().toImage().pixel(x, y); }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        FileTypeManager::instance()->addExtensions(FileTypeManager::Audio, "mp3");
        for (const char *name : { "1.png", "2.png", "3.png", "4.png" })
            QVERIFY(quadrants(60, 40).save(path(name)));
        // Starts like a JPEG but holds no picture. The animation below runs for 0.3 seconds at 20
        // frames a second, which makes 6 frames.
        QVERIFY(writeFile(path("damaged.jpg"), "\xFF\xD8\xFF\xE0 nothing more"));
        QVERIFY(ffmpeg({ "-f", "lavfi", "-i", "testsrc=size=60x40:rate=20:duration=0.3", path("moving.gif") }));
    }

    // Runs after failed tests too, so no show is carried into the next one. Deleting null does
    // nothing.
    void cleanup() { delete show; }

    void playsToTheEnd()
    {
        SlideshowOptions options
            = optionsFor({ "1.png", "missing.png", "damaged.jpg", "2.png", "moving.gif", "sound.mp3", "3.png" });
        options.useEffects = true;
        options.effects = { 1, 12, 45 };
        start(options);
        QTRY_VERIFY(!show);
        // missing.png, damaged.jpg and sound.mp3 get no title, and the others keep their order.
        QCOMPARE(titles.join(' '), "1.png 2.png moving.gif 3.png");
    }

    void closesWithoutPicturesAndSaysSo()
    {
        for (const QStringList &names : { QStringList(), QStringList({ "missing.png", "damaged.jpg" }) }) {
            SlideshowOptions options = optionsFor(names);
            // With loop on, a show without a usable picture could go round forever. It has to
            // close and tell the user.
            options.loop = true;
            QObject user;
            bool told = false;
            whenShown<QMessageBox>(&user, [&](QMessageBox *box) {
                told = true;
                box->accept();
            });
            // start isn't used because it waits for an active window, and this show may be gone
            // before that.
            delete show;
            show = new Slideshow(options);
            QTRY_VERIFY(!show && told);
        }
    }

    void showsEachOnceInARound()
    {
        SlideshowOptions options = optionsFor({ "1.png", "2.png", "3.png", "4.png" });
        options.randomOrder = options.loop = true;
        QSet<QString> orders;
        for (int i = 0; i < 8; ++i) {
            start(options);
            QTRY_VERIFY(titles.size() >= 8); // it goes on
            QStringList round = titles.mid(0, 4);
            orders += round.join(' ');
            round.sort();
            QCOMPARE(round.join(' '), "1.png 2.png 3.png 4.png");
        }
        // Four files have 24 orders. If these are equally likely, eight equal rounds come up once
        // in 24 to the power of 7, about 4.6 billion, runs.
        QVERIFY(orders.size() > 1);
    }

    void waitsForKeysAndClicks()
    {
        SlideshowOptions options = optionsFor({ "1.png", "2.png", "3.png", "4.png" });
        options.useTimer = false;
        start(options);
        const auto shows
            = [this](const char *name) { return show && QFileInfo(show->windowTitle()).fileName() == name; };
        QTRY_VERIFY(shows("1.png"));
        press(Qt::Key_Alt);
        // QTRY_VERIFY would pass at once here, as the title is already right. The fixed wait gives
        // a wrong change time to happen.
        QTest::qWait(100);
        QVERIFY(shows("1.png"));
        press(Qt::Key_Right);
        QTRY_VERIFY(shows("2.png"));
        QTest::qWait(50);
        press(Qt::Key_Left);
        QTRY_VERIFY(shows("1.png"));
        QTest::qWait(50);
        press(Qt::Key_A);
        QTRY_VERIFY(shows("2.png"));
        QTest::qWait(50);
        // A graphics view gets its mouse events through the viewport, so the click has to go
        // there.
        QTest::mouseClick(show->findChild<QGraphicsView *>()->viewport(), Qt::LeftButton);
        QTRY_VERIFY(shows("3.png"));
        QTest::qWait(50);
        press(Qt::Key_Return);
        QTRY_VERIFY(shows("4.png"));
        // Going on from the last picture ends a show that doesn't loop.
        press(Qt::Key_Enter, Qt::KeypadModifier);
        QTRY_VERIFY(!show);
    }

    void pauses()
    {
        SlideshowOptions options = optionsFor({ "1.png", "moving.gif" });
        options.loop = true;
        start(options);
        QTRY_VERIFY(titles.size() >= 2);
        press(Qt::Key_Space);
        const int atPause = titles.size();
        QTest::qWait(1000); // longer than the animation
        const int shown = titles.size();
        // One picture may already be on its way when the key is pressed, so one more title is
        // allowed. After that the count must stand still.
        QVERIFY(shown <= atPause + 1);
        QTest::qWait(500);
        QCOMPARE(titles.size(), shown);
        press(Qt::Key_Space);
        QTRY_VERIFY(titles.size() > shown + 2);
    }

    void drawsPictureAndText()
    {
        QVERIFY(writeJpeg(path("turned.jpg"), quadrants(800, 600), 6));
        SlideshowOptions options = optionsFor({ "turned.jpg", "1.png" });
        options.useTimer = false;
        options.backgroundColor = Qt::yellow;
        start(options);
        // 225 x 300 in the middle; turned to the right, blue is above on the left.
        QTRY_VERIFY(isNear(colorAt(120, 50), qRgb(0, 0, 255)));
        // The picture covers x from 87.5 to 312.5, so 120 and 280 lie in its two halves and 80 is
        // background. isNear allows for the losses of JPEG.
        QVERIFY(isNear(colorAt(280, 50), qRgb(255, 0, 0)));
        QVERIFY(isNear(colorAt(80, 150), qRgb(255, 255, 0)));

        options.useTextBackColor = options.showInfo = true;
        options.textBackColor = Qt::cyan;
        options.textPosition = 8;
        start(options);
        QTRY_VERIFY(isNear(colorAt(398, 297), qRgb(0, 255, 255)));
        press(Qt::Key_I);
        QTRY_VERIFY(isNear(colorAt(398, 297), qRgb(255, 255, 0)));

        // A small picture keeps its size.
        press(Qt::Key_Right);
        QTRY_VERIFY(isNear(colorAt(190, 140), qRgb(255, 0, 0)));
        // Unscaled, 60 x 40 in the middle covers x from 170 to 230 and y from 130 to 170, so 165
        // is just outside.
        QVERIFY(isNear(colorAt(165, 140), qRgb(255, 255, 0)));
        options.stretch = true;
        options.files.removeFirst();
        start(options);
        // This point is inside the picture only if it was enlarged: 60 x 40 grows to about 400 x
        // 267.
        QTRY_VERIFY(isNear(colorAt(20, 50), qRgb(255, 0, 0)));
    }

    void readsAhead()
    {
        SlideshowOptions options = optionsFor({ "2.png", "soon gone.png" });
        options.useTimer = false;
        // Nothing tells when the next picture has been read, so it gets more time in each round.
        bool shown = false;
        for (int pauseMs = 250; !shown && pauseMs < patienceMs; pauseMs *= 2) {
            // Copied again in each round, because it is deleted before the key is pressed. If the
            // picture still appears, it was read ahead.
            QVERIFY(QFile::copy(path("1.png"), path("soon gone.png")));
            start(options);
            QTRY_VERIFY(isNear(colorAt(190, 140), qRgb(255, 0, 0)));
            QTest::qWait(pauseMs);
            QVERIFY(QFile::remove(path("soon gone.png")));
            press(Qt::Key_Right);
            // What wasn't read in time is passed over, and the show ends.
            QTRY_VERIFY(!show || titles.last() == "soon gone.png");
            // True if the show still exists, which means the picture was displayed. If the show
            // has ended, the next round waits twice as long: 250, 500, 1000 ms and so on.
            shown = show;
        }
        QVERIFY(shown);
    }
};

TEST_CLASS(SlideshowTest)
#include "slideshow_test.moc"
