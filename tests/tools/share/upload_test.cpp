/*
 * Sends files to a small web server on this machine and checks both ends: the links or errors the
 * client reports, and the addresses, form fields and headers the server received. Every test gets
 * a fresh server whose address is written into the settings, and sets the server's answer before
 * the upload that needs it. Results arrive through the event loop, so the tests wait for signals
 * or for a change in the dialog. Pages that would open in a browser are caught in a field instead.
 */
#include "core/appsettings.h"
#include "core/multipartbody.h"
#include "core/settingshelper.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"
#include "tests/support/webserver.h"
#include "tools/share/copytosend.h"
#include "tools/share/dlgupload.h"
#include "tools/share/flickr.h"
#include "tools/share/webuploader.h"

#include <QComboBox>
#include <QDesktopServices>
#include <QGroupBox>
#include <QMessageBox>

using namespace testing;

// Quotes are easier to read this way.
static QByteArray json(QByteArray text)
{
    // Replaces in the function's own copy of the text. An apostrophe inside a value can't be
    // written this way.
    return text.replace('\'', '"');
}

// Against a real server on this machine.
class UploadTest : public QObject {
    Q_OBJECT

    std::unique_ptr<WebServer> server;
    QTemporaryDir folder;
    // The last address given to QDesktopServices, or empty if none was opened since init.
    QUrl openedPage;

    static void setAddress(const QString &key, const QString &value)
    {
        AppSettings::instance()->settings().setValue("Addresses/" + key, value);
    }

    // Gives back the two arguments of done, the thumbnail link before the picture link. After a
    // timeout the list has one entry, "nothing", so it can't be mistaken for a failed upload,
    // which still reports two.
    static QStringList linksFrom(WebUploader &uploader, const QString &path)
    {
        // wait looks for a signal that comes after it was called. So an uploader has to emit done
        // from the event loop, even when it fails early; emitted inside uploadImage, it would end
        // in a timeout here.
        QSignalSpy done(&uploader, &WebUploader::done);
        uploader.uploadImage(path, "ann", "pass \"wörd\"");
        if (!done.wait(patienceMs))
            return { "nothing" };
        return { done[0][0].toString(), done[0][1].toString() };
    }

public slots:
    void onOpenUrl(const QUrl &url) { openedPage = url; }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        QVERIFY(quadrants(400, 200).save(folder.filePath("photo.png")));
        // Plain text under a picture's name: the uploaders have to send the bytes as they are. The
        // quotes test how the name is escaped in the form.
        QVERIFY(writeFile(folder.filePath("a \"b\".jpg"), "__________________ inside"));
        // From here on http and file addresses reach onOpenUrl and not the desktop.
        QDesktopServices::setUrlHandler("http", this, "onOpenUrl");
        QDesktopServices::setUrlHandler("file", this, "onOpenUrl");
    }

    void init()
    {
        // Made first because its address goes into the settings below. Its list of requests starts
        // empty, which failedUploads relies on when it counts them.
        server = std::make_unique<WebServer>();
        for (const char *host :
            { "imgurServer", "imageShackServer", "glowFotoServer", "twitPicServer", "twitgooServer" })
            setAddress(host, server->address());
        setAddress("imgurClientId", "0123");
        setAddress("imageShackKey", "k");
        setAddress("twitPicKey", "k");
        openedPage.clear();
    }

    void eachHost()
    {
        const QString file = folder.filePath("a \"b\".jpg"), content = readFile(file);
        GlowFotoUploader glowFoto;
        ImageShackUploader imageShack;
        TwitPicUploader twitPic;
        TwitgooUploader twitgoo;
        ImgurUploader imgur;
        // links holds the thumbnail and picture links joined by a bar: "t|i" has both, "|i" just
        // the picture. The imageShack answer breaks off early, and then even its complete
        // thumb_link is dropped. form lists the fields in the order they must arrive; quotes are
        // escaped as %22 in the file name but stay as they are in the password.
        const struct {
            WebUploader &uploader;
            QByteArray answer;
            const char *links, *request;
            QStringList form;
        } cases[] = {
            { glowFoto, "<r><thumburl>t</thumburl><imageurl>i</imageurl></r>", "t|i", "/uploadxml.php",
                { "image[a %22b%22.jpg]=" + content, "type=file" } },
            { imageShack, "<thumb_link>t</thumb_link><image_link>i", "|", "/upload_api.php",
                { "fileupload[a %22b%22.jpg]=" + content, "key=k" } },
            { twitPic, "<thumburl>t</thumburl><url>i</url>", "|i", "/1/upload.xml",
                { "media[a %22b%22.jpg]=" + content, "consumer_token=", "consumer_secret=", "oauth_token=",
                    "oauth_secret=", "message=Made by Oldglow", "key=k" } },
            { twitgoo, "<mediaurl>i</mediaurl>", "|i", "/api/upload",
                { "media[a %22b%22.jpg]=" + content, "username=ann", "password=pass \"wörd\"" } },
            { imgur, json("{'success':true,'data':{'link':'i'}}"), "|i", "/3/image",
                { "title=", "description=", "image[a %22b%22.jpg]=" + content } },
        };
        for (const auto &c : cases) {
            server->setAnswer(c.answer);
            QCOMPARE(linksFrom(c.uploader, file).join('|'), QString(c.links));
            QCOMPARE(server->requests().last(), QString("POST ") + c.request);
            QCOMPARE(server->lastForm(), c.form);
        }
        // This is the header of the imgur request, because imgur stands last in the table. A row
        // added after it would break this check.
        QCOMPARE(server->lastAuthorization(), QString("Client-ID 0123"));
    }

    void failedUploads()
    {
        const QStringList nothing = { "", "" };
        ImgurUploader imgur;
        // The answer carries a link although it reports failure, and that link must not be passed
        // on. A single request afterwards shows that the upload isn't repeated.
        server->setAnswer(json("{'success':false,'data':{'error':'too many','link':'x'}}"), 429);
        QCOMPARE(linksFrom(imgur, folder.filePath("photo.png")), nothing);
        QCOMPARE(server->requests().size(), 1);
        GlowFotoUploader glowFoto;
        // A missing file has to be noticed before anything is sent: the count at the end is still
        // 1.
        QCOMPARE(linksFrom(glowFoto, folder.filePath("gone.jpg")), nothing);
        setAddress("glowFotoServer", "");
        QCOMPARE(linksFrom(glowFoto, folder.filePath("photo.png")), nothing);
        QCOMPARE(server->requests().size(), 1);
    }

    void photoService()
    {
        Flickr client(server->address(), "K", "S", nullptr);
        // The signature at the end belongs to this key, secret, frob and permission together, so
        // changing one of them needs a new expected value.
        QCOMPARE(client.authUrl("F", "write").toString(),
            server->address("/services/auth/?api_key=K&frob=F&perms=write&api_sig=732a6ea5b4a575257dad9b27a4d69ec0"));

        // Code 0 means success, so a failed answer must not come out as 0. An err code of 0, a
        // missing err and a reply that is no rsp become -1, while 98 is kept with its message.
        const struct {
            QByteArray answer;
            int code;
            QString message;
        } answers[] = {
            { "<rsp stat='ok'><token>t</token></rsp>", 0, "" },
            { "<rsp stat='fail'><err code='98' msg='Login failed'/></rsp>", 98, "Login failed" },
            { "<rsp stat='fail'><err code='0'/></rsp>", -1, "An error has occurred!!" },
            { "<rsp stat='fail'/>", -1, "An error has occurred!!" },
            { "<html/>", -1, "Sent data are not RSP!" },
        };
        for (const auto &a : answers) {
            const Flickr::Response response = Flickr::checkResponse(a.answer, { { "token", "" } });
            QCOMPARE(response.code, a.code);
            QCOMPARE(response.message, a.message);
            QCOMPARE(response.elements["token"].text, QString(a.code ? "" : "t"));
        }
        QVERIFY(Flickr::checkResponse("", {}).code == -1);
    }

    void logInToThePhotoService()
    {
        Flickr client(server->address(), "K", "S", nullptr);
        QSignalSpy logged(&client, &Flickr::logged), uploaded(&client, &Flickr::uploaded),
            error(&client, &Flickr::error);
        server->setAnswer("<rsp stat='ok'><frob>F</frob></rsp>");
        QObject scope;
        // Registered before getFrob, since the box comes up during the wait below. While it is
        // open the server's answer is changed to the token, which the client asks for once the box
        // is accepted.
        whenShown<QMessageBox>(&scope, [this](QMessageBox *box) {
            server->setAnswer(
                "<rsp stat='ok'><auth><token>T</token><user username='ann' fullname='Ann'/></auth></rsp>");
            box->accept();
        });
        client.getFrob();
        QVERIFY(logged.wait(patienceMs));
        QCOMPARE(logged[0], QVariantList({ "ann", "Ann", "T" }));
        QCOMPARE(openedPage.path(), QString("/services/auth/"));
        QVERIFY(server->requests().last().contains("method=flickr.auth.getToken"));

        server->setAnswer("<rsp stat='ok'><photoid>1</photoid></rsp>");
        client.upload("beach.png", folder.filePath("a \"b\".jpg"));
        QVERIFY(uploaded.wait(patienceMs));
        // The third field, index 2, is left out of the comparison.
        const QStringList form = server->lastForm();
        QCOMPARE(QStringList(form.mid(0, 2) + form.mid(3)).join('|'),
            QString("api_key=K|auth_token=T|photo[beach.png]=__________________ inside"));
        client.upload("gone.png", folder.filePath("gone.png"));
        QVERIFY(error.wait(patienceMs));
    }

    void sentPicturesStandUprightAndTellNothing()
    {
        const QString photo = folder.filePath("tall.jpg");
        // Stored as 400 x 200 with orientation 8, so it is seen as 200 x 400. Fitted into 100 x
        // 100 that makes 50 x 100; unturned it would be 100 x 50.
        QVERIFY(writeJpeg(photo, quadrants(400, 200), 8));
        QTemporaryFile copy;
        QVERIFY(writeCopyToSend(photo, { 100, 100 }, "png", false, copy) == CopyResult::Written);
        Bitmap sent;
        QVERIFY(!sent.load(copy.fileName()));
        QCOMPARE(sent.size(), QSize(50, 100));
        // The pixels are already turned, so an orientation left in the copy would make viewers
        // turn it again.
        QVERIFY(!zovHasMetadataBlock(sent.metadata(), ZOV_BLOCK_EXIF));
    }

    void dialog()
    {
        setAddress("photoServer", server->address());
        DlgUpload dialog(nullptr);
        QObject scope;
        auto *ok = dialog.findChild<QPushButton *>();
        // Found by its text while that is still "Upload", because the same button reads "Cancel"
        // later on.
        for (QPushButton *button : dialog.findChildren<QPushButton *>())
            ok = button->text() == "Upload" ? button : ok;
        server->setAnswer(json("{'success':true,'data':{'link':'file:///etc/passwd'}}"));
        // execFor doesn't return before the dialog is closed. The steps therefore run in this
        // function, which must be registered first and has to close the dialog at its end.
        whenShown<DlgUpload>(&scope, [&](DlgUpload *) {
            auto *link = dialog.findChild<QLineEdit *>("leImageLink");
            auto *open = dialog.findChild<QToolButton *>("tbImageLink");
            dialog.findChild<QGroupBox *>("gbResize")->setChecked(true);
            dialog.findChild<QSpinBox *>("sbWidth")->setValue(100);
            dialog.findChild<QSpinBox *>("sbHeight")->setValue(100);
            ok->click();
            QTRY_COMPARE(ok->text(), QString("Upload"));
            QCOMPARE(link->text(), QString("file:///etc/passwd"));
            open->click();
            // The link is shown as it came, but a file address isn't opened. The handler set in
            // initTestCase would have put it here.
            QVERIFY(openedPage.isEmpty());

            // The next one fails and is cancelled.
            server->setAnswer("{}");
            QString told;
            whenShown<QMessageBox>(&scope, [&](QMessageBox *box) {
                told = box->text();
                box->accept();
            });
            ok->click();
            QTRY_COMPARE(told, QString("Unable to upload image file..."));
            // told is set while the box is still open, so wait until the box is gone before going
            // on with the dialog.
            QTRY_VERIFY(!QApplication::activeModalWidget() || QApplication::activeModalWidget() == &dialog);
            QCOMPARE(ok->text(), QString("Cancel"));
            ok->click();
            QCOMPARE(ok->text(), QString("Upload"));
            dialog.findChild<QLineEdit *>("lePassword")->setText("secret");
            // The photo service wants an account first.
            auto *service = dialog.findChild<QComboBox *>("cbService");
            service->setCurrentIndex(service->count() - 1);
            QVERIFY(service->currentText() == "Flickr" && !ok->isEnabled());
            dialog.reject();
        });
        dialog.execFor(folder.filePath("photo.png"));
        const SettingsHelper helper("WebUpload");
        // The options are stored although the dialog was rejected. The password must not appear
        // there as it was typed.
        QCOMPARE(helper.settings().value("width").toInt(), 100);
        QVERIFY(!helper.settings().value("passw").toString().contains("secret"));
    }
};

TEST_CLASS(UploadTest)
#include "upload_test.moc"
