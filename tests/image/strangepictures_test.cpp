/*
 * Feeds readSvg and isSimplePage with drawings and pages that reach outside themselves or cost too
 * much to show. For links, a drawing is written to a file, read by readSvg and rendered on white,
 * and one pixel tells whether the red content was let in. For excessive input, readSvg has to
 * return nothing and isSimplePage false.
 */
#include "image/strangepictures.h"
#include "tests/support/testing.h"

#include <QBuffer>
#include <QProcess>
#include <QSvgRenderer>

// The link claims PNG whatever the data is; the tests also put BMP, JPG and SVG into it.
static QByteArray inLink(const QByteArray &data)
{
    return "data:image/png;base64," + data.toBase64();
}

class StrangePicturesTest : public QObject {
    Q_OBJECT

    static QByteArray drawing(const QByteArray &content, const QByteArray &before = {})
    {
        return before
            + "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='2' height='2'>"
            + content + "</svg>";
    }

private slots:
    void onlyLinksIntoTheDrawingStay()
    {
        const QTemporaryDir folder;
        const QByteArray path = folder.filePath("a.svg").toUtf8(), neighbour = folder.filePath("red.png").toUtf8();
        QImage red(2, 2, QImage::Format_RGB32);
        red.fill(Qt::red);
        QVERIFY(red.save(neighbour));
        // At three bytes a pixel this is about 300 MB, though the JPG in the link is far smaller.
        QImage large(10001, 10001, QImage::Format_RGB888); // whose pixels Qt would take all into memory
        large.fill(Qt::red);
        const auto coded = [](const QImage &picture, const char *format) {
            QBuffer buffer;
            picture.save(&buffer, format, 100);
            return buffer.data();
        };
        QVERIFY(testing::writeFile(folder.filePath("red.css"), "rect { fill: red }"));
        const auto image
            = [](const QByteArray &link) { return "<image width='2' height='2' xlink:href='" + link + "'/>"; };
        // A plain rect is black, so it turns red only if a style sheet is applied.
        const QByteArray rect = "<rect width='2' height='2'/>", redRect = "<rect width='2' height='2' fill='red'/>";
        // The links refused lead to a neighbouring file directly, as a file URL, through an
        // entity, from a drawing inside a data link or as a style sheet. The last drawing links to
        // itself.
        const std::pair<QByteArray, bool> cases[] = {
            { drawing("<defs><g id='a'>" + redRect + "</g></defs><use xlink:href='#a'/>"), true },
            { drawing("<style><![CDATA[rect { fill: red }]]></style>" + rect), true },
            { drawing(image(inLink(testing::readFile(neighbour)))), true },
            { drawing(image(inLink(coded(red, "BMP")))), true },
            { drawing(image(inLink(coded(large, "JPG")))), true },
            { drawing(image(neighbour)), false },
            { drawing(image("file://" + neighbour)), false },
            { drawing(image("&link;"), "<!DOCTYPE svg [<!ENTITY link '" + neighbour + "'>]>"), false },
            { drawing(image(inLink(drawing(image(neighbour))))), false },
            { drawing(rect, "<?xml-stylesheet type='text/css' href='" + folder.filePath("red.css").toUtf8() + "'?>"),
                false },
            { drawing(image(path)), false },
        };
        for (const auto &[text, showsRed] : cases) {
            QVERIFY(testing::writeFile(path, text));
            QSvgRenderer renderer(readSvg(path));
            // A refused link must not cost the whole drawing, which still has to be valid.
            QVERIFY2(renderer.isValid(), text);
            QImage shown(2, 2, QImage::Format_RGB32);
            shown.fill(Qt::white);
            QPainter painter(&shown);
            renderer.render(&painter);
            const QColor color = shown.pixelColor(0, 0);
            QVERIFY2((color.red() > 250 && color.green() < 5) == showsRed, text.left(500));
        }
    }

    void whatWouldTakeAllMemoryIsRefused()
    {
        const QTemporaryDir folder;
        const QString path = folder.filePath("a.svgz");
        // Groups nested 100000 deep, as plain text despite the suffix.
        QVERIFY(testing::writeFile(
            path, drawing(QByteArray("<g>").repeated(100000) + QByteArray("</g>").repeated(100000))));
        QVERIFY(readSvg(path).isEmpty());
        // 200 MB of zeros shrink to a small file. The path is handed over as $0, so the shell does
        // not parse it.
        QCOMPARE(QProcess::execute("sh", { "-c", "head -c 200M /dev/zero | gzip -1 > \"$0\"", path }), 0);
        QVERIFY(readSvg(path).isEmpty());
        // Opening a pipe that nobody writes to would wait without end.
        QCOMPARE(QProcess::execute("mkfifo", { folder.filePath("b.svg") }), 0);
        QVERIFY(readSvg(folder.filePath("b.svg")).isEmpty());
    }

    void pagesThatWouldFreezeTheWindowAreRefused()
    {
        // Depth counts, not length: 30 open tables are 480 characters and refused, while the last
        // row has 450000 and passes, as each p closes the one before. The limit for tables lies
        // between 8 and 30, for div between 1000 and 100000.
        const struct {
            const char *part;
            int times;
            bool isSimple;
        } cases[] = {
            { "<table><tr><td>x", 8, true },
            { "<table><tr><td>x", 30, false },
            { "<table><tr><td>x</table>", 1000, true },
            { "<div>x", 1000, true },
            { "<div>x", 100000, false },
            { "<p>x<br>y", 50000, true },
        };
        for (const auto &c : cases)
            QVERIFY2(isSimplePage(QString(c.part).repeated(c.times)) == c.isSimple, c.part);
    }
};

TEST_CLASS(StrangePicturesTest)
#include "strangepictures_test.moc"
