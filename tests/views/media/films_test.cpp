/*
 * Tests everything that reads or plays films: single frames, thumbnails, media information, the
 * player widgets and the frame files. initTestCase() has ffmpeg make one small film, from which
 * turned, damaged and converted copies are derived. Pictures are reduced to four letters by
 * quarters(), so frames from different decoders and from the screen can be compared as short
 * strings. The players work asynchronously, so their tests wait for signals or poll what is shown.
 */
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "image/bitmap.h"
#include "image/films/mediainfo.h"
#include "image/films/videoframegenerator.h"
#include "image/films/videograbbers.h"
#include "image/zovfrontend.h"
#include "platform/components.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/madefiles.h"
#include "tests/support/testing.h"
#include "views/media/framefile.h"
#include "views/media/mediaplayer.h"
#include "views/media/mediaplayermdk.h"
#include "views/media/qmdkwidget.h"

#include <QLabel>
#include <QProcess>
#include <QScreen>
#include <QTcpServer>
#include <QVBoxLayout>

using testing::ffmpeg;

// The test film lasts two seconds. Its top left quarter is red in the first and green in the
// second; the rest is blue.
class FilmsTest : public QObject {
    Q_OBJECT

    QTemporaryDir scratch;
    // The accent, blank, colon and percent sign check that the path is passed on literally.
    // scratch has to be declared above, as both paths are built from it.
    const QString film = scratch.filePath(QString::fromUtf8("caf\xc3\xa9: 100%.mp4"));
    const QString damaged = scratch.filePath("damaged.mp4");

    QString turned(int degrees) const { return scratch.filePath(QString("turned%1.mp4").arg(degrees)); }

    // The main colour of each quarter, row by row.
    static QString quarters(const QImage &image)
    {
        QString colors;
        for (int i = 0; i < 4 && !image.isNull(); ++i) {
            // The points lie at 2/5 and 3/5 of each side, for 160x120 at x 64 and 96, y 48 and 72.
            // That close to the centre they still hit the picture when a player leaves bars around
            // it. A null image gives an empty string, a dark spot "?".
            const QColor c = image.pixelColor(image.width() * (2 + i % 2) / 5, image.height() * (2 + i / 2) / 5);
            colors += c.red() > 200 ? 'r' : c.green() > 200 ? 'g' : c.blue() > 200 ? 'b' : '?';
        }
        return colors;
    }

    // An empty string means that no frame was grabbed.
    static QString grabbed(const QString &path, double percent)
    {
        ZOV_BITMAP frame = {};
        return grabVideoFrameFfmpeg(path, &frame, 0, 0, percent) ? quarters(Bitmap(&frame).toImage()) : QString();
    }

    static bool showsFailure(const QWidget &player)
    {
        // Counts only visible labels, so the player has to be shown, and a message hidden again is
        // no failure.
        const auto labels = player.findChildren<QLabel *>();
        return std::any_of(labels.begin(), labels.end(),
            [](const QLabel *label) { return label->isVisible() && label->text().contains("cannot be played"); });
    }

private slots:
    void initTestCase()
    {
        testing::startImageLibrary();
        // At 10 frames a second, -g 5 puts key frames at most half a second apart, so seeking
        // finds one in both halves.
        QVERIFY(ffmpeg({ "-f", "lavfi", "-i",
            "color=blue:160x120:d=2:r=10,drawbox=0:0:80:60:red:fill,drawbox=0:0:80:60:lime:fill:enable='gte(t,1)'",
            "-g", "5", "-pix_fmt", "yuv420p", film }));
        // Only the rotation entry is rewritten. The stored frames stay as they are, and turning
        // them is up to the reader.
        for (int degrees : { 90, 180, 270 }) {
            QVERIFY(QFile::copy(film, turned(degrees)));
            QCOMPARE(QProcess::execute("exiftool",
                         { "-q", "-overwrite_original", QString("-Rotation=%1").arg(degrees), turned(degrees) }),
                0);
        }
        // Keeps the beginning of the film and loses nearly all the rest.
        testing::writeFile(damaged, testing::readFile(film).left(700));
    }

    void frames()
    {
        qint64 duration = 0;
        QCOMPARE(quarters(VideoFrameGenerator().frameAt(film, 0, &duration)), "rbbb");
        QCOMPARE(duration, 2000);
        // No frame starts at the very end, yet the call must give one from the last second.
        QCOMPARE(quarters(VideoFrameGenerator().frameAt(film, 100)), "gbbb");
        QCOMPARE(grabbed(film, 10), "rbbb");
        // Zero does not mean the start here, unlike for frameAt(): it gives a frame from the green
        // second. 10 percent is 0.2 s and red, and a value beyond the end gives a red frame too.
        QCOMPARE(grabbed(film, 0), "gbbb");
        QCOMPARE(grabbed(film, 200), "rbbb");
        QVERIFY(VideoFrameGenerator().frameAt(damaged, 50).isNull());
        QCOMPARE(grabbed(damaged, 50), "");

        // MPEG video knows only certain frame rates and 10 is none of them, hence -r 25.
        for (const char *name : { "a.mpg", "a.ts", "a.avi", "a.mkv" }) {
            QVERIFY(ffmpeg({ "-i", film, "-r", "25", scratch.filePath(name) }));
            QCOMPARE(quarters(VideoFrameGenerator().frameAt(scratch.filePath(name), 0)), "rbbb");
            QVERIFY2(!VideoFrameGenerator().frameAt(scratch.filePath(name), 90).isNull(), name);
        }
    }

    // As browsers record: as a stream, with one key frame.
    void filmWithoutDurationInItsHeader()
    {
        const QString live = scratch.filePath("live.webm");
        // With -g 1000 the twenty frames share one key frame, so every later position has to be
        // decoded from the start.
        QVERIFY(ffmpeg({ "-i", film, "-c:v", "libvpx", "-g", "1000", "-live", "1", live }));
        qint64 duration = 0, bitRate = 0;
        QSize size;
        QList<qint64> times;
        QStringList frames;
        for (const QImage &frame :
            VideoFrameGenerator().framesAt(live, 1000, { 0, 25, 50, 75 }, &duration, &bitRate, &size, &times))
            frames += quarters(frame);
        QCOMPARE(frames.join(' '), "rbbb rbbb gbbb gbbb");
        QCOMPARE(duration, 2000);
        QVERIFY(bitRate > 0);
        // The percentages refer to a duration that had to be found without the header: 25 percent
        // of 2000 ms is 500. At 1000 the box has just turned green.
        QCOMPARE(times, QList<qint64>({ 0, 500, 1000, 1500 }));
        QCOMPARE(grabbed(live, 75), "gbbb");

        FileTypeManager::instance()->addExtensions(FileTypeManager::Video, "webm");
        ZOV_BITMAP thumbnail = {};
        QVERIFY(ZOV::loadVideoThumbnail(live, &thumbnail, &duration, 320, 240, 0, true, ThumbLoadParams()));
        const QImage four = Bitmap(&thumbnail).toImage();
        // The thumbnail is a sheet of two by two frames. Its first part must show the red second
        // and its last part the green one.
        QCOMPARE(quarters(four.copy(0, 0, four.width() / 2, four.height() / 2)), "rbbb");
        QCOMPARE(quarters(four.copy(four.width() / 2, four.height() / 2, four.width() / 2, four.height() / 2)), "gbbb");
    }

    void framesHaveSquarePixels()
    {
        const QString wide = scratch.filePath("wide.mkv");
        QVERIFY(ffmpeg({ "-i", film, "-vf", "setsar=4/3", wide }));
        const QImage frame = VideoFrameGenerator().frameAt(wide, 0);
        // 160 * 4/3 is 213.3, so the frame is widened to 213 and keeps its height.
        QCOMPARE(frame.size(), QSize(213, 120));
        QCOMPARE(quarters(frame), "rbbb");
    }

    void turnedFilmsAreUpright()
    {
        QMDKWidget widget;
        widget.resize(200, 200);
        widget.show();
        QSignalSpy captured(&widget, &QMDKWidget::imageCaptured);
        for (int degrees : { 90, 180, 270 }) {
            // Grabbed at 1 percent, as 0 would give a green frame. This result is the reference
            // for the other ways: the red quarter must have left the top left corner, and
            // frameAt(), the widget and its snapshot must agree on where it went.
            const QString upright = grabbed(turned(degrees), 1);
            QVERIFY(upright.contains('r') && upright != "rbbb");
            QCOMPARE(quarters(VideoFrameGenerator().frameAt(turned(degrees), 0)), upright);
            widget.setMedia(turned(degrees), true);
            QTRY_COMPARE(quarters(widget.grab().toImage()), upright);
            widget.snapshot(true);
            // The picture arrives later through the event loop; wait() would miss a signal sent
            // during snapshot().
            QVERIFY(captured.wait(testing::patienceMs));
            QCOMPARE(quarters(captured.last()[0].value<QImage>()), upright);
        }
    }

    void missingCodecIsTold()
    {
        const QString whole = scratch.filePath("sound.mkv"), silent = scratch.filePath("silent.mkv"),
                      odd = scratch.filePath("odd.mkv");
        QVERIFY(ffmpeg({ "-i", film, "-c", "copy", silent }));
        QVERIFY(ffmpeg({ "-i", film, "-f", "lavfi", "-i", "sine=d=2", "-c:v", "copy", "-c:a", "flac", whole }));
        QMDKWidget widget;
        widget.resize(200, 200);
        widget.show();
        QSignalSpy missing(&widget, &QMDKWidget::codecMissing);
        QSignalSpy failed(&widget, &QMDKWidget::failed);
        // The substitute has the same length, so the sizes stored in the container still fit and
        // only the codec name is unknown. The same goes for the sound below.
        testing::writeFile(odd, testing::readFile(silent).replace("ISO/AVC", "ISO/XYZ"));
        widget.setMedia(odd, true);
        QVERIFY(failed.wait(testing::patienceMs));
        QVERIFY(failed.last()[0].toString().contains("codec"));

        testing::writeFile(odd, testing::readFile(whole).replace("A_FLAC", "A_XYZW"));
        // The same path with other contents. With only the sound undecodable there is no failure:
        // codecMissing comes with false and the widget pauses.
        widget.setMedia(odd, true);
        QVERIFY(missing.wait(testing::patienceMs));
        QVERIFY(!missing.last()[0].toBool() && widget.isPaused());

        missing.clear();
        QSignalSpy ended(&widget, &QMDKWidget::ended);
        // Starts at 1500 ms so that the end comes soon. A film with both codecs reports nothing
        // missing, and its last, green frame stays visible after the end.
        widget.setMedia(whole, false, 1500);
        widget.play();
        QVERIFY(ended.wait(testing::patienceMs));
        QVERIFY(missing.isEmpty());
        QCOMPARE(quarters(widget.grab().toImage()), "gbbb");
    }

    void soundWipesTheFilmBefore()
    {
        const QString sound = scratch.filePath("sound.wav");
        QVERIFY(ffmpeg({ "-f", "lavfi", "-i", "sine=d=1", sound }));
        QMDKWidget widget;
        widget.resize(200, 200);
        widget.show();
        // What is on the screen: grabbing the widget would have it painted anew.
        const auto shown = [&] { return quarters(widget.screen()->grabWindow(widget.winId()).toImage()); };
        // The film has to be on the screen first; otherwise the four unknown colours would prove
        // nothing.
        widget.setMedia(film, true);
        QTRY_COMPARE(shown(), "rbbb");
        widget.setMedia(sound, true);
        QTRY_COMPARE(shown(), QString(4, '?'));
    }

    // Turns of nothing come from touchpads, when the fingers come and go.
    void wheelLeadsToOtherFiles()
    {
        MediaPlayer player;
        QSignalSpy turns(&player, &MediaPlayerBase::mouseWheel);
        for (int angle : { 0, 120, 0 }) {
            QWheelEvent turn({}, {}, {}, { 0, angle }, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(&player, &turn);
        }
        // One notch of 120 gives a single signal with 1, and the two empty turns give none.
        QCOMPARE(turns, QList<QVariantList>({ { 1 } }));
    }

    void playListsOpenNothing()
    {
        // Each list points to this local server, so any attempt to follow it would show up as a
        // connection. Connections are never taken from the queue, so one caused by the frame
        // readers would still be found after the player's turn.
        QTcpServer server;
        QVERIFY(server.listen(QHostAddress::LocalHost));
        const QByteArray address = "http://127.0.0.1:" + QByteArray::number(server.serverPort()) + "/a.ts\n";
        const QByteArray lists[] = { "#EXTM3U\n" + address, "[playlist]\nFile1=" + address,
            "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n" + address + "#EXT-X-ENDLIST\n" };
        QMDKWidget widget;
        widget.show();
        QSignalSpy failed(&widget, &QMDKWidget::failed);
        // Named like a film, so the contents alone must lead to the refusal.
        const QString disguised = scratch.filePath("list.mp4");
        for (const QByteArray &list : lists) {
            testing::writeFile(disguised, list);
            QVERIFY(VideoFrameGenerator().frameAt(disguised, 0).isNull());
            QCOMPARE(grabbed(disguised, 0), "");
            widget.setMedia(disguised, true);
            QVERIFY2(failed.wait(testing::patienceMs), list);
            QVERIFY2(!server.hasPendingConnections(), list);
        }
    }

    void information()
    {
        QCOMPARE(MediaInfo(film).get(MediaInfo::Video, "Width"), "160");
        // With -1 the answer is about the file as a whole instead of one of its streams.
        QCOMPARE(MediaInfo(film).get(-1, "Format"), "MPEG-4");
        QCOMPARE(MediaInfo(scratch.filePath("none")).get(MediaInfo::Video, "Width"), "");
    }

    void endsOnlyAtTheEnd_data()
    {
        QTest::addColumn<bool>("internal");
        QTest::newRow("internal") << true;
        QTest::newRow("system") << false;
    }

    void endsOnlyAtTheEnd()
    {
        QFETCH(bool, internal);
        // The cast gives both branches a common type, which two different derived pointers would
        // not have.
        const std::unique_ptr<MediaPlayerBase> player(
            internal ? static_cast<MediaPlayerBase *>(new MediaPlayerMDK) : new MediaPlayer);
        QSignalSpy ended(player.get(), &MediaPlayerBase::videoEnded);
        player->resize(320, 240);
        player->show();
        player->setMedia(damaged, 0, false, true);
        QTRY_VERIFY(showsFailure(*player));
        // Started and cleared at once: nothing of this film may reach the next one, neither an end
        // nor a message.
        player->setMedia(turned(90), 0, false, true);
        player->clearMedia();
        player->setMedia(film, 1500, false, true);
        QVERIFY(ended.wait(testing::patienceMs));
        QVERIFY(!showsFailure(*player));
        // At the end, playPause() plays again, which leads to the second signal. A total of two
        // shows that the damaged and the cleared film reported no end.
        player->playPause();
        QVERIFY(ended.wait(testing::patienceMs));
        QCOMPARE(ended.size(), 2);
    }

    void carriesOnInAnotherWindow()
    {
        QWidget first, second;
        // Created without a parent; each layout hands it to its window, so the second window
        // deletes it in the end.
        auto *widget = new QMDKWidget;
        widget->setMedia(film, true, 1500);
        for (QWidget *window : { &first, &second }) {
            (new QVBoxLayout(window))->addWidget(widget);
            window->resize(200, 200);
            window->show();
            // Still green and paused after the move, so position and state survive the change of
            // window.
            QTRY_COMPARE(quarters(widget->grab().toImage()), "gbbb");
            QVERIFY(widget->isPaused());
        }
    }

    void frameFileLeadsBackToItsFilm()
    {
        // Only the last suffix is replaced, and the position is padded to four digits.
        QCOMPARE(frameFilePath("/v/a.b.mov", 83), "/v/a.b.0083.lmf");
        Bitmap frame = Bitmap::fromImage(VideoFrameGenerator().frameAt(film, 0).convertToFormat(QImage::Format_RGB32));
        // The position is stored as given: the frame comes from the start of the film, but 1500 is
        // what must be read back.
        QVERIFY(writeFrameFile(frame, film, 1500));
        Bitmap stored;
        QCOMPARE(stored.load(frameFilePath(film, 1500)), 0);
        QString source;
        qint64 position = 0;
        QVERIFY(readFrameSource(stored.metadata(), &source, &position));
        QCOMPARE(source, film);
        QCOMPARE(position, 1500);

        QVERIFY(!writeFrameFile(frame, "http://localhost/none/a.mp4", 0));
        // The calls above have not added a source to the metadata of the bitmap passed in.
        QVERIFY(!readFrameSource(frame.metadata(), &source, &position));
    }
};

TEST_CLASS(FilmsTest)
#include "films_test.moc"
