/*
 * Tests the crash reporter's dialog against a local web server, then the whole path from a
 * crashing program to the uploaded dump. init() gives each test a new server, a new working folder
 * with a dump in it, and matching details, which a test may alter before it builds its Faultnote.
 * The dialog keeps its daily count in the file "checkpoint" of the working folder, and a dump that
 * was sent is removed when the dialog ends.
 */
#include "companions/crashreporter/faultnote.h"
#include "tests/support/desktop.h"
#include "tests/support/dialogs.h"
#include "tests/support/programhome.h"
#include "tests/support/webserver.h"

#include <QDir>
#include <QImage>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTextEdit>

#include <csignal>

using namespace testing;

class CrashReporterTest : public QObject {
    Q_OBJECT

    std::unique_ptr<WebServer> server;
    std::unique_ptr<QTemporaryDir> folder; // also the working folder
    CrashDetails details;

    // The text of the box that follows a press on "Upload"
    static QString upload(Faultnote &dialog)
    {
        // The watch for the box is set up before the click, so that a quick answer isn't missed.
        // An empty text means that no box has come yet; after patienceMs the result is "nothing",
        // which makes a failed comparison easy to read.
        QString text;
        QObject scope;
        whenShown<QMessageBox>(&scope, [&](QMessageBox *box) {
            text = box->text();
            box->accept();
        });
        dialog.findChild<QPushButton *>("uploadButton")->click();
        return QTest::qWaitFor([&] { return !text.isEmpty(); }, patienceMs) ? text : "nothing";
    }

    // The same file that the tests write as plain "checkpoint", because init() makes the folder
    // the working one.
    QByteArray checkpoint() const { return readFile(folder->filePath("checkpoint")); }

private slots:
    void init()
    {
        server = std::make_unique<WebServer>();
        folder = std::make_unique<QTemporaryDir>();
        QVERIFY(QDir::setCurrent(folder->path()) && QDir().mkdir("jürgen"));
        details = { "Lumora", "1.8.8", "", "de", folder->filePath("jürgen"), "1-2", "a", true,
            QUrl(server->address("/upload.php")), "help@maker.test" };
        // Line break and dashes are what a multipart delimiter starts with, and \xff is not valid
        // UTF-8: a dump is binary and has to be handled as such.
        QVERIFY(writeFile(details.dumpPath(), "MDMP \r\n-- \xff"));
    }
    // Leaves the folder before the next init() replaces and thereby deletes it.
    void cleanup() { QDir::setCurrent("/"); }

    void reportArrivesAndTheDumpGoes()
    {
        const QByteArray today = QDateTime::currentDateTimeUtc().toString("yyyyMMdd").toLatin1();
        server->setAnswer("<b>Thanks</b>");
        // Two reports on one day: the count in the checkpoint goes from 1 to 2. The dump is
        // written anew each time because the previous dialog took it away.
        for (const QByteArray count : { "1", "2" }) {
            QVERIFY(writeFile(details.dumpPath(), "MDMP"));
            Faultnote dialog(details);
            dialog.show();
            dialog.findChild<QLineEdit *>("lineEditEmail")->setText("b");
            QCOMPARE(upload(dialog), QString("<b>Thanks</b>"));
            QVERIFY(!dialog.findChild<QPushButton *>("uploadButton")->isEnabled());
            // The address typed into the dialog comes first in the comments, "b", followed by the
            // "a" from the details.
            const QStringList form = { "comments_=b\na", "os=", "prod=Lumora", "ver=1.8.8",
                "upload_file_minidump[" + details.dumpPath() + "]=MDMP" };
            QCOMPARE(server->lastForm(), form);
            QCOMPARE(checkpoint(), "GBP1\n" + today + '\n' + count + '\n');
        }
        QVERIFY(!QFile::exists(details.dumpPath()));
        // The count belongs to its day: with an old date, the 7 is dropped and counting starts
        // again at 1.
        QVERIFY(writeFile("checkpoint", "GBP1\n20200101\n7\n"));
        Faultnote dialog(details);
        QVERIFY(writeFile(details.dumpPath(), "MDMP"));
        upload(dialog);
        QCOMPARE(checkpoint(), "GBP1\n" + today + "\n1\n");
    }

    void failures()
    {
        const QByteArray theirs = "a picture's notes";
        // Without the "GBP1" line this is somebody else's file, which must stay as it is even
        // after an upload that succeeds.
        QVERIFY(writeFile("checkpoint", theirs));
        server->setAnswer("no", 500);
        {
            Faultnote dialog(details);
            QCOMPARE(
                upload(dialog), QString("The server seems to be down. Please send the report to help@maker.test."));
            // After a failure the button stays usable, and the same dialog can send the report at
            // the second try.
            QVERIFY(dialog.findChild<QPushButton *>("uploadButton")->isEnabled());
            server->setAnswer("yes");
            QCOMPARE(upload(dialog), QString("yes"));
            QCOMPARE(checkpoint(), theirs);
        }
        // Nothing leads out of the folder.
        QVERIFY(writeFile("x.dmp", "precious"));
        // Seen from the dump folder "jürgen", this id leads to the x.dmp just written one level
        // up.
        details.dumpId = "../x";
        {
            Faultnote dialog(details);
            QVERIFY(upload(dialog).startsWith("The server"));
        }
        // Looked at after the block, because a dump is removed no earlier than the end of its
        // dialog.
        QVERIFY(QFile::exists("x.dmp"));
    }

    void closingWaitsForTheReport()
    {
        details.server = server->address("/silent");
        Faultnote dialog(details);
        dialog.show();
        dialog.findChild<QPushButton *>("uploadButton")->click();
        // The request is still pending, so close() must not hide the dialog yet.
        dialog.close();
        QVERIFY(dialog.isVisible());
        QObject scope;
        whenShown<QMessageBox>(&scope, [](QMessageBox *box) { box->accept(); });
        // Taking the server away breaks the connection and ends the wait. The box that reports it
        // is accepted by the watch above, and then the dialog may go.
        server.reset();
        QVERIFY(QTest::qWaitFor([&] { return !dialog.isVisible(); }, patienceMs));
    }

    void withoutAServerNothingIsOffered()
    {
        details.server.clear();
        Faultnote dialog(details);
        // Shown first, since a button in a hidden dialog is never visible and the check would
        // prove nothing.
        dialog.show();
        QVERIFY(!dialog.findChild<QPushButton *>("uploadButton")->isVisible());
    }

    void comesUpWhenTheProgramCrashes()
    {
        // Searches the program file itself, so the decision follows how that program was built and
        // not how the test was.
        if (readFile(programPath("vistoria")).contains("__asan_init"))
            QSKIP("The address sanitizer reports crashes itself");
        ProgramHome home(programPath("vistoria"));
        // Just the base address: the program adds "/upload.php" itself, as the list of requests
        // below confirms.
        home.set("Addresses/reportServer", server->address());
        QImage picture(64, 48, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QVERIFY(picture.save(home.filePath("photos/a.png")));
        QProcess *program = home.start({ "a.png" });
        QVERIFY(activeWindowIs("a.png"));
        // Sent after the window is up, so that the signal meets a program that has finished
        // starting.
        kill(program->processId(), SIGSEGV);
        QVERIFY(activeWindowIs("Vistoria crash reporter"));

        server->setAnswer("Thanks");
        press("Return");
        QVERIFY(activeWindowIs("Report upload"));
        const QStringList form = server->lastForm();
        QVERIFY(form.size() == 5 && form.last().contains("=MDMP"));
        QCOMPARE(server->requests(), QStringList{ "POST /upload.php" });
        // The field's name holds the path: from "upload_file_minidump[/d/1.dmp]=MDMP" the first
        // cut leaves "/d/1.dmp]=MDMP", the second "/d/1.dmp".
        const QString dump = form.last().section('[', 1).section(']', 0, 0);
        QVERIFY(QFile::exists(dump));
        // Return closes the message and leads back to the reporter; Escape ends that, and then the
        // dump goes. This happens in another process, hence the waiting.
        press("Return");
        QVERIFY(activeWindowIs("Vistoria crash reporter"));
        press("Escape");
        QVERIFY(eventually([&] { return !QFile::exists(dump); }));
    }
};

TEST_CLASS(CrashReporterTest)
#include "crashreporter_test.moc"
