#include "app/capture/areachooser.h"
#include "app/capture/capture.h"
#include "app/capture/capturetofile.h"
#include "app/capture/qxtglobalshortcut.h"
#include "app/toolcommands.h"
#include "image/bitmap.h"
#include "platform/screen.h"
#include "tests/support/desktop.h"
#include "tests/support/dialogs.h"
#include "tests/support/mainwindow.h"
#include "tests/support/testing.h"
#include "viewer/abstractviewwindow.h"
#include "views/picture/mybitmapview.h"
#include "widgets/abstractwindow.h"

#include <QClipboard>
#include <QProcess>
#include <QScreen>
#include <QWindow>

class CaptureTest : public MainWindowTestBase {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> folder;
    ToolCommands *tools = nullptr;
    QImage picture{ 33, 21, QImage::Format_RGB32 };

    QString file(const QString &name) const { return folder->filePath(name); }
    QStringList files() const { return QDir(folder->path()).entryList(QDir::Files); }

    static CaptureSettings afterDelay(int seconds)
    {
        CaptureSettings settings;
        settings.method = CaptureSettings::Delay;
        settings.delay = seconds;
        return settings;
    }

    static void deliver(const QImage &image, const CaptureSettings &settings = {})
    {
        emit Capture::instance()->captureFinished(image, settings);
    }

private slots:
    void initTestCase()
    {
        picture.fill(Qt::red);
        startServices();
    }

    void init()
    {
        folder = std::make_unique<QTemporaryDir>();
        openWindow();
        tools = window->findChild<ToolCommands *>();
    }

    void cleanup() { window.reset(); }
    void cleanupTestCase() { services.reset(); }

    void namesAreNeverTaken()
    {
        for (const char *name : { "a.png", "a1.png", "s-001-#.png", "plain" })
            QVERIFY(testing::writeFile(file(name), "x"));
        const std::pair<const char *, const char *> cases[]
            = { { "b.png", "b.png" }, { "a.png", "a2.png" }, { "s-###-#.png", "s-002-#.png" }, { "shot#", "shot1." },
                  { "plain", "plain1." }, { "x.#/b.p#", "x.#/b.p#" } };
        for (const auto &[pattern, expected] : cases) {
            QString path = file(pattern);
            QVERIFY(uniqueCaptureFileName(path));
            QCOMPARE(path, file(expected));
        }
    }

    void armingAgainLeavesOneHotKeyAndOneReceiver()
    {
        CaptureSettings settings;
        settings.hotKey = "Ctrl+F10";
        tools->startCapture(settings);
        tools->startCapture(settings);
        int captures = 0;
        QObject scope;
        connect(Capture::instance(), &Capture::captureFinished, &scope, [&] { ++captures; });
        for (int press = 1; press <= 2; ++press) {
            QProcess::execute("xdotool", { "key", "ctrl+F10" });
            QTRY_COMPARE(captures, press);
        }
        const int before = tabs->count();
        deliver(picture, settings);
        QCOMPARE(tabs->count(), before + 1);
        QVERIFY2(tabs->page(before)->currentFilename().startsWith("Screen-"),
            qPrintable(tabs->page(before)->currentFilename()));
    }

    void windowComesBackAfterTheCapture()
    {
        window->showMaximized();
        QVERIFY(QTest::qWaitForWindowActive(window.get(), testing::patienceMs));
        // Qt believes a new state at once; the window manager has to agree before the next is asked for.
        QTRY_COMPARE(window->width(), window->screen()->availableGeometry().width());
        CaptureSettings settings = afterDelay(1000);
        settings.hideWindow = true;
        tools->startCapture(settings);
        QTRY_VERIFY(window->isMinimized() && !window->windowHandle()->isExposed());
        Capture::instance()->makeCapture();
        QTRY_VERIFY(!window->isMinimized() && window->isMaximized());
    }

    void savingToAFolderOverwritesNothingAndTellsOfFailure()
    {
        CaptureSettings settings = afterDelay(1000);
        settings.openMethod = CaptureSettings::SaveToFolder;
        settings.outputFolder = folder->path();
        settings.outputFormat = "png";
        tools->startCapture(settings);
        for (int i = 0; i < 3; ++i)
            deliver(picture, settings);
        deliver(QImage(), settings);
        QCOMPARE(files().size(), 3);
        QCOMPARE(QImage(file(files().last())), picture);
        QCOMPARE(tabs->count(), 0);

        bool warned = false;
        testing::whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
            warned = true;
            box->accept();
        });
        settings.outputFolder = file("gone");
        deliver(picture, settings);
        QVERIFY(warned);
        QCOMPARE(tabs->count(), 1); // the picture isn't lost
    }

    void commandLineChoosesTheFormatAndReports()
    {
        const std::pair<const char *, QByteArray> cases[]
            = { { "a.png", "\x89PNG" }, { "b.PNG", "\x89PNG" }, { "c.tif", "II*" }, { "gone/d.png", "" } };
        for (const auto &[name, signature] : cases) {
            CaptureToFile capture;
            QSignalSpy finished(&capture, &CaptureToFile::finished);
            capture.start(CommandLine::parse({ "vistoria", "-capture=desktop," + file(name) }));
            deliver(picture);
            QCOMPARE(finished.size(), 1);
            QCOMPARE(finished[0][0].toBool(), !signature.isEmpty());
            QVERIFY2(testing::readFile(file(name)).startsWith(signature), name);
        }
    }

    void forwardedCaptureIsOneShotAndClosesNothing()
    {
        tools->startCapture(afterDelay(1000));
        window->processCommandLine(CommandLine::parse({ "vistoria", "-capture=window," + file("s-$-##.png") }), false);
        deliver(picture);
        deliver(picture);
        QCoreApplication::sendPostedEvents();
        QVERIFY2(files().join(' ').contains(QRegularExpression(R"(^s-\d{8}-\d{6}-01\.png$)")),
            qPrintable(files().join(' ')));
        QCOMPARE(tabs->count(), 0);
        QVERIFY(window->isVisible());
    }

    void grabsWhatWasAskedFor()
    {
        constexpr QRect place(200, 150, 320, 240);
        QWidget known, cover;
        known.setWindowTitle("A known window");
        known.setStyleSheet("background: #12a0c4");
        cover.setStyleSheet("background: black");
        for (QWidget *widget : { &known, &cover }) {
            widget->setGeometry(place);
            widget->show();
            QVERIFY(QTest::qWaitForWindowActive(widget, testing::patienceMs));
        }
        const QColor wanted("#12a0c4");
        const auto windows = platform::topLevelWindows();
        const auto found = std::find_if(
            windows.begin(), windows.end(), [](const auto &window) { return window.title == "A known window"; });
        QVERIFY(found != windows.end());

        CaptureSettings settings = afterDelay(0);
        QImage image;
        QObject scope;
        const auto capture = [&] {
            image = QImage();
            QVERIFY(tools->startCapture(settings));
            connect(
                Capture::instance(), &Capture::captureFinished, &scope, [&](const QImage &taken) { image = taken; });
            QTRY_VERIFY(!image.isNull());
        };
        settings.area = CaptureSettings::ChosenWindow;
        settings.window = found->id;
        settings.toClipboard = true;
        capture();
        // With the frame, and although another window covered it.
        QVERIFY(image.width() >= place.width() && image.height() > place.height());
        QCOMPARE(image.pixelColor(image.width() / 2, image.height() / 2), wanted);
        QCOMPARE(QApplication::clipboard()->image().size(), image.size());

        settings.area = CaptureSettings::Desktop;
        capture();
        QCOMPARE(image.size(), window->screen()->size());

        known.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&known, testing::patienceMs));
        settings.area = CaptureSettings::ActiveWindow;
        settings.withCursor = true;
        QCursor::setPos(known.mapToGlobal(known.rect().center()));
        capture();
        QVERIFY(image.width() < place.width() + 40);
        int pointer = 0;
        for (int y = 60; y < image.height() - 20; ++y) {
            for (int x = 20; x < image.width() - 20; ++x)
                pointer += image.pixelColor(x, y) != wanted;
        }
        QVERIFY2(pointer > 20 && pointer < 2000, qPrintable(QString::number(pointer)));
    }

    void rectangleIsDrawnOrCancelled()
    {
        CaptureSettings settings = afterDelay(0);
        settings.area = CaptureSettings::Rectangle;
        settings.hideWindow = true;
        const auto startChoosing = [&] {
            QVERIFY(tools->startCapture(settings));
            QTRY_VERIFY(qobject_cast<AreaChooser *>(QWidget::keyboardGrabber()));
        };
        QSignalSpy failed(Capture::instance(), &Capture::captureFailed);
        const int before = tabs->count();
        startChoosing();
        testing::press("Escape");
        QTRY_VERIFY(!QWidget::keyboardGrabber() && !window->isMinimized());
        QCOMPARE(tabs->count(), before);
        QVERIFY(failed.isEmpty());

        startChoosing();
        testing::drag(QPoint(420, 330), QPoint(300, 250));
        QTRY_COMPARE(tabs->count(), before + 1);
        const auto *viewer = qobject_cast<AbstractViewWindow *>(tabs->currentWidget());
        QVERIFY(viewer);
        QCOMPARE(viewer->bitmapView()->bitmap().size(), QSize(121, 81));
    }

    void hotKeyThatIsTakenArmsNothing()
    {
        CaptureSettings settings;
        settings.hotKey = "Ctrl+F11";
        settings.hideWindow = true;
        const QxtGlobalShortcut held(QKeySequence(settings.hotKey));
        QVERIFY(!tools->startCapture(settings));
        QVERIFY(!window->isMinimized());
    }

    void windowThatIsGoneGivesAMessage()
    {
        CaptureSettings settings = afterDelay(0);
        settings.area = CaptureSettings::ChosenWindow;
        settings.window = 0x1ffffff;
        bool told = false;
        testing::whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
            told = true;
            box->accept();
        });
        QVERIFY(tools->startCapture(settings));
        QTRY_VERIFY(told);
        QCOMPARE(tabs->count(), 0);
    }

    void scannedPictureGetsATab()
    {
        tools->onScanDone(Bitmap::fromImage(picture));
        QCOMPARE(tabs->count(), 1);
        QVERIFY2(tabs->page(0)->currentFilename().startsWith("Scan-"), qPrintable(tabs->page(0)->currentFilename()));
    }
};

TEST_CLASS(CaptureTest)
#include "capture_test.moc"
