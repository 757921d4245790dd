// The real program is ended in the middle of its work: by the user, by the system, by losing its display.
#include "platform/logoutquestion.h"
#include "tests/endtoend/photosteps.h"
#include "tests/support/desktop.h"
#include "tests/support/programhome.h"
#include "tests/support/sessionmanager.h"
#include "tests/support/testing.h"

#include <QImageReader>
#include <QRandomGenerator>

#include <csignal>
#include <optional>

using namespace testing;

class ShutdownTest : public QObject {
    Q_OBJECT

    std::unique_ptr<ProgramHome> home;
    const QByteArray searchPath = qgetenv("PATH");

    QString photo(const QString &name) const { return home->filePath("photos/" + name); }

    int ratedPhotos() const
    {
        return catalogRows(home->catalogFile(), "SELECT Filename FROM Images WHERE Rating = 3").size();
    }

    // A helper program that never answers. It leaves a file when it has been started.
    QString installStuckProgram(const QString &name) const
    {
        const QString script = home->filePath("bin/" + name);
        writeFile(script, "#!/bin/sh\ntouch \"$0.started\"\nexec sleep 600\n");
        QFile::setPermissions(script, QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", QFile::encodeName(home->filePath("bin")) + ':' + searchPath);
        return script + ".started";
    }

private slots:
    // What a script starts in the background ignores it, and so would the program.
    void initTestCase() { signal(SIGINT, SIG_DFL); }

    void init()
    {
        home = std::make_unique<ProgramHome>(programPath("vistoria"));
        home->set("Start/sessionFlag", 0); // asks whether to keep the tabs
        QImage picture(64, 48, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QVERIFY(picture.save(photo("a.png")));
    }

    void cleanup()
    {
        home.reset();
        qputenv("PATH", searchPath);
    }

    void keepsWhatTheUserHas_data()
    {
        QTest::addColumn<int>("signalNumber"); // 0: none
        QTest::addColumn<bool>("losesDisplay");
        QTest::addColumn<QString>("key");
        QTest::addColumn<QString>("title");
        QTest::newRow("asked to end, with a question open") << SIGTERM << false << "Delete"
                                                            << "^Delete items$";
        QTest::newRow("interrupted, with an edited picture") << SIGINT << false << "shift+r"
                                                             << R"(a.png.*\*|\*.*a.png)";
        QTest::newRow("display lost") << 0 << true << ""
                                      << "a.png";
        QTest::newRow("display lost, with a question open") << 0 << true << "Delete"
                                                            << "^Delete items$";
        QTest::newRow("logout") << SIGTERM << true << ""
                                << "a.png";
    }

    void keepsWhatTheUserHas()
    {
        QFETCH(int, signalNumber);
        QFETCH(bool, losesDisplay);
        QFETCH(QString, key);
        QFETCH(QString, title);
        const QByteArray original = readFile(photo("a.png"));
        QProcess *program = home->start({ "a.png", "." });
        QVERIFY(activeWindowIs("a.png"));
        QVERIFY(repeatUntil([] { press("ctrl+3"); }, [this] { return ratedPhotos() == 1; }));
        if (!key.isEmpty())
            press(key);
        QVERIFY(activeWindowIs(title));

        // Held, so that both ends meet it in the same instant.
        const pid_t id = pid_t(program->processId());
        kill(id, SIGSTOP);
        if (signalNumber)
            kill(id, signalNumber);
        if (losesDisplay)
            home->cutOffDisplay();
        kill(id, SIGCONT);
        QVERIFY(program->waitForFinished(patienceMs));
        if (!losesDisplay)
            QCOMPARE(program->exitCode(), signalNumber);
        else if (!signalNumber)
            QCOMPARE(program->exitStatus(), QProcess::NormalExit);

        QCOMPARE(home->setting("Start/session").toStringList(), QStringList({ "browser", photo("a.png") }));
        QCOMPARE(home->setting("Start/RecentFiles").toStringList(), QStringList(photo("a.png")));
        QCOMPARE(home->setting("Start/PathBrowser").toString(), photo(""));
        QCOMPARE(ratedPhotos(), 1);
        QCOMPARE(readFile(photo("a.png")), original);
    }

    void aLogoutAsksOnlyAboutWhatWouldBeLost()
    {
        SessionManager session;
        QProcess *program = home->start({ "a.png", "." });
        QVERIFY(activeWindowIs("^a.png"));
        session.logOut();
        QVERIFY(eventually([&] { return !session.isSaving; }));
        QVERIFY(!session.hasAsked);
        QCOMPARE(home->setting("Start/session").toStringList(), QStringList({ "browser", photo("a.png") }));
        session.goOn();

        press("shift+r");
        QVERIFY(activeWindowIs(R"(a.png.*\*|\*.*a.png)"));
        session.logOut();
        QVERIFY(answer("^Save changed file$", "Escape"));
        QVERIFY(eventually([&] { return session.isRefused; }));
        QVERIFY(session.isInhibited);

        press("alt+F4");
        QVERIFY(activeWindowIs("^Save changed file$"));
        const QString question = activeWindow().id;
        session.logOut(); // which asks anew
        QVERIFY(eventually([&] { return activeWindow().id != question; }));
        QVERIFY(answer("^Save changed file$", "Escape"));
        QVERIFY(eventually([&] { return session.isRefused; }));

        press("ctrl+shift+s");
        QVERIFY(activeWindowIs("^Save as$"));
        session.logOut();
        QVERIFY(answer("^Save changed file$", "alt+s"));
        QVERIFY(answer("^Confirm Save$", "alt+y"));
        QVERIFY(eventually([&] { return !session.isSaving; }));
        QVERIFY(!session.isRefused);
        session.goOn(); // another program wants to stay

        press("shift+r");
        QVERIFY(activeWindowIs(R"(a.png.*\*|\*.*a.png)"));
        session.logOut();
        QVERIFY(answer("^Save changed file$", "alt+d"));
        QVERIFY(eventually([&] { return !session.isSaving && !session.isInhibited; }));
        QVERIFY(activeWindowIs("a.png")); // until the other programs have been asked, too
        session.end();
        QVERIFY(eventually([&] { return program->state() == QProcess::NotRunning; }));
        QCOMPARE(program->exitCode(), SIGTERM);
        QCOMPARE(home->setting("Start/sessionFlag").toInt(), 0);
    }

    // GNOME lets all windows ask at once.
    void anAnsweredWindowLeavesTheNextQuestionInSight()
    {
        SessionManager session;
        home->start({ "a.png" });
        QVERIFY(activeWindowIs("^a.png"));
        press("shift+r");
        QVERIFY(activeWindowIs(R"(a.png.*\*|\*.*a.png)"));
        std::optional<platform::PendingAnswer> pending(std::in_place); // of another process
        session.logOut();
        QVERIFY(answer("^Save changed file$", "alt+d"));
        if (!home->isOnWayland()) // where the test's desktop minimises nothing
            QVERIFY(eventually([] { return activeTitle().isEmpty(); }));
        QVERIFY(session.isSaving);
        pending.reset();
        QVERIFY(activeWindowIs("a.png"));
        QVERIFY(eventually([&] { return !session.isSaving; }));
        QVERIFY(!session.isRefused);
    }

    void aLogoutDuringASaveIsRefused()
    {
        QImage large(4000, 6000, QImage::Format_RGB32);
        QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(large.bits()), large.width() * large.height());
        QVERIFY(large.save(photo("a.png"), nullptr, 100)); // the program compresses it, which takes some seconds
        SessionManager session;
        home->start({ "a.png" });
        QVERIFY(activeWindowIs("^a.png"));
        press("shift+r");
        QVERIFY(activeWindowIs(R"(a.png.*\*|\*.*a.png)"));
        press("ctrl+s");
        QVERIFY(activeWindowIs("^Confirm Save$"));
        press("alt+y");
        QVERIFY(activeWindowIs("^Vistoria$"));
        const QString progress = activeWindow().id;
        session.logOut();
        QVERIFY(eventually([&] { return activeTitle() == "Vistoria" && activeWindow().id != progress; }));
        QVERIFY(!session.isRefused); // before the desktop's own question it wouldn't count
        press("Return");
        QVERIFY(eventually([&] { return session.isRefused; }));
        QVERIFY(activeWindowIs("^a.png"));
        QCOMPARE(QImageReader(photo("a.png")).size(), QSize(6000, 4000));
    }

    void afterALogoutTheTabsComeBackOnce()
    {
        for (const char *name : { "b.png", "c.png" })
            QVERIFY(QFile::copy(photo("a.png"), photo(name)));
        SessionManager session;
        const QProcess *program = home->start({ "a.png" });
        QVERIFY(activeWindowIs("^a.png"));
        session.logOut();
        QVERIFY(eventually([&] { return !session.isSaving; }));
        const QString id = session.programId();
        session.end();
        QVERIFY(eventually([&] { return program->state() == QProcess::NotRunning; }));

        home->set("Start/session", QStringList(photo("b.png"))); // by another window, which ended last
        home->start({ "-session", id });
        QVERIFY(activeWindowIs("^a.png"));
        QProcess *next = home->start({ "c.png" });
        QVERIFY(activeWindowIs("^c.png"));
        press("ctrl+q");
        QVERIFY(answer("^Session$", "alt+y"));
        QVERIFY(endsWell(next));
        QCOMPARE(home->setting("Start/session").toStringList(), QStringList(photo("c.png")));
    }

    // On desktops that start no program again
    void tabsOfALogoutWaitForAStartWithNothingToOpen()
    {
        QVERIFY(QFile::copy(photo("a.png"), photo("b.png")));
        const auto endBySystem = [](QProcess *program) {
            kill(pid_t(program->processId()), SIGTERM);
            return program->waitForFinished(patienceMs);
        };
        QProcess *program = home->start({ "a.png", "." });
        QVERIFY(activeWindowIs("^a.png"));
        QVERIFY(endBySystem(program));

        program = home->start({ "b.png" });
        QVERIFY(activeWindowIs("^b.png"));
        press("ctrl+q");
        QVERIFY(answer("^Session$", "alt+n"));
        QVERIFY(endsWell(program));
        program = home->start({ "b.png" });
        QVERIFY(activeWindowIs("^b.png"));
        QVERIFY(endBySystem(program));

        program = home->start({});
        QVERIFY(activeWindowIs("^a.png"));
        QVERIFY(endBySystem(program));
        QCOMPARE(home->setting("Start/session").toStringList(), QStringList({ "browser", photo("a.png") }));

        program = home->start({ "b.png", "." });
        QVERIFY(activeWindowIs("^b.png"));
        press("ctrl+q");
        QVERIFY(answer("^Session$", "alt+n"));
        QVERIFY(endsWell(program));
        QCOMPARE(home->setting("Start/session").toStringList(), QStringList());

        // One photo says nothing about the tab of a logout, even when that was one photo, too.
        program = home->start({ "a.png" });
        QVERIFY(activeWindowIs("^a.png"));
        QVERIFY(endBySystem(program));
        program = home->start({ "b.png" });
        QVERIFY(activeWindowIs("^b.png"));
        press("ctrl+q");
        QVERIFY(answer("^Session$", "alt+n"));
        QVERIFY(endsWell(program));
        QCOMPARE(home->setting("Start/session").toStringList(), QStringList(photo("a.png")));
    }

    void tabsThatTheUserWantedComeBackInEachWindow()
    {
        for (const char *name : { "b.png", "c.png" })
            QVERIFY(QFile::copy(photo("a.png"), photo(name)));
        home->set("Start/session", QStringList(photo("a.png")));
        home->start({ "b.png" });
        QVERIFY(activeWindowIs("^b.png"));
        QProcess *next = home->start({ "c.png" });
        QVERIFY(activeWindowIs("^c.png"));
        press("ctrl+q");
        QVERIFY(answer("^Session$", "alt+y"));
        QVERIFY(endsWell(next));
        QCOMPARE(home->setting("Start/session").toStringList(), QStringList({ photo("a.png"), photo("c.png") }));
    }

    // Some desktops start a window again that ran at the last logout but one, when the computer has lost its power.
    void tabsOfACancelledLogoutGoWithTheirWindow()
    {
        QVERIFY(QFile::copy(photo("a.png"), photo("b.png")));
        SessionManager session;
        QProcess *program = home->start({ "a.png" });
        QVERIFY(activeWindowIs("^a.png"));
        session.logOut();
        QVERIFY(eventually([&] { return !session.isSaving; }));
        const QString id = session.programId();
        session.goOn();
        press("ctrl+q");
        QVERIFY(answer("^Session$", "alt+n"));
        QVERIFY(endsWell(program));

        program = home->start({ "-session", id, "b.png" });
        QVERIFY(activeWindowIs("^b.png"));
        press("ctrl+q");
        QVERIFY(answer("^Session$", "alt+y"));
        QVERIFY(endsWell(program));
        QCOMPARE(home->setting("Start/session").toStringList(), QStringList(photo("b.png")));
    }

    void aDrawingDoesNotHoldTheEndUp()
    {
        SessionManager session;
        QProcess *program = home->start({ "a.png" });
        QVERIFY(activeWindowIs("a.png"));
        // The question shows that there is something to lose. A window that has just opened may miss the line.
        const auto drawAndClose = [] {
            if (!activeTitle().startsWith("Draw"))
                press("shift+d");
            if (!eventually([] { return activeTitle().startsWith("Draw ["); }, 4000))
                return;
            const QRect window = activeWindow().place;
            const QPoint onPicture(window.x() + window.width() * 2 / 3, window.center().y());
            press("u"); // the line
            drag(onPicture, onPicture + QPoint(20, 10));
            press("alt+F4");
        };
        QVERIFY(repeatUntil(drawAndClose, [] { return activeTitle() == "Draw"; }));
        // A logout asks it anew.
        const QString question = activeWindow().id;
        session.logOut();
        QVERIFY(eventually([&] { return activeWindow().id != question; }));
        QVERIFY(answer("^Draw$", "Escape"));
        QVERIFY(eventually([&] { return session.isRefused; }));
        QVERIFY(activeWindowIs("^Draw \\["));
        session.logOut();
        QVERIFY(answer("^Draw$", "Escape"));
        QVERIFY(eventually([&] { return session.isRefused; }));
        QVERIFY(activeWindowIs("^Draw \\["));
        kill(pid_t(program->processId()), SIGTERM);
        QVERIFY(program->waitForFinished(patienceMs));
        QCOMPARE(program->exitCode(), SIGTERM); // 1 after the time limit
    }

    void aBatchRunDoesNotHoldTheEndUp_data()
    {
        QTest::addColumn<bool>("logout");
        QTest::newRow("asked to end") << false;
        QTest::newRow("logout") << true;
    }

    // The run has more to do than fits into the time that an end may take.
    void aBatchRunDoesNotHoldTheEndUp()
    {
        QFETCH(bool, logout);
        SessionManager session;
        QImage large(6000, 4000, QImage::Format_RGB32);
        large.fill(red);
        QVERIFY(large.save(photo("a.png")));
        for (int i = 0; i < 200; ++i)
            QVERIFY(QFile::link("a.png", photo(QString("b%1.png").arg(i))));
        home->set("Convert/OutputIdx", 2);
        home->set("Convert/ZipFile", home->filePath("all.zip"));
        QProcess *program = home->start({ "." });
        QVERIFY(hasThumbnails({ red }));
        press("ctrl+a");
        press("ctrl+u");
        QVERIFY(activeWindowIs("^Batch convert$"));
        press("alt+c");
        const auto results = [] { return QDir(QDir::tempPath()).entryList({ "Lumora_zip-*" }); };
        QVERIFY(eventually([&] { return !results().isEmpty(); }));
        if (logout) {
            session.logOut();
            QVERIFY(answer("^Cancel batch processing$", "alt+n"));
            QVERIFY(eventually([&] { return session.isRefused; }));
            session.logOut();
            QVERIFY(answer("^Cancel batch processing$", "alt+y"));
            QVERIFY(eventually([&] { return !session.isSaving; }));
            QVERIFY(!session.isRefused);
            session.end();
        } else {
            kill(pid_t(program->processId()), SIGTERM);
        }
        QVERIFY(eventually([&] { return program->state() == QProcess::NotRunning; }));
        QCOMPARE(program->exitCode(), SIGTERM);
        QCOMPARE(results(), QStringList());
    }

    void quitDoesNotWaitForAStuckHelper()
    {
        const QString started = installStuckProgram("ffmpeg");
        QVERIFY(writeFile(photo("damaged.mp4"), "no film"));
        home->set("Browser/thumbnailFilter", 0xFFFF); // also of films
        QProcess *program = home->start({ "." });
        QVERIFY(activeWindowIs("/ - Vistoria$"));
        QVERIFY(eventually([&] { return QFile::exists(started); }));
        QVERIFY(quits(program));
        QCOMPARE(home->setting("Start/PathBrowser").toString(), photo(""));
    }
};

TEST_CLASS(ShutdownTest)
#include "shutdown_test.moc"
