// The small programs that no other test starts, each with one real job.
#include "libzov/ops/zovops.h"
#include "tests/support/desktop.h"
#include "tests/support/programhome.h"
#include "tests/support/testing.h"

#include <QImage>
#include <QRegularExpression>
#include <QStandardPaths>

using namespace testing;

// The table in answers_data() feeds answers(), which runs programs without a window; Typebind is
// operated by key presses instead.
class SmallProgramsTest : public QObject {
    Q_OBJECT

    const QTemporaryDir folder;

private slots:
    void initTestCase()
    {
        // Two red pictures and a blue one: "a" and "b" are the one similar pair that zsimilar
        // should find.
        QImage picture(30, 20, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QVERIFY(picture.save(folder.filePath("a.png")) && picture.save(folder.filePath("b.png")));
        picture.fill(Qt::blue);
        QVERIFY(picture.save(folder.filePath("c.png")));
    }

    void answers_data()
    {
        // The name of a row is also the name of the program to start. Arguments are split at
        // spaces, so none may contain one.
        QTest::addColumn<QString>("arguments");
        QTest::addColumn<QByteArray>("input");
        QTest::addColumn<QString>("answer");
        QTest::newRow("zt") << "info a.png" << QByteArray() << "^format: png\n(.*\n)*width: 30\nheight: 20\n";
        // Two by one pixels of three bytes each are the six bytes of input. The time taken varies,
        // so any decimal number will do.
        QTest::newRow("ztime") << "2 1 zovRotate 90" << QByteArray("RGBRGB") << "^\\d+\\.\\d+\n$";
        // Either order of the pair is fine, but the anchors allow a single line and no mention of
        // c.png.
        QTest::newRow("zsimilar") << "1 100 ." << QByteArray() << "^\\S+/[ab]\\.png\t\\S+/[ab]\\.png\n$";
    }

    void answers()
    {
        QFETCH(QString, arguments);
        QFETCH(QByteArray, input);
        QFETCH(QString, answer);
        QProcess program;
        program.setWorkingDirectory(folder.path());
        // Error messages go to the test's own output and stay out of the answer that is compared.
        program.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        program.start(programPath(QTest::currentDataTag()), arguments.split(' '));
        program.write(input);
        // A program that reads its input to the end would wait forever without this.
        program.closeWriteChannel();
        QVERIFY(endsWell(&program));
        const QString output = program.readAllStandardOutput();
        QVERIFY2(output.contains(QRegularExpression(answer)), qPrintable(output));
    }

    void typebindMakesTheProgramTheOpener()
    {
        QProcess program;
        program.start(programPath("Typebind"), QStringList());
        QVERIFY(activeWindowIs("^File association$"));
        press("Home");
        press("space"); // the list has the keyboard, with "bmp" at its top
        press("Return");
        QVERIFY(endsWell(&program));
        const QString choices
            = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/mimeapps.list";
        // The leading line break ties the match to the start of a line; the end is left open for
        // the rest of the entry.
        QVERIFY(readFile(choices).contains("\nimage/bmp=vistoria"));
    }
};

TEST_CLASS(SmallProgramsTest)
#include "smallprograms_test.moc"
