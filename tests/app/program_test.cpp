// Starts the real program and uses it from outside. It runs from a copy, so that each test may lay
// translations and a crash reporter beside it.
#include "catalog/sqlconnection.h"
#include "tests/support/desktop.h"
#include "tests/support/programhome.h"
#include "tests/support/testing.h"

#include <csignal>

using namespace testing;

// The installation is made once, and what a test lays into it stays there for the tests after it.
// The home, with its settings, catalog and pictures, is new for each test and data row.
class ProgramTest : public QObject {
    Q_OBJECT

    QTemporaryDir installation;
    std::unique_ptr<ProgramHome> home;

private slots:
    void initTestCase()
    {
        // Copied, because on Linux the executable path of a process started through a symbolic
        // link is that of the link's target, and files laid beside the link would not be beside
        // it.
        QVERIFY(QFile::copy(programPath("vistoria"), installation.filePath("vistoria")));
        QVERIFY(QFile::link(programPath("UI"), installation.filePath("UI")));
        QVERIFY(writeFile(installation.filePath("language/lumora_de.qm"), readFile(dataPath("app/lumora_de.qm"))));
    }

    void init()
    {
        home = std::make_unique<ProgramHome>(installation.filePath("vistoria"));
        QImage picture(64, 48, QImage::Format_RGB32);
        picture.fill(Qt::red);
        for (const char *name : { "a.png", "b.png", "c|d.png" })
            QVERIFY(picture.save(home->filePath(QString("photos/") + name)));
    }

    void cleanup() { home.reset(); }

    void sessionComesBack()
    {
        home->set("Start/sessionFlag", 1);
        QProcess *first = home->start({ "a.png", "b.png", "." });
        QVERIFY(activeWindowIs("b.png.* - Vistoria"));
        QVERIFY(quits(first));
        const QStringList tabs = { "browser", home->filePath("photos/a.png"), home->filePath("photos/b.png") };
        QCOMPARE(home->setting("Start/session").toStringList(), tabs);

        QFile::remove(tabs[1]);
        // Without arguments the tabs can come only from the stored session, from which the deleted
        // a.png must drop out.
        QProcess *second = home->start({});
        QVERIFY(activeWindowIs("b.png.* - Vistoria"));
        QVERIFY(quits(second));
        QCOMPARE(home->setting("Start/session").toStringList(), QStringList({ tabs[0], tabs[2] }));
    }

    void quitsFromFullScreen_data()
    {
        QTest::addColumn<int>("place");
        QTest::newRow("viewer") << 1;
        QTest::newRow("browser") << 2;
    }

    void quitsFromFullScreen()
    {
        QFETCH(int, place);
        home->set("Start/startInFull", place);
        QProcess *program = home->start({ "a.png" });
        QTRY_VERIFY(xdotool({ "getactivewindow", "getwindowgeometry" }).contains("1600x1000"));
        QVERIFY(quits(program));
        QCOMPARE(home->setting("Start/RecentFiles").toStringList(), QStringList(home->filePath("photos/a.png")));
        QWidget next;
        QVERIFY(next.restoreGeometry(home->setting("Start/geom").toByteArray()));
        // restoreGeometry() also takes over the window state, so a full screen that had been
        // stored would show here.
        QVERIFY(!next.isFullScreen());
    }

    void secondInstanceHandsOverAlsoAfterAKill()
    {
        home->set("Start/oneInstance", true);
        QProcess *killed = home->start({ "a.png" });
        QVERIFY(activeWindowIs("a.png"));
        killed->kill();
        killed->waitForFinished();

        QProcess *primary = home->start({ "b.png" });
        QVERIFY(activeWindowIs("b.png"));
        // Starts one folder above the primary, so the name must be resolved where it was given:
        // from the primary's folder it would mean photos/photos/c|d.png.
        QVERIFY(endsWell(home->start({ "photos/c|d.png" }, ".")));
        QVERIFY(activeWindowIs(R"(c\|d.png)"));

        // One that is too busy to answer finds the request later.
        kill(primary->processId(), SIGSTOP);
        // The stopped primary cannot answer, yet the new process must end with code 0 and leave
        // its request where the primary finds it.
        QVERIFY(endsWell(home->start({ "a.png" })));
        // Has to come before the checks below, since a stopped program neither shows a picture nor
        // reacts to a key.
        kill(primary->processId(), SIGCONT);
        QVERIFY(activeWindowIs("a.png"));
        QVERIFY(quits(primary));
    }

    // The folder "gone" does not exist, so the picture cannot be saved. The program must end by
    // itself with code 1, print a message and leave the settings file as it was, byte for byte.
    void failedCaptureEndsWithAnErrorAndStoresNothing()
    {
        home->set("Start/session", QStringList{ "browser" });
        const QByteArray settings = readFile(home->iniFile());
        // Run directly, because the test reads standard error itself and expects an exit code that
        // endsWell() would refuse.
        QProcess program;
        program.start(installation.filePath("vistoria"),
            { "-ini", home->iniFile(), "-capture=desktop," + home->filePath("gone/shot.png") });
        QVERIFY(program.waitForFinished(patienceMs));
        QCOMPARE(program.exitStatus(), QProcess::NormalExit);
        QCOMPARE(program.exitCode(), 1);
        QVERIFY(program.readAllStandardError().contains("could not be"));
        QCOMPARE(readFile(home->iniFile()), settings);
    }

    void missingFileIsReportedInTheUsersLanguage()
    {
        home->set("Start/language", "de_AT");
        for (const bool english : { false, true }) {
            QProcess *program = home->start(english ? QStringList{ "gone.png", "-en" } : QStringList{ "gone.png" });
            QVERIFY(activeWindowIs(english ? "^Error$" : "^Fehler$"));
            press("Return");
            QVERIFY(activeWindowIs("Vistoria$"));
            QVERIFY(quits(program));
        }
    }

    void catalogIsBackedUpAndANewerOneLeftAlone()
    {
        home->set("Start/dbBackup", true);
        // The catalog folder has no catalog before the first run, so the second is the first to
        // find one from an earlier run.
        for (int run = 0; run < 2; ++run) {
            QProcess *program = home->start({ "a.png" });
            QVERIFY(activeWindowIs("a.png"));
            QVERIFY(quits(program));
        }
        SqlConnection db;
        const QString backup = home->catalogFile(QDate::currentDate().toString("'Lumora-'yyyy_MM_dd'.db'"));
        QVERIFY(db.open(backup.toUtf8(), SqlConnection::Access::existing));
        QCOMPARE(db.exec("SELECT * FROM Images"), 0);

        QVERIFY(db.open(home->catalogFile().toUtf8(), SqlConnection::Access::existing));
        QCOMPARE(db.exec("UPDATE DBInfo SET Version = '2.99'"), 0);
        db.close();
        const QByteArray catalog = readFile(home->catalogFile()), settings = readFile(home->iniFile());
        QProcess *program = home->start({ "a.png" });
        QVERIFY(activeWindowIs("^Catalog$"));
        press("Return");
        // No ctrl+q here: confirming the message must be enough to end the program.
        QVERIFY(endsWell(program));
        QCOMPARE(readFile(home->catalogFile()), catalog);
        QCOMPARE(readFile(home->iniFile()), settings);
    }

    void crashLeavesADumpAndStartsTheReporter()
    {
        // The name of the sanitizer's start function in the executable shows that it was built in.
        // It would catch the signal before the program's own handling counts.
        if (readFile(programPath("vistoria")).contains("__asan_init"))
            QSKIP("The address sanitizer reports crashes itself");
        const QString reporter = installation.filePath("Faultnote_x64"), report = home->filePath("photos/report");
        writeFile(reporter, "#!/bin/sh\nprintf '%s|' \"$@\" >part && mv part report\n");
        QFile::setPermissions(reporter, QFile::ReadOwner | QFile::ExeOwner);
        home->set("Start/language", "de");
        QProcess *program = home->start({ "a.png" });
        QVERIFY(activeWindowIs("a.png"));
        kill(program->processId(), SIGSEGV);
        QVERIFY(program->waitForFinished(patienceMs));
        // Writing the dump must not turn the crash into an ordinary end: the process still has to
        // die of a signal.
        QCOMPARE(program->exitStatus(), QProcess::CrashExit);

        QTRY_VERIFY(QFile::exists(report));
        // The script puts a bar after the last argument too. Without chopping it, split() would
        // give nine parts for eight arguments.
        const QStringList arguments = QString(readFile(report)).chopped(1).split('|');
        QCOMPARE(arguments.size(), 8);
        QCOMPARE(arguments.mid(0, 4), QStringList({ "Lumora", "1.8.8", "", "de" }));
        QVERIFY(arguments[6].endsWith("\n-- de") && arguments[7] == "1");
        const QString dump = arguments[4] + '/' + arguments[5] + ".dmp";
        // A minidump begins with these four letters.
        QVERIFY(readFile(dump).startsWith("MDMP"));
        // A dump contains memory of the process, so neither the group nor others may read it.
        QVERIFY(!(QFile::permissions(dump) & (QFile::ReadGroup | QFile::ReadOther)));
    }
};

TEST_CLASS(ProgramTest)
#include "program_test.moc"
