#include "tests/image/testimages.h"
#include "tests/support/certificate.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"
#include "tests/support/picturepair.h"

#include "image/zovfrontend.h"
#include "platform/mail.h"
#include "tools/share/dlgemail.h"
#include "tools/share/mailattachments.h"
#include "tools/share/qxtsmtp.h"
#include "widgets/longwork.h"

#include <QDialogButtonBox>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMessageBox>
#include <QPainter>
#include <QPdfWriter>
#include <QProcess>
#include <QPushButton>
#include <QScopeGuard>
#include <QSslConfiguration>
#include <QtEndian>

using namespace testing;

class MailTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    QString path(const QString &name) const { return folder.filePath(name); }

    std::unique_ptr<MailAttachments> prepared(const QStringList &names, const MailParameters &parameters) const
    {
        QStringList files;
        for (const QString &name : names)
            files << path(name);
        auto attachments = std::make_unique<MailAttachments>(pictureSources(files), parameters);
        runLongWork(QString(), [&](LongWork &work) { attachments->prepare(work); });
        return attachments;
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        qRegisterMetaType<QxtSmtp::Result>();
        QVERIFY(quadrants(900, 700).save(path("a.png")));
        QVERIFY(quadrants(1200, 600).save(path("wide.png")));
        QVERIFY(writeJpeg(path("a.jpg"), quadrants(800, 600), 6));
        const QByteArray comment("\xff\xfe\x00\x08SECRET", 10);
        QVERIFY(writeFile(path("a.jpg"), readFile(path("a.jpg")).insert(2, comment)));
        QVERIFY(writeFile(path("notes.txt"), "no picture"));
        QVERIFY(makeCertificate(folder.path()));
    }

    void attachmentsAreConvertedWhenNeeded()
    {
        const struct {
            const char *file;
            int size;
            bool convert, strip;
            QSize written; // invalid: the original goes
        } cases[] = {
            { "a.png", MailParameters::Original, false, false, {} },
            { "a.png", MailParameters::Original, true, false, { 900, 700 } },
            { "a.png", MailParameters::Large, false, false, {} },
            { "wide.png", MailParameters::Large, false, false, { 1024, 512 } },
            { "a.jpg", MailParameters::Original, true, false, {} },
            { "a.jpg", MailParameters::Original, true, true, { 600, 800 } },
            { "a.jpg", MailParameters::Original, false, true, { 600, 800 } },
            { "a.png", MailParameters::Original, false, true, {} },
            { "a.jpg", MailParameters::Small, false, false, { 240, 320 } },
            { "notes.txt", MailParameters::Small, true, true, {} },
        };
        for (const auto &c : cases) {
            MailParameters parameters;
            parameters.sizeChoice = c.size;
            parameters.convertToJpeg = c.convert;
            parameters.deleteMetadata = c.strip;
            const auto attachments = prepared({ c.file }, parameters);
            const QString sent = attachments->paths.value(0);
            QCOMPARE(sent != path(c.file), c.written.isValid());
            if (!c.written.isValid())
                continue;
            Bitmap image;
            QCOMPARE(image.load(sent), 0);
            QCOMPARE(image.size(), c.written);
            const QByteArray original = readFile(path(c.file)), copy = readFile(sent);
            QVERIFY(!c.strip || !copy.contains("SECRET"));
            // Nothing but the metadata has changed.
            QCOMPARE(copy.endsWith(original.right(original.size() / 2)), c.strip);
        }
    }

    void metadataGoButPicturesStay()
    {
        const QString exifTool = platform::findProgram({}, "exiftool");
        if (exifTool.isEmpty() || !ffmpeg({ "-f", "lavfi", "-i", "color=c=red:s=64x64:d=1", path("a.mkv") }))
            QSKIP("Needs ExifTool and ffmpeg");
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.formatIndex = int16_t(zovGetFormatIndexByName("tiff"));
        void *pages = ZOV::beginMultiPage(path("pages.tif"), platform::WriteAs::ownFile(), 3, &params);
        for (int page = 0; page < 3; ++page)
            QCOMPARE(ZOV::addPage(pages, Bitmap::fromImage(quadrants(8, 8)).zovBitmap(), &params), ZOV_OK);
        QCOMPARE(zovMultiPageEnd(pages), ZOV_OK);
        QVERIFY(writeFile(path("raw.nef"), readFile(path("pages.tif"))));
        QVERIFY(ffmpeg({ "-f", "lavfi", "-i", "color=c=red:s=64x64:d=1", "-metadata", "title=SECRET", "-metadata",
            "creation_time=2024-05-06T07:08:09Z", path("a.mp4") }));
        QVERIFY(ffmpeg({ "-i", path("a.mp4"), path("told.mkv") }));
        QPdfWriter pdf(path("a.pdf"));
        pdf.setTitle("SECRET");
        QPainter(&pdf).drawText(100, 100, "a");

        // A JPEG file that became JPEG XL, and can be had back with all its metadata
        QVERIFY(QFile::copy(dataPath("tools/share/transcoded.jxl"), path("a.jxl"))
            && readFile(path("a.jxl")).contains("jbrd"));
        // As ImageMagick stores IPTC data, and painters their name
        const Bitmap picture = Bitmap::fromImage(quadrants(8, 8));
        QVERIFY(!picture.save(path("told.gif"), -1) && !picture.save(path("told.tga"), -1));
        const QByteArray iptc = QByteArray::fromHex("21ff0b") + "MGKIPTC0000" + char(32) + QByteArray(32, 'p') + '\0',
                         gif = readFile(path("told.gif")), tga = readFile(path("told.tga"));
        QVERIFY(writeFile(path("told.gif"), gif.chopped(1) + iptc + ';'));
        QByteArray places(8, 0);
        qToLittleEndian<quint32>(quint32(tga.size()), places.data());
        QVERIFY(writeFile(path("told.tga"),
            tga + QByteArray::fromHex("ef01") + QByteArray("Ann").leftJustified(493, '\0') + places
                + QByteArray("TRUEVISION-XFILE.", 18)));

        const struct {
            const char *file;
            QStringList secrets;
            const char *named; // in the question before it goes
        } cases[] = {
            { "pages.tif", { "-GPSLatitude=1", "-XMP:Title=SECRET" }, nullptr },
            { "pages.tif", { "-DocumentName=SECRET", "-PageName=SECRET", "-HostComputer=SECRET" }, nullptr },
            { "pages.tif",
                { "-IFD0:CameraSerialNumber=SECRET", "-IFD0:OriginalRawFileName=SECRET", "-IFD0:OwnerName=SECRET" },
                nullptr },
            { "a.png", { "-PNG:Title=SECRET", "-PNG:Comment=SECRET" }, nullptr },
            { "a.mp4", {}, nullptr },
            { "a.mkv", {}, nullptr },
            { "told.mkv", {}, "Title" },
            { "raw.nef", { "-TargetPrinter=SECRET", "-IFD0:CameraSerialNumber=SECRET" },
                "Target Printer, Camera Serial Number" },
            { "a.pdf", {}, "Title, Create Date" },
            { "a.jxl", {}, nullptr },
            { "told.gif", {}, "some metadata" },
            { "told.tga", {}, "the comment" },
        };
        MailParameters parameters;
        parameters.deleteMetadata = true;
        for (const auto &c : cases) {
            QVERIFY(c.secrets.isEmpty()
                || platform::runProgram(
                       exifTool, QStringList("-overwrite_original") + c.secrets + QStringList(path(c.file)), 60000)
                    == 0);
            const auto attachments = prepared({ c.file }, parameters);
            const QString sent = attachments->paths.value(0);
            QCOMPARE(attachments->uncleaned.join('\n'), c.named ? QString("%1: %2").arg(c.file, c.named) : QString());
            QCOMPARE(attachments->names, QStringList(c.file));
            QCOMPARE(readFile(sent) == readFile(path(c.file)), c.named || c.file == QString("a.mkv"));
            QVERIFY(c.named || !(readFile(sent).contains("SECRET") || readFile(sent).contains("jbrd")));
            ZovFileInfo was, is;
            QCOMPARE(ZOV::readInfo(sent, is), ZOV::readInfo(path(c.file), was));
            QCOMPARE(is.info.imageCount, was.info.imageCount);
            QCOMPARE(is.info.xDpi, was.info.xDpi);
        }

        const QByteArray half = encoded(quadrants(16, 16), "JPG");
        QVERIFY(writeJpeg(path("pair.mpo"), quadrants(16, 16)));
        QVERIFY(writeFile(path("pair.mpo"), picturePair(readFile(path("pair.mpo")), half)));
        const QByteArray pair = readFile(prepared({ "pair.mpo" }, parameters)->paths.value(0));
        QVERIFY(!pair.contains("Exif") && pair.endsWith(half.right(half.size() / 2)));

        parameters.convertToJpeg = true;
        QCOMPARE(prepared({ "pages.tif" }, parameters)->reduced.size(), 1);
    }

    void nothingIsLostSilently()
    {
        MailParameters parameters;
        parameters.convertToJpeg = true;
        QCOMPARE(prepared({ "a.png", "a.jpg", "a.png" }, parameters)->names,
            QStringList({ "a.jpg", "a (2).jpg", "a (3).jpg" }));
        parameters.zip = true;
        QCOMPARE(prepared({ "a.png", "gone.png" }, parameters)->failed, QStringList(path("gone.png")));
        const auto zipped = prepared({ "a.png", "notes.txt" }, parameters);
        QCOMPARE(zipped->names, QStringList("archive.zip"));
        QVERIFY(readFile(zipped->paths.first()).contains("a.jpg"));
    }

    void smtpDialogue()
    {
        const struct {
            const char *security, *mechanism, *password, *recipient;
            bool trusted;
            QxtSmtp::Result result;
            const char *host = "127.0.0.1";
        } cases[] = {
            { "starttls", "PLAIN", "pass wörd", "bob@example.org", false, QxtSmtp::ConnectionFailed },
            { "tls", "PLAIN", "pass wörd", "bob@example.org", false, QxtSmtp::ConnectionFailed },
            { "starttls", "PLAIN", "pass wörd", "bob@example.org", true, QxtSmtp::Sent },
            { "tls", "LOGIN", "pass wörd", "bob@exam\r\nple.org", true, QxtSmtp::Sent },
            { "starttls", "LOGIN", "wrong", "bob@example.org", true, QxtSmtp::AuthenticationFailed },
            { "starttls", "PLAIN", "pass wörd", "nobody@example.org", true, QxtSmtp::RecipientRejected },
            { "none", "PLAIN", "pass wörd", "bob@example.org", true, QxtSmtp::Sent },
            // The same server by an address that is not known to stay on this machine.
            { "none", "PLAIN", "pass wörd", "bob@example.org", true, QxtSmtp::AuthenticationFailed, "0.0.0.0" },
        };
        for (const auto &c : cases) {
            QFile::remove(path("mail.json"));
            QProcess server;
            server.start(
                "/usr/bin/python3", { dataPath("tools/share/mailserver.py"), folder.path(), c.security, c.mechanism });
            const auto stop = qScopeGuard([&] {
                server.kill();
                server.waitForFinished();
            });
            QVERIFY2(server.waitForReadyRead(patienceMs), server.readAllStandardError());
            QSslConfiguration tls = QSslConfiguration::defaultConfiguration();
            tls.setCaCertificates(QSslCertificate::fromData(c.trusted ? readFile(path("cert.pem")) : QByteArray()));
            QSslConfiguration::setDefaultConfiguration(tls);

            SmtpAccount account;
            account.server = c.host;
            account.port = server.readLine().trimmed().toInt();
            account.secure = c.security == QString("tls");
            account.auth = SmtpAccount::UserAndPassword;
            account.user = "ann";
            account.password = c.password;
            const QxtMailMessage message{ "Änn <ann@example.org>",
                splitMailAddresses(QString("\"Doe, Jo\" <jo@example.org>; ") + c.recipient),
                "Grüße aus den Bergen\r\nBcc: x", "Servus\n.\nÄnn",
                { { "Höhe \"1\".jpg", "image/jpeg", readFile(path("a.jpg")) } } };
            QxtSmtp smtp(account);
            QSignalSpy finished(&smtp, &QxtSmtp::finished);
            smtp.send(message);
            QVERIFY(finished.wait(patienceMs));
            QCOMPARE(finished[0][0].value<QxtSmtp::Result>(), c.result);
            QCOMPARE(QFile::exists(path("mail.json")), c.result == QxtSmtp::Sent);
            if (c.result != QxtSmtp::Sent)
                continue;
            const QJsonDocument mail = QJsonDocument::fromJson(readFile(path("mail.json")));
            QCOMPARE(mail["to"].toArray(), QJsonArray({ "jo@example.org", "bob@example.org" }));
            QCOMPARE(mail["subject"].toString(), QString("Grüße aus den Bergen Bcc: x"));
            QCOMPARE(mail["body"].toString().remove('\r'), message.body);
            QCOMPARE(mail["files"]["Höhe \"1\".jpg"].toString().toLatin1(), readFile(path("a.jpg")).toHex());
        }
    }

    void nothingGoesOutWithoutAServerOrMailProgram()
    {
        QVERIFY(!platform::mailClientAvailable());
        QObject scope;
        QStringList messages;
        whileShown<QMessageBox>(&scope, [&](QMessageBox *message) {
            messages.append(message->text());
            message->accept();
        });
        whileShown<DlgEmail>(&scope, [&](DlgEmail *dialog) {
            dialog->findChild<QCheckBox *>("cbUseClient")->setChecked(messages.size() == 1);
            dialog->findChild<QDialogButtonBox *>()
                ->button(messages.size() < 2 ? QDialogButtonBox::Ok : QDialogButtonBox::Cancel)
                ->click();
        });
        QVERIFY(!DlgEmail().execAndSend({ path("a.jpg") }, "bob@example.org", true));
        QCOMPARE(messages.size(), 2);
        QVERIFY(messages[0].contains("No mail server") && messages[1].contains("No mail program"));
    }

    void mailClientGetsLastingFiles()
    {
        const QString tool = path("bin/xdg-email");
        QVERIFY(writeFile(tool, "#!/bin/sh\nprintf '%s\\n' \"$@\" > \"$0.part\"; mv \"$0.part\" \"$0.log\"\n"));
        QFile::setPermissions(tool, QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", path("bin:").toLocal8Bit() + qgetenv("PATH"));
        const QString old = QDir::tempPath() + "/Lumora_attachments-old", recent = old + "er";
        QVERIFY(QDir().mkdir(old) && QDir().mkdir(recent));
        QCOMPARE(QProcess::execute("touch", { "-d", "2 hours ago", old }), 0);
        QVERIFY(platform::composeMail({ { "--x@y.org" }, {}, {}, "a&b", "c\n", { path("notes.txt") }, { "n.txt" } }));
        QTRY_VERIFY(QFile::exists(tool + ".log"));
        const QByteArrayList arguments = readFile(tool + ".log").split('\n');
        QCOMPARE(arguments.value(3), QByteArray("mailto:--x@y.org?subject=a%26b&body=c%0A"));
        QVERIFY(arguments[2].endsWith("/0/n.txt"));
        QCOMPARE(readFile(arguments[2]), QByteArray("no picture"));
        QDir(QString(arguments[2]).section('/', 0, -3)).removeRecursively();
        // Another message may still be open in the mail program.
        QVERIFY(!QFile::exists(old) && QDir().rmdir(recent));
    }
};

TEST_CLASS(MailTest)
#include "mail_test.moc"
