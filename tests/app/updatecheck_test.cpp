/*
 * Runs the update check against a small HTTP server inside the test, which answers from the files
 * table and counts the requests. Server and check share one thread, so replies arrive only while a
 * test waits in the event loop. init() points the settings to the server's port and forgets the
 * last check, so each test starts as if none had been made. What the user would get is read from
 * the dialogs found below a temporary window.
 */
#include "app/update/updatecheck.h"
#include "app/update/updater.h"
#include "core/appsettings.h"
#include "tests/support/testing.h"

#include <QDesktopServices>
#include <QListWidget>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUrlQuery>

class UpdateCheckTest : public QObject {
    Q_OBJECT

    QTcpServer server;
    QHash<QByteArray, QByteArray> files;
    int requests = 0;
    QUrl openedPage;

    static QSettings &store() { return AppSettings::instance()->settings(); }

    void serve(QTcpSocket *socket)
    {
        connect(socket, &QIODevice::readyRead, this, [this, socket] {
            ++requests;
            // The path is the second word of the request line, as in "GET /update.txt HTTP/1.1".
            const QByteArray path = socket->readAll().split(' ').value(1);
            socket->write(
                (files.contains(path) ? "HTTP/1.0 200 OK\r\n\r\n" : "HTTP/1.0 404 No\r\n\r\n") + files.value(path));
            // The reply gives no length, so the end of the connection is what ends its body.
            socket->disconnectFromHost();
        });
    }

    static QString answerToManualCheck()
    {
        QWidget window;
        (new UpdateCheck(&window))->checkNow();
        if (!QTest::qWaitFor([&] { return window.findChild<QDialog *>() != nullptr; }, testing::patienceMs))
            return "nothing";
        // A message box gives its first line as the answer. Any other dialog is taken for the one
        // that offers the update, whose label holds the new version.
        const auto *box = window.findChild<QMessageBox *>();
        return box ? box->text().section('\n', 0, 0) : window.findChild<QLabel *>("lNewVersion")->text();
    }

public slots:
    // Must be invokable by name for setUrlHandler(), but not a private slot, since Qt Test would
    // run that as a test.
    void onOpenUrl(const QUrl &url) { openedPage = url; }

private slots:
    void initTestCase()
    {
        QVERIFY(server.listen(QHostAddress::LocalHost));
        connect(&server, &QTcpServer::newConnection, this, [this] { serve(server.nextPendingConnection()); });
    }

    void init()
    {
        requests = 0;
        store().remove("Start/lastCheck");
        // The port is chosen by the system in initTestCase(), so the address can't be a constant.
        store().setValue("Addresses/updateServer", QString("http://127.0.0.1:%1/").arg(server.serverPort()));
    }

    void isDueAfterTheInterval()
    {
        // A check is due only when more days than the interval have passed: with frequency 1, one
        // day ago is too soon and two days are enough. Frequency 0 is never due, and a missing
        // date is due at once.
        const QDate today(2025, 6, 30);
        const struct {
            int daysAgo, frequency;
            bool due;
        } cases[] = { { 1, 1, false }, { 2, 1, true }, { 7, 2, false }, { 8, 2, true }, { 31, 3, false },
            { 32, 9, true }, { 999, 0, false } };
        for (const auto &c : cases)
            QCOMPARE(Updater::isDue(today.addDays(-c.daysAgo), c.frequency, today), c.due);
        QVERIFY(Updater::isDue(QDate(), 2, today));
    }

    void manualCheckAlwaysAnswers()
    {
        const char *const current = "Application is up to date.", *const failed = "The update check failed.";
        const struct {
            const char *general, *product, *answer;
        } cases[] = {
            { nullptr, nullptr, failed },
            { "[Other]\nversion=9\n[Vistoria]\nversion=1.8.8.1", nullptr, current },
            { "[Vistoria]\nversion=1.9", nullptr, failed },
            { "[Vistoria]\nversion=1.9", "--\nversion=1.9", current },
            { "[Vistoria]\r\nversion=1.8.10\r\n", "version=1.8.10\r\ndate=1\r\n--\r\nNews", "1.8.10" },
        };
        for (const auto &c : cases) {
            files.clear();
            if (c.general)
                files["/update.txt"] = c.general;
            if (c.product)
                files["/vistoria_update.txt"] = c.product;
            QCOMPARE(answerToManualCheck(), QString(c.answer));
        }
    }

    void withoutServerNothingIsAsked()
    {
        store().remove("Addresses/updateServer");
        QCOMPARE(answerToManualCheck(), QString("No update server is set."));
        QVERIFY(!store().contains("Start/lastCheck"));
    }

    void failureAtStartIsSilent()
    {
        files.clear();
        QWidget window;
        (new UpdateCheck(&window))->checkIfDue();
        // The single request shows that the product's file isn't asked for after the first has
        // failed. The day is stored all the same.
        QTRY_VERIFY(requests == 1 && !window.findChild<Updater *>());
        QVERIFY(!window.findChild<QDialog *>());
        QCOMPARE(store().value("Start/lastCheck").toDate(), QDate::currentDate());
    }

    void serverTextCannotChangeTheDownloadQuery()
    {
        files = { { "/update.txt", "[Vistoria]\nversion=2" },
            { "/vistoria_update.txt", "version=2.0&key=x#\n--\nChangelog 2\nchangelog" } };
        QWidget window;
        (new UpdateCheck(&window))->checkIfDue();
        QTRY_VERIFY(window.findChild<QListWidget *>());
        const auto *list = window.findChild<QListWidget *>();
        QVERIFY(list->item(0)->font().bold() && !list->item(1)->font().bold());

        QDesktopServices::setUrlHandler("https", this, "onOpenUrl");
        window.findChild<QPushButton *>("pbDownload")->click();
        QDesktopServices::unsetUrlHandler("https");
        // Unescaped, the & would add a ninth item named key and the # would end the query.
        const QUrlQuery query(openedPage);
        QCOMPARE(openedPage.path(), QString("/update.php"));
        QCOMPARE(query.queryItems().size(), 8);
        QCOMPARE(query.queryItemValue("nversion", QUrl::FullyDecoded), QString("2.0&key=x#"));
    }
};

TEST_CLASS(UpdateCheckTest)
#include "updatecheck_test.moc"
