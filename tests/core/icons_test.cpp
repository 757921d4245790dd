/*
 * Checks that the pictures named in the sources exist in both themes, and that an icon changes its
 * colour with the theme. The names are collected by searching the source files, so a new picture
 * is covered without touching the test. useIconTheme() acts on the whole program, hence each test
 * selects its theme before it looks.
 */
#include "core/icons.h"
#include "tests/support/testing.h"

#include <QDirIterator>
#include <QRegularExpression>

class IconsTest : public QObject {
    Q_OBJECT

    // Whole names only: those that are put together at run time end in "%1" or in nothing.
    static QStringList namesInSources()
    {
        // No raw string: moc stumbles over the quotes in one.
        const QRegularExpression picture(
            "(?:ICONS:|:/lumora/Resources/|namedIcon\\(\")([\\w/@-]+\\.png)|\"(cmd_\\w+\\.png)\"");
        const QDir root(testing::dataPath(".."));
        QStringList names;
        for (const QString &folder : root.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
            // The tests have to stay out, if only for the "nothing.png" below, which is meant to
            // be missing.
            if (folder == "build" || folder == "tests")
                continue;
            QDirIterator files(
                root.filePath(folder), { "*.cpp", "*.ui", "*.qss" }, QDir::Files, QDirIterator::Subdirectories);
            while (files.hasNext()) {
                for (auto matches = picture.globalMatch(testing::readFile(files.next())); matches.hasNext();) {
                    const QRegularExpressionMatch match = matches.next();
                    // One of the two groups matches and the other is empty, so joining them gives
                    // the name.
                    names.append(match.captured(1) + match.captured(2));
                }
            }
        }
        names.removeDuplicates();
        return names;
    }

    static int inkOf(const QIcon &icon)
    {
        // Goes through the pixels row by row and returns the grey value, 0 to 255, of the first
        // that is nearly opaque, or -1 if there is none. At a width of 16, i = 17 is the pixel at
        // 1, 1.
        const QImage image = icon.pixmap(16).toImage();
        for (int i = 0; i < image.width() * image.height(); ++i) {
            if (const QRgb pixel = image.pixel(i % image.width(), i / image.width()); qAlpha(pixel) > 200)
                return qGray(pixel);
        }
        return -1;
    }

private slots:
    void everyPictureThatIsAskedForExists()
    {
        const QStringList names = namesInSources();
        // With a wrong folder or pattern the list would be empty and the loop below would pass
        // unnoticed.
        QVERIFY(!names.isEmpty());
        for (const bool dark : { false, true }) {
            useIconTheme(dark);
            QStringList missing;
            for (const QString &name : names) {
                if (QImage(":/lumora/Resources/" + name).isNull())
                    missing.append(name);
            }
            QVERIFY2(missing.isEmpty(), qPrintable(missing.join(' ')));
        }
    }

    void iconsFollowTheTheme()
    {
        useIconTheme(false);
        const QIcon icon = namedIcon("cmd_save.png");
        QCOMPARE(icon.pixmap(48).size(), QSize(48, 48));
        QVERIFY(inkOf(icon) >= 0 && inkOf(icon) < 80);
        useIconTheme(true);
        // The same icon object as before: icons already handed out must follow, not just new ones.
        QVERIFY(inkOf(icon) > 180);
        QVERIFY(namedIcon("nothing.png").isNull());
    }
};

TEST_CLASS(IconsTest)
#include "icons_test.moc"
