#include "tests/support/testing.h"
#include "views/picture/myview.h"

#include <QTextBrowser>

class WebPageTest : public QObject {
    Q_OBJECT

private slots:
    void aPageShowsThePicturesOfItsFolderAlone()
    {
        const QTemporaryDir folder;
        QImage picture(3, 3, QImage::Format_RGB32);
        picture.fill(Qt::red);
        for (const char *name : { "page/my own.png", "page/files/own.png", "outside.png" }) {
            QVERIFY(QDir(folder.path()).mkpath(QFileInfo(name).path()) && picture.save(folder.filePath(name)));
        }
        QVERIFY(QFile::link(folder.filePath("outside.png"), folder.filePath("page/link.png")));
        QVERIFY(testing::writeFile(
            folder.filePath("page/drawing.svg"), "<svg xmlns='http://www.w3.org/2000/svg' width='3' height='3'/>"));
        QVERIFY(testing::writeFile(folder.filePath("page/a.html"), "<p>text</p>"));

        MyView view;
        QVERIFY(view.set(folder.filePath("page/a.html"), false, true));
        auto *page = view.findChild<QTextBrowser *>();
        QCOMPARE(page->toPlainText(), "text");
        const std::pair<QString, bool> links[] = { { "my%20own.png", true }, { "files/own.png", true },
            { "file://" + folder.filePath("page/files/own.png"), true }, { "../outside.png", false },
            { "link.png", false }, { "drawing.svg", false }, { "/dev/zero", false }, { "missing.png", false } };
        for (const auto &[link, shown] : links) {
            const QVariant loaded = page->loadResource(QTextDocument::ImageResource, QUrl(link));
            QVERIFY2(
                !loaded.value<QImage>().isNull() && (loaded.value<QImage>().width() == 3) == shown, qPrintable(link));
        }
    }
};

TEST_CLASS(WebPageTest)
#include "webpage_test.moc"
