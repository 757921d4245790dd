// A run as the batch window has it: the log, and results that don't stay in a folder.
#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/filetypemanager.h"
#include "core/settingshelper.h"
#include "disk/archive/archive.h"
#include "image/zovfrontend.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"
#include "tools/convert/window/convertstatus.h"
#include "tools/share/ftpprofile.h"
#include "widgets/diskanswer.h"

#include <QMessageBox>
#include <QPlainTextEdit>
#include <QProcess>

using namespace testing;

namespace {

// As reading does on a server that has died.
class HangingStep : public ProcessBase {
public:
    const char *name() const override { return "Hang"; }
    QWidget *createWidget() const override { return nullptr; }
    bool apply(const QString &, ZOV_BITMAP *, const ProcessParams &, const ConvertTarget &) const override
    {
        // Tells the test that a thread is inside the step, then blocks it until the test releases
        // an answer. The result is true, so nothing but the stop itself can keep the picture from
        // being saved.
        arrived.release();
        answer.acquire();
        return true;
    }

    // Mutable because apply() is const but has to change both.
    mutable QSemaphore arrived, answer;
};

} // namespace

// Each test adjusts the settings and options that init() has reset, lets a ConvertStatus work
// through them and compares its log with the files left in the temporary folder. By default the
// inputs are two good pictures and a damaged one, converted to BMP, so a run has both results and
// an error to deal with.
class ConvertStatusTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> home;
    ConvertSettings settings;
    ConvertRunOptions options;

    QString at(const QString &name) const { return home->filePath(name); }

    // Answers the log.
    QString run(ConvertStatus &status)
    {
        QSignalSpy finished(&status, &ConvertStatus::finished);
        // A refused start and a run that takes too long both give this text in place of the log,
        // so a check for an expected line fails and can show why.
        if (!status.start(settings, options) || !finished.wait(patienceMs))
            return "not finished";
        return status.findChild<QPlainTextEdit *>()->toPlainText();
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    void init()
    {
        home = std::make_unique<QTemporaryDir>();
        settings = ConvertSettings();
        settings.format = zovGetFormatIndexByName("bmp");
        settings.inputs = QStringList{ at("a.png"), at("b.png"), at("damaged.png") };
        settings.useRecycleBin = false;
        options = ConvertRunOptions();
        QVERIFY(quadrants(40, 30).save(at("a.png")) && quadrants(20, 20).save(at("b.png")));
        // The first 60 bytes still begin like a PNG, so the file is recognised but can't be
        // loaded.
        QVERIFY(writeFile(at("damaged.png"), readFile(at("a.png")).left(60)));
    }

    void logAndItsFile()
    {
        // The film of a live photo is no error.
        FileTypeManager::instance()->readCategories(AppSettings::instance()->settings());
        // The film is named here but never written, so it has to be passed over because of its
        // name. It isn't counted either: of four inputs three are files to convert, and the
        // damaged one gives no page, which leaves two pages and two new files.
        settings.inputs.append(at("a.MOV"));
        ConvertStatus status;
        const QString first = run(status);
        for (const char *text :
            { "a.MOV : passed over", "a.png 40x30x24 : loaded", "a.bmp : saved", "damaged.png : failed",
                "Loading error(s):", "Input files: 3", "Extracted pages: 2", "New files: 2", "Finished at: " })
            QVERIFY2(first.contains(text), text);
        QVERIFY(!first.contains("Overwritten"));

        options.keepLog = true;
        options.cores = 8;
        // The same window runs again, so its log grows and begins with the first one. The two
        // results exist by now and count as overwritten.
        const QString both = run(status);
        QVERIFY(both.startsWith(first) && both.contains("Overwritten: 2"));
        // The file gets each run once.
        const QByteArray stored = readFile(AppSettings::instance()->userDataFolder() + "batch_convert_log.txt");
        // The text of the second run includes the first, yet the file must hold two starts and not
        // three.
        QCOMPARE(stored.count("Started at: "), 2);
    }

    void whatHangsWhenTheUserStopsIsLeftBehind()
    {
        HangingStep step;
        settings.actions = { { &step, {} } };
        // Held by a pointer so that it can be destroyed while the step still hangs.
        auto status = std::make_unique<ConvertStatus>();
        QSignalSpy finished(status.get(), &ConvertStatus::finished);
        QVERIFY(status->start(settings, options));
        // Stopping makes sense once a thread is really stuck in the step; before that, the run
        // could end without ever reaching it.
        QVERIFY(step.arrived.tryAcquire(1, patienceMs));
        status->stop();
        QVERIFY(finished.wait(patienceMs));
        QVERIFY(status->wasStopped());
        status.reset();
        // One answer for each input, as more than one thread may be waiting. They have to be done
        // before this test returns, because the step they use is a local variable.
        step.answer.release(settings.inputs.size());
        QVERIFY(waitForReaders(patienceMs));
        QVERIFY(!QFile::exists(at("a.bmp")));
    }

    void aFileOfManyPagesCountsOnce()
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        void *pages = nullptr;
        QCOMPARE(zovMultiPageBegin(&pages, QFile::encodeName(at("pages.tif")), 3, &params), ZOV_OK);
        for (int page = 0; page < 3; ++page) {
            ZovScopedBitmap bitmap;
            QVERIFY(ZOV::fromImage(noise(90, 60), &bitmap));
            QCOMPARE(zovMultiPageAddBitmap(pages, &bitmap, &params), ZOV_OK);
        }
        QCOMPARE(zovMultiPageEnd(pages), ZOV_OK);
        settings.inputs = QStringList(at("pages.tif"));
        settings.allPages = true;
        ConvertStatus status;
        // Three pages give three new files, but the size of the source must be added once, not
        // once for each page.
        const QString log = run(status), size = formatFileSize(QFileInfo(at("pages.tif")).size());
        QVERIFY2(log.contains("New files: 3") && log.contains("Total input file size: " + size), qPrintable(log));
    }

    // Originals go only when the archive is whole; until then the results stay, and the log tells where.
    void archive_data()
    {
        QTest::addColumn<QString>("target");
        QTest::addColumn<bool>("exists");
        QTest::addColumn<bool>("overwrite");
        QTest::addColumn<bool>("written");
        QTest::newRow("new") << "out" << false << false << true;
        QTest::newRow("over an old one") << "out.zip" << true << true << true;
        QTest::newRow("declined") << "out.zip" << true << false << false;
        QTest::newRow("no such folder") << "nowhere/out.zip" << false << false << false;
        QTest::newRow("no name") << "" << false << false << false;
    }
    void archive()
    {
        QFETCH(QString, target);
        QFETCH(bool, exists);
        QFETCH(bool, overwrite);
        QFETCH(bool, written);
        settings.delOrg = settings.useRecycleBin = true;
        options.output = ConvertDelivery::Zip;
        options.target = target.isEmpty() ? target : at(target);
        QVERIFY(!exists || writeFile(at("out.zip"), "old"));
        // The companion file belongs to a.png and has to share its fate, whether it goes or stays.
        QVERIFY(writeFile(at("a.png.xmp"), {}));

        ConvertStatus status;
        // Prepared before the run, which asks if out.zip already exists. Yes lets the old archive
        // be replaced, No leaves the results undelivered.
        whenShown<QMessageBox>(
            &status, [=](QMessageBox *box) { box->button(overwrite ? QMessageBox::Yes : QMessageBox::No)->click(); });
        const QString log = run(status);
        QCOMPARE(QFile::exists(at("a.png")), !written);
        QCOMPARE(QFile::exists(at("a.png.xmp")), !written);
        // It gave no result, so it stays even when the other originals go.
        QVERIFY(QFile::exists(at("damaged.png")));
        if (written) {
            packvault::Archive archive(at("out.zip"));
            QVERIFY(archive.open());
            QCOMPARE(archive.fileList(), QStringList({ "a.bmp", "b.bmp" }));
            return;
        }
        // Takes the rest of the line after these words. The folder must be logged with its closing
        // slash, since the file name is appended directly.
        const QString kept = log.section("They are in ", 1).section('\n', 0, 0);
        QVERIFY2(QFile::exists(kept + "a.bmp"), qPrintable(log));
        QVERIFY(QDir(kept).removeRecursively());
        // The old archive must be unchanged after a failure. Where there was none, reading gives
        // no bytes, so a half-written one would show.
        QCOMPARE(readFile(at("out.zip")), exists ? QByteArray("old") : QByteArray());
    }

    void ftpServer()
    {
        QVERIFY(QDir(home->path()).mkdir("server"));
        QProcess server;
        server.start("/usr/bin/python3", { dataPath("tools/share/ftpserver.py"), at("server") });
        // The server's first line of output is the port it listens on. Waiting for it also makes
        // sure that the server is up before the run connects.
        QVERIFY(server.waitForReadyRead(patienceMs));
        FtpProfile profile;
        profile.name = "mine";
        profile.host = "127.0.0.1";
        profile.user = "ann";
        profile.password = "pass wörd";
        profile.passive = true;
        profile.port = server.readLine().trimmed().toInt();
        writeFtpProfiles(SettingsHelper("FTP").settings(), { profile });

        settings.delOrg = true;
        options.output = ConvertDelivery::Ftp;
        // No profile is called "another", so that run can't deliver and has to leave the originals
        // in place. It comes first because the second run needs a.png, which is deleted after a
        // successful upload.
        for (const char *name : { "another", "mine" }) {
            options.target = name;
            ConvertStatus status;
            const QString log = run(status);
            const bool sent = profile.name == name;
            QCOMPARE(log.contains("They are in "), !sent);
            QCOMPARE(QFile::exists(at("a.png")), !sent);
            QCOMPARE(contentsOf(at("server")).keys(), sent ? QStringList({ "a.bmp", "b.bmp" }) : QStringList());
        }
        server.kill();
        server.waitForFinished();
    }
};

TEST_CLASS(ConvertStatusTest)
#include "convertstatus_test.moc"
