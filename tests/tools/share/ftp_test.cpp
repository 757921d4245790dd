#include "core/settingshelper.h"
#include "tests/image/testimages.h"
#include "tests/support/certificate.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"
#include "tools/share/dlgftp.h"

#include <QElapsedTimer>
#include <QMessageBox>
#include <QProcess>
#include <QPushButton>

using namespace testing;

// Against a real server on this machine.
class FtpTest : public QObject {
    Q_OBJECT

    struct Outcome {
        int handled;
        bool sentAll, brokenOff;
        QStringList problems;
    };

    std::unique_ptr<QTemporaryDir> home;
    std::unique_ptr<QProcess> server;
    FtpProfile profile;

    QString at(const QString &path) const { return home->filePath(path); }

    bool startServer(const QString &manner = QString())
    {
        server = std::make_unique<QProcess>();
        server->start("/usr/bin/python3",
            QStringList{ dataPath("tools/share/ftpserver.py"), at("server") } + manner.split(' ', Qt::SkipEmptyParts));
        if (!server->waitForReadyRead(patienceMs))
            return false;
        profile.port = server->readLine().trimmed().toInt();
        return profile.port > 0;
    }

    Outcome send(const QVector<FtpUpload::File> &files, FtpUpload::Existing existing = FtpUpload::Existing::Stops) const
    {
        QStringList problems;
        QEventLoop loop;
        const std::unique_ptr<FtpUpload, LeaveBehind> upload(new FtpUpload(profile, files, existing));
        connect(upload.get(), &FtpUpload::problem, &loop, [&](const QString &text) { problems.append(text); });
        connect(upload.get(), &FtpUpload::finished, &loop, &QEventLoop::quit);
        upload->start();
        loop.exec();
        return { upload->handledFiles(), upload->hasSentAll(), upload->hasBrokenOff(), problems };
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    void init()
    {
        home = std::make_unique<QTemporaryDir>();
        QVERIFY(QDir(home->path()).mkdir("server") && writeFile(at("a b.txt"), "first"));
        QVERIFY(writeFile(at("höhe \"1\" #%41.txt"), QByteArray(300000, 'x')));
        QVERIFY(quadrants(400, 200).save(at("photo.png")));
        profile = FtpProfile();
        profile.host = "127.0.0.1";
        profile.user = "ann";
        profile.password = "pass wörd";
        profile.passive = true;
    }
    void cleanup()
    {
        server->kill();
        server->waitForFinished();
    }

    void filesArriveWhole_data()
    {
        QTest::addColumn<bool>("passive");
        QTest::addColumn<QString>("directory");
        QTest::newRow("passive") << true << "";
        QTest::newRow("active") << false << "/";
        QTest::newRow("new folders") << true << "päth/new/";
    }
    void filesArriveWhole()
    {
        QFETCH(QString, directory);
        QFETCH(bool, passive);
        profile.passive = passive;
        profile.directory = directory;
        profile.host = "ftp://127.0.0.1";
        QVERIFY(startServer());
        const QString odd = "höhe \"1\" #%41.txt";
        const Outcome outcome
            = send({ { at("a b.txt"), "a b.txt" }, { at(odd), odd }, { at("a b.txt"), "sub/deep/c.txt" } });
        QVERIFY2(outcome.sentAll, qPrintable(outcome.problems.join(' ')));
        const QString folder = at("server/") + directory;
        QCOMPARE(readFile(folder + "/a b.txt"), QByteArray("first"));
        QCOMPARE(readFile(folder + '/' + odd), readFile(at(odd)));
        QCOMPARE(readFile(folder + "/sub/deep/c.txt"), QByteArray("first"));
    }

    void existingFiles()
    {
        profile.directory = "x";
        QVERIFY(writeFile(at("server/x/b.txt"), "old") && startServer());
        const QVector<FtpUpload::File> files = { { at("a b.txt"), "a.txt" }, { at("a b.txt"), "b.txt" } };
        const Outcome kept = send(files);
        QVERIFY(!kept.sentAll && kept.handled == 1 && kept.problems.first().contains("b.txt"));
        QVERIFY(kept.problems.first().contains("incomplete"));
        QVERIFY(!send({ { at("a b.txt"), "a.txt" } }).problems.first().contains("incomplete"));
        QCOMPARE(readFile(at("server/x/b.txt")), QByteArray("old"));
        // In subfolders, too, and what an upload of ours has left.
        QVERIFY(writeFile(at("server/x/sub/b.txt"), "old"));
        QVERIFY(!send({ { at("a b.txt"), "sub/b.txt" } }).sentAll);
        QCOMPARE(readFile(at("server/x/sub/b.txt")), QByteArray("old"));
        QVERIFY(send({ { at("a b.txt"), "sub/b.txt", true } }).sentAll);
        QVERIFY(!send({ { at("a b.txt"), "new.txt" }, { at("a b.txt"), "new.txt" } }).sentAll);

        const Outcome skipped
            = send({ { at("a b.txt"), "b.txt" }, { at("a b.txt"), "c.txt" } }, FtpUpload::Existing::IsSkipped);
        QVERIFY(!skipped.sentAll && skipped.handled == 2 && skipped.problems.size() == 1);
        QCOMPARE(readFile(at("server/x/b.txt")), QByteArray("old"));
        QCOMPARE(readFile(at("server/x/c.txt")), QByteArray("first"));

        profile.overwrite = true;
        QVERIFY(send(files).sentAll);
        QCOMPARE(readFile(at("server/x/b.txt")), QByteArray("first"));
    }

    // Files can be asked for where folders can't be listed, or not by the same names.
    void existingFilesThatAreNotListed()
    {
        QVERIFY(writeFile(at("server/é.txt"), "old"));
        for (const char *manner : { "secretive", "decomposed" }) {
            QVERIFY(startServer(manner));
            const Outcome kept = send({ { at("a b.txt"), manner }, { at("a b.txt"), "é.txt" } });
            QVERIFY(kept.handled == 1 && kept.problems.first().contains("é.txt"));
            QCOMPARE(readFile(at("server/") + manner), QByteArray("first"));
            QCOMPARE(readFile(at("server/é.txt")), QByteArray("old"));
            cleanup();
        }
    }

    void resizedOnTheWay()
    {
        profile.resize = true;
        profile.width = profile.height = 100;
        QVERIFY(startServer());
        QVERIFY(writeJpeg(at("tall.jpg"), quadrants(400, 200), 8));
        QVERIFY(writeFile(at("drawing.svg"),
            "<svg xmlns='http://www.w3.org/2000/svg' width='200' height='100'><rect width='9' height='9'/></svg>"));
        QVERIFY(send({ { at("photo.png"), "photo.png" }, { at("tall.jpg"), "tall.jpg" }, { at("a b.txt"), "a.txt" },
                         { at("drawing.svg"), "drawing.svg" } })
                    .sentAll);
        QCOMPARE(QImage(at("server/photo.png")).size(), QSize(100, 50));
        Bitmap tall;
        QVERIFY(!tall.load(at("server/tall.jpg")));
        QCOMPARE(tall.size(), QSize(50, 100));
        QVERIFY(zovHasMetadataBlock(tall.metadata(), ZOV_BLOCK_EXIF));
        QCOMPARE(readFile(at("server/a.txt")), QByteArray("first"));
        // Nobody could open a PNG that is called otherwise.
        QCOMPARE(QImage(at("server/drawing.svg.png"), "PNG").size(), QSize(100, 50));
        QVERIFY(!QFile::exists(at("server/drawing.svg")));
        // Further pictures stay with what fits, and are missed by name in a smaller copy.
        for (const int side : { 80, 200 }) {
            const QString name = QString("%1.ico").arg(side);
            const QByteArray icons = iconFile({ quadrants(16, 16), quadrants(side, side) });
            QVERIFY(writeFile(at(name), icons));
            const Outcome outcome = send({ { at(name), name } });
            QVERIFY(outcome.sentAll);
            QCOMPARE(readFile(at("server/" + name)) == icons, side == 80);
            QCOMPARE(outcome.problems.join('\n').contains(name), side == 200);
        }
    }

    void filesOfOneNameGetNumbers()
    {
        QVector<FtpUpload::File> files;
        for (const char *name : { "1.jpg", "1.jpg", "1_1.jpg", "1.JPG", "2.jpg", "sub/1.jpg", "1.jpg", "Sub/1.jpg" })
            files.append({ QString(), name });
        FtpUpload::nameApart(files);
        QStringList names;
        for (const FtpUpload::File &file : qAsConst(files))
            names.append(file.remoteName);
        QCOMPARE(names,
            QStringList({ "1.jpg", "1_2.jpg", "1_1.jpg", "1_3.JPG", "2.jpg", "sub/1.jpg", "1_4.jpg", "Sub/1_1.jpg" }));
    }

    void foldersOfAServerWithHomes()
    {
        const struct {
            const char *directory, *place; // null: refused
        } cases[] = {
            { "", "home/" },
            { "Downloads", "home/Downloads/" },
            { "new/er/", "home/new/er/" },
            { "/home/ann", "home/ann/" },
            { "/other", nullptr },
            { "/", nullptr },
        };
        QVERIFY(QDir(at("server")).mkpath("home/Downloads") && startServer("homely"));
        for (const auto &c : cases) {
            profile.directory = c.directory;
            const Outcome outcome = send({ { at("a b.txt"), "a.txt" } });
            QVERIFY2(outcome.sentAll == bool(c.place), c.directory);
            if (c.place)
                QCOMPARE(readFile(at("server/") + c.place + "a.txt"), QByteArray("first"));
            else
                QVERIFY(outcome.problems.first().contains("550 "));
        }
    }

    void encryptionWhereItIsOffered()
    {
        QVERIFY(makeCertificate(home->path()));
        for (const char *manner : { "strict", "strict ancient", "halfway", "clumsy" }) {
            QVERIFY(startServer(manner));
            profile.host = "127.0.0.1";
            profile.directory = QString("new/") + manner;
            const Outcome outcome = send({ { at("a b.txt"), manner }, { at("a b.txt"), "sub/" + QString(manner) } });
            QVERIFY2(outcome.sentAll, qPrintable(outcome.problems.join(' ')));
            QCOMPARE(readFile(at("server/") + profile.directory + "/sub/" + manner), QByteArray("first"));
            profile.host = "ftps://127.0.0.1"; // which wants a certificate that somebody vouches for
            QVERIFY(send({ { at("a b.txt"), "b.txt" } }).problems.first().contains("certificate"));
            cleanup();
        }
        QVERIFY(startServer());
        QVERIFY(send({ { at("a b.txt"), "b.txt" } }).problems.first().contains("no encryption"));
    }

    // A line break in a name would begin a command of its own.
    void unsafeNames()
    {
        QVERIFY(writeFile(at("server/y"), "precious") && startServer());
        QVERIFY(!send({ { at("a b.txt"), "x\r\nDELE y" } }).sentAll);
        QVERIFY(QFile::exists(at("server/y")));
    }

    void failures()
    {
        const QVector<FtpUpload::File> file = { { at("höhe \"1\" #%41.txt"), "x.txt" } };
        QVERIFY(startServer());
        profile.password = "wrong";
        const Outcome refused = send(file);
        QVERIFY(!refused.sentAll && refused.problems.first().contains("password"));
        profile.password = "pass wörd";
        const Outcome missing = send({ { at("gone"), "gone" }, { at("a b.txt"), "a.txt" } });
        QVERIFY(!missing.sentAll && missing.handled == 2 && missing.problems.size() == 1);

        cleanup();
        QVERIFY(startServer("broken"));
        const Outcome broken = send(file);
        QVERIFY(!broken.sentAll && broken.brokenOff && !refused.brokenOff && !missing.brokenOff);
        QCOMPARE(broken.handled, 0);
        QCOMPARE(broken.problems.size(), 1);

        profile.host = "sftp://127.0.0.1"; // no place for a password in the clear
        QVERIFY(send(file).problems.first().contains("host name"));
        profile.host = "127.0.0.1";
        server->kill();
        server->waitForFinished();
        const Outcome nobody = send(file);
        QVERIFY(!nobody.sentAll && nobody.problems.first().contains("host name"));
    }

    // "Skip" leaves the server's own files alone, and a second upload replaces none but those of the first.
    void dialog()
    {
        profile.directory = "x";
        for (const char *name : { "a/1.txt", "b/1.txt", "a/2.txt", "a/3.txt" })
            QVERIFY(writeFile(at(name), name));
        for (const char *name : { "1_1.txt", "3.txt" })
            QVERIFY(writeFile(at("server/x/") + name, "old"));
        QVERIFY(startServer());
        writeFtpProfiles(SettingsHelper("FTP").settings(), { profile });

        QObject scope;
        QStringList clicks = { "Upload", "Skip", "< Back", "Upload", "< Back", "Cancel" }, messages;
        whileShown<DlgFtp>(&scope, [&](DlgFtp *dialog) {
            for (auto *button : dialog->findChildren<QPushButton *>()) {
                if (button->isVisible() && button->text() == clicks.value(0)) {
                    clicks.removeFirst();
                    return button->click();
                }
            }
        });
        whileShown<QMessageBox>(&scope, [&](QMessageBox *message) {
            messages.append(message->text().section(' ', 3, 3));
            message->accept();
        });
        DlgFtp::execForFiles(nullptr, { at("a/1.txt"), at("b/1.txt"), at("a/2.txt"), at("a/3.txt") });
        QCOMPARE(messages, QStringList({ "1_1.txt", "3.txt", "1_1.txt" }));
        QCOMPARE(readFile(at("server/x/1.txt")), QByteArray("a/1.txt"));
        QCOMPARE(readFile(at("server/x/2.txt")), QByteArray("a/2.txt"));
        for (const char *name : { "1_1.txt", "3.txt" })
            QCOMPARE(readFile(at("server/x/") + name), QByteArray("old"));
    }

    void settingsUploadNothing()
    {
        server = std::make_unique<QProcess>();
        QObject scope;
        QStringList buttons;
        whileShown<QDialog>(&scope, [&](QDialog *dialog) {
            for (const auto *button : dialog->findChildren<QPushButton *>()) {
                if (button->isVisible())
                    buttons.append(button->text().remove('&'));
            }
            dialog->reject();
        });
        DlgFtp::execSettings(nullptr);
        buttons.sort();
        QCOMPARE(buttons, QStringList({ "Cancel", "OK" }));
    }

    void aServerChosenAgainIsLoadedAgain()
    {
        server = std::make_unique<QProcess>();
        writeFtpProfiles(SettingsHelper("FTP").settings(), { profile });
        QString host;
        whenShown<DlgFtp>(server.get(), [&](DlgFtp *dialog) {
            auto *field = dialog->findChild<QLineEdit *>("leHost");
            field->setText("another");
            emit dialog->findChild<QComboBox *>("cbName")->activated(0);
            host = field->text();
            dialog->reject();
        });
        DlgFtp::execSettings(nullptr);
        QCOMPARE(host, profile.host);
    }

    // Silent servers would be waited for half a minute.
    void silentServers()
    {
        QElapsedTimer clock;
        QVERIFY(startServer("silent"));
        {
            const std::unique_ptr<FtpUpload, LeaveBehind> upload(
                new FtpUpload(profile, { { at("a b.txt"), "a.txt" } }));
            upload->start();
            QTest::qWait(300);
            clock.start();
        }
        QVERIFY(clock.elapsed() < 1000);
        QVERIFY(waitForReaders(20000));

        cleanup();
        QVERIFY(startServer("rude"));
        clock.start();
        QVERIFY(send({ { at("a b.txt"), "a.txt" } }).sentAll);
        QVERIFY(clock.elapsed() < 20000);
    }

    void storedProfiles()
    {
        server = std::make_unique<QProcess>();
        QVector<FtpProfile> profiles;
        for (int i = 0; i < 20; ++i) {
            profile.name = QString::number(i);
            profiles.append(profile);
        }
        {
            const SettingsHelper helper("FTP");
            writeFtpProfiles(helper.settings(), profiles);
            writeFtpProfiles(helper.settings(), profiles.mid(1));
            helper.settings().setValue("default", "3");
        }
        const QVector<FtpProfile> read = readFtpProfilesFromSettings();
        QCOMPARE(read.size(), 19);
        QCOMPARE(read.last().name, QString("19"));
        QCOMPARE(read.last().password, QString("pass wörd"));
        QStringList names;
        QCOMPARE(ftpProfileNames(names), 2);
        QCOMPARE(QUrl("ftp://me:secret@host").host(), QString("host"));
    }
};

TEST_CLASS(FtpTest)
#include "ftp_test.moc"
