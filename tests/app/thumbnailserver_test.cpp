/*
 * Starts the real program hidden and talks to it as a client does, through messages between two
 * windows. Requests go out with send(), which returns the server's verdict, while the picture
 * itself comes back as a message to the client's window and lands in dib. Refused requests come
 * first, so that dib is still known to be empty before the good one.
 */
#include "platform/messagewindow.h"
#include "tests/support/testing.h"

#include <QDataStream>
#include <QProcess>
#include <QtEndian>

using namespace platform;

class ThumbnailServerTest : public QObject {
    Q_OBJECT

    static QByteArray request(const QString &path, quint64 replyWindow, qint32 width, qint32 height)
    {
        QByteArray numbers;
        QDataStream out(&numbers, QIODevice::WriteOnly);
        out.setByteOrder(QDataStream::LittleEndian);
        out << replyWindow << width << height;
        // The block is 512 bytes whatever the path: a longer one is cut, a shorter one padded with
        // zeros.
        return (path.toUtf8() + '\0' + numbers).leftJustified(512, '\0', true);
    }

private slots:
    void answersUntilItIsStopped()
    {
        const QTemporaryDir folder;
        QImage picture(40, 20, QImage::Format_RGB32);
        picture.fill(qRgb(200, 100, 50));
        QVERIFY(picture.save(folder.filePath("a.png")));
        QVERIFY(testing::writeFile(folder.filePath("lumora.ini"), "[Start]\ncheckFreq=0\n"));

        QProcess program;
        program.start(testing::programPath("vistoria"), { "-ini", folder.filePath("lumora.ini"), "/hidden" });
        quint64 server = 0;
        // The inner parentheses hold an assignment, which is repeated until a window is found.
        QTRY_VERIFY((server = findMessageWindow("IrfanView")));

        QByteArray dib;
        const auto client = MessageWindow::create({}, [&dib](quint32, quint64, quint64 dataId, const QByteArray &data) {
            dib = dataId == 0x4D42 ? data : QByteArray();
            return 0;
        });
        const auto send = [&](const QByteArray &data) { return sendMessageData(server, client->id(), 0, data, 30000); };

        QCOMPARE(send(request(folder.filePath("missing.png"), client->id(), 10, 10)), 1);
        // 505 bytes and the zero leave room for only 6 of the 16 bytes of numbers.
        QCOMPARE(send(request(QString(505, 'x'), client->id(), 10, 10)), 1);
        QCOMPARE(send(QByteArray(512, 'x')), 1);
        QCOMPARE(send(request(folder.filePath("a.png"), client->id(), 40000, 40000)), 1);
        QVERIFY(dib.isEmpty());

        QCOMPARE(send(request(folder.filePath("a.png"), client->id(), 10, 10)), -1);
        // 40x20 fitted into 10x10 gives 10x5. A row of 10 pixels takes 30 bytes, padded to 32,
        // after a header of 40.
        QCOMPARE(dib.size(), 40 + 32 * 5);
        QCOMPARE(qFromLittleEndian<qint32>(dib.constData() + 4), 10);
        QCOMPARE(dib.mid(40, 3), QByteArray("\x32\x64\xC8"));

        QCOMPARE(send("stop"), 1);
        QVERIFY(program.waitForFinished(testing::patienceMs));
        QCOMPARE(program.exitCode(), 0);
        QVERIFY(!findMessageWindow("IrfanView"));
    }
};

TEST_CLASS(ThumbnailServerTest)
#include "thumbnailserver_test.moc"
