// Starts the real program and uses it from outside. It runs from a copy, so that each test may lay
// translations and a crash reporter beside it.
#include "app/core/appsettings.h"
#include "catalog/db/sqlconnection.h"
#include "tests/support/testing.h"

#include <QProcess>

#include <csignal>

// The most that a wait for a window or for a program's end may take. The waits return as soon as
// their condition holds, so only a failing test takes this long.
static constexpr int patienceMs = 20000;

// Blocks until the tool has ended and returns what it printed, without the line break. If the tool
// cannot be started the result is empty, which callers see as a title or geometry that does not
// match.
static QString xdotool(const QStringList &arguments)
{
    QProcess tool;
    tool.start("xdotool", arguments);
    tool.waitForFinished();
    return QString::fromUtf8(tool.readAllStandardOutput()).trimmed();
}

// Polls until the title of the active window matches. The pattern may match anywhere in the title:
// "a.png" accepts a title that goes on after the name, while "^Error$" accepts that word alone.
static bool activeWindowIs(const QString &pattern)
{
    const QRegularExpression wanted(pattern);
    QString title;
    const auto matches = [&] { return (title = xdotool({ "getactivewindow", "getwindowname" })).contains(wanted); };
    if (QTest::qWaitFor(matches, patienceMs))
        return true;
    qWarning() << "The active window is" << title;
    return false;
}

class ProgramTest : public QObject {
    Q_OBJECT

    QTemporaryDir installation;
    std::unique_ptr<QTemporaryDir> home;
    // Owns the processes, so that the bare pointers which start() hands out stay valid until
    // cleanup().
    std::vector<std::unique_ptr<QProcess>> processes;

    QString iniFile() const { return home->filePath("lumora.ini"); }
    QVariant setting(const QString &key) const { return QSettings(iniFile(), QSettings::IniFormat).value(key); }
    void set(const QString &key, const QVariant &value)
    {
        // The temporary is destroyed at the end of the statement, which writes the value to the
        // file, so a program started next finds it there.
        QSettings(iniFile(), QSettings::IniFormat).setValue(key, value);
    }
    QString catalogFile(const QString &name = "Lumora.db") const { return home->filePath("catalog/" + name); }

    // Does not wait for the program; callers wait for its window or its end. Relative names in the
    // arguments count from the folder, so "a.png" is photos/a.png in the home by default.
    QProcess *start(const QStringList &arguments, const QString &folder = "photos")
    {
        QProcess *process = processes.emplace_back(new QProcess).get();
        process->setProcessChannelMode(QProcess::ForwardedErrorChannel);
        process->setWorkingDirectory(home->filePath(folder));
        process->start(installation.filePath("vistoria"), QStringList{ "-ini", iniFile() } + arguments);
        return process;
    }

    static bool endsWell(QProcess *process)
    {
        // The result is not used, since it is also false for a process that had already ended. The
        // state tells that apart from a timeout.
        process->waitForFinished(patienceMs);
        return process->state() == QProcess::NotRunning && process->exitStatus() == QProcess::NormalExit
            && process->exitCode() == 0;
    }

    // The key goes to whichever window is active, so the caller must first have seen that it is
    // the program's.
    static bool quits(QProcess *process)
    {
        xdotool({ "key", "ctrl+q" });
        return endsWell(process);
    }

private slots:
    void initTestCase()
    {
        QVERIFY(QFile::copy(testing::programPath("vistoria"), installation.filePath("vistoria")));
        QVERIFY(QFile::link(testing::programPath("UI"), installation.filePath("UI")));
        QVERIFY(testing::writeFile(installation.filePath("language/lumora_de.qm"),
            testing::readFile(testing::dataPath("app/main/lumora_de.qm"))));
    }

    // Qt Test calls this before each test and each data row. The home must be made first, since
    // set() writes into it.
    void init()
    {
        home = std::make_unique<QTemporaryDir>();
        QDir(home->path()).mkdir("photos");
        QDir(home->path()).mkdir("catalog");
        QImage picture(64, 48, QImage::Format_RGB32);
        picture.fill(Qt::red);
        for (const char *name : { "a.png", "b.png", "c|d.png" })
            QVERIFY(picture.save(home->filePath(QString("photos/") + name)));
        set("Start/dbFlag", AppSettings::CustomFolder);
        set("Start/dbFolder", home->filePath("catalog"));
        set("Start/sessionFlag", 2);
        set("General/showAgain", 0x10000);
    }

    // Runs after failed tests too, when a program may still be open. It has to be gone before the
    // next init() deletes its home, and before its window can be taken for that of the next test.
    void cleanup()
    {
        for (const auto &process : processes) {
            process->kill();
            process->waitForFinished();
        }
        processes.clear();
    }

    void sessionComesBack()
    {
        set("Start/sessionFlag", 1);
        QProcess *first = start({ "a.png", "b.png", "." });
        QVERIFY(activeWindowIs("b.png.* - Vistoria"));
        QVERIFY(quits(first));
        // The folder was given last but is expected first, and as "browser" instead of its path.
        const QStringList tabs = { "browser", home->filePath("photos/a.png"), home->filePath("photos/b.png") };
        QCOMPARE(setting("Start/session").toStringList(), tabs);

        QFile::remove(tabs[1]);
        QProcess *second = start({});
        QVERIFY(activeWindowIs("b.png.* - Vistoria"));
        QVERIFY(quits(second));
        QCOMPARE(setting("Start/session").toStringList(), QStringList({ tabs[0], tabs[2] }));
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
        set("Start/startInFull", place);
        QProcess *program = start({ "a.png" });
        // Full screen is told by its size, so the test needs a display of 1600x1000.
        QTRY_VERIFY_WITH_TIMEOUT(xdotool({ "getactivewindow", "getwindowgeometry" }).contains("1600x1000"), patienceMs);
        QVERIFY(quits(program));
        QCOMPARE(setting("Start/RecentFiles").toStringList(), QStringList(home->filePath("photos/a.png")));
        QWidget next;
        QVERIFY(next.restoreGeometry(setting("Start/geom").toByteArray()));
        QVERIFY(!next.isFullScreen());
    }

    // SIGKILL gives the first program no chance to tidy up. Whatever it leaves behind must not
    // keep the next one from becoming the primary.
    void secondInstanceHandsOverAlsoAfterAKill()
    {
        set("Start/oneInstance", true);
        QProcess *killed = start({ "a.png" });
        QVERIFY(activeWindowIs("a.png"));
        killed->kill();
        killed->waitForFinished();

        QProcess *primary = start({ "b.png" });
        QVERIFY(activeWindowIs("b.png"));
        QVERIFY(endsWell(start({ "photos/c|d.png" }, ".")));
        // Without the backslash the bar would mean "c" or "d.png", and a "c" anywhere in the title
        // would do.
        QVERIFY(activeWindowIs(R"(c\|d.png)"));
        QVERIFY(quits(primary));
    }

    void missingFileIsReportedInTheUsersLanguage()
    {
        set("Start/language", "de_AT");
        // The first run must find the German translation, lumora_de.qm, for the language de_AT. In
        // the second, -en must override the setting.
        for (const bool english : { false, true }) {
            QProcess *program = start(english ? QStringList{ "gone.png", "-en" } : QStringList{ "gone.png" });
            QVERIFY(activeWindowIs(english ? "^Error$" : "^Fehler$"));
            xdotool({ "key", "Return" });
            QVERIFY(activeWindowIs("Vistoria$"));
            QVERIFY(quits(program));
        }
    }

    void catalogIsBackedUpAndANewerOneLeftAlone()
    {
        set("Start/dbBackup", true);
        for (int run = 0; run < 2; ++run) {
            QProcess *program = start({ "a.png" });
            QVERIFY(activeWindowIs("a.png"));
            QVERIFY(quits(program));
        }
        SqlConnection db;
        // The quoted parts are taken literally: on 5 March 2024 the name would be
        // Lumora-2024_03_05.db.
        const QString backup = catalogFile(QDate::currentDate().toString("'Lumora-'yyyy_MM_dd'.db'"));
        QVERIFY(db.open(backup.toUtf8(), SqlConnection::Access::existing));
        QCOMPARE(db.exec("SELECT * FROM Images"), 0);

        QVERIFY(db.open(catalogFile().toUtf8(), SqlConnection::Access::existing));
        QCOMPARE(db.exec("UPDATE DBInfo SET Version = '2.99'"), 0);
        // Closed before the bytes are taken, so that this connection cannot change the file after
        // that.
        db.close();
        const QByteArray catalog = testing::readFile(catalogFile()), settings = testing::readFile(iniFile());
        QProcess *program = start({ "a.png" });
        QVERIFY(activeWindowIs("^Catalog$"));
        xdotool({ "key", "Return" });
        QVERIFY(endsWell(program));
        QCOMPARE(testing::readFile(catalogFile()), catalog);
        QCOMPARE(testing::readFile(iniFile()), settings);
    }

    void crashLeavesADumpAndStartsTheReporter()
    {
        if (testing::readFile(testing::programPath("vistoria")).contains("__asan_init"))
            QSKIP("The address sanitizer reports crashes itself");
        const QString reporter = installation.filePath("Faultnote_x64"), report = home->filePath("photos/report");
        // Writes each argument followed by a bar. The file gets its final name only when it is
        // complete, so the test cannot read half a report.
        testing::writeFile(reporter, "#!/bin/sh\nprintf '%s|' \"$@\" >part && mv part report\n");
        QFile::setPermissions(reporter, QFile::ReadOwner | QFile::ExeOwner);
        set("Start/language", "de");
        QProcess *program = start({ "a.png" });
        QVERIFY(activeWindowIs("a.png"));
        kill(program->processId(), SIGSEGV);
        QVERIFY(program->waitForFinished(patienceMs));
        QCOMPARE(program->exitStatus(), QProcess::CrashExit);

        // The reporter is a process of its own, and its file may appear only after the program has
        // ended.
        QTRY_VERIFY(QFile::exists(report));
        const QStringList arguments = QString(testing::readFile(report)).chopped(1).split('|');
        QCOMPARE(arguments.size(), 8);
        QCOMPARE(arguments.mid(0, 4), QStringList({ "Lumora", "1.8.8", "", "de" }));
        QVERIFY(arguments[6].endsWith("\n-- de") && arguments[7] == "1");
        const QString dump = arguments[4] + '/' + arguments[5] + ".dmp";
        QVERIFY(testing::readFile(dump).startsWith("MDMP"));
        QVERIFY(!(QFile::permissions(dump) & (QFile::ReadGroup | QFile::ReadOther)));
    }
};

TEST_CLASS(ProgramTest)
#include "program_test.moc"
