#include "tests/support/testing.h"
#include "tools/rename/renamenames.h"

#include "items/templates/templatefilecache.h"

Q_DECLARE_METATYPE(RenameOptions)

class RenameNamesTest : public QObject {
    Q_OBJECT

    static QString renamed(const QString &names, const RenameOptions &options)
    {
        QVector<RenameEntry> entries;
        for (const QString &name : names.split('|'))
            entries.append({ "/photos/", name });
        TemplateFileCache cache;
        return buildNewNames(entries, options, &cache).join('|');
    }

private slots:
    void buildsNames_data()
    {
        QTest::addColumn<QString>("names");
        QTest::addColumn<RenameOptions>("options");
        QTest::addColumn<QString>("expected");

        const auto row = [](const char *title, const char *names, const char *expected, auto change) {
            RenameOptions options;
            change(options);
            QTest::newRow(title) << names << options << expected;
        };
        using Options = RenameOptions &;
        row("numbers grow beyond their places", "a.jpg|b.jpg|c.jpg", "Trip_98.jpg|Trip_99.jpg|Trip_100.jpg",
            [](Options o) { o.nameTemplate = "Trip_##", o.start = 98; });
        row("a raw file shares its picture's number", "a.jpg|a.raw|b.jpg", "Pic1.jpg|Pic1.raw|Pic2.jpg",
            [](Options o) { o.nameTemplate = "Pic#"; });
        row("or not", "a.jpg|a.raw|b.jpg", "Pic1.jpg|Pic2.raw|Pic3.jpg",
            [](Options o) { o.nameTemplate = "Pic#", o.ignoreExtension = true; });
        row("no name leads into another folder", "a.jpg", "x--y.jpg", [](Options o) { o.nameTemplate = "x:/y"; });
        row("lower case and a new extension", "Photo.JPG|README", "photo.png|readme.png",
            [](Options o) { o.extension = "png", o.caseMode = RenameOptions::AllLower; });
        row("first letters", "my holiday (paris).JPG|o'neil.jpg", "My Holiday (Paris).jpg|O'neil.jpg",
            [](Options o) { o.caseMode = RenameOptions::FirstLettersUpper; });
        row("only an extension", ".jpg", "file.jpg", [](Options) {});
        row("replaces text", "Anna.jpg", "bnnb.jpg", [](Options o) { o.replaced = "a", o.replacement = "b"; });
        row("but not in the extension", "jpg_1.jpg", "pic_1.jpg",
            [](Options o) { o.replaced = "jpg", o.replacement = "pic", o.keepExtension = true; });
        row("by an expression", "IMG_12.jpg|img_3.jpg", "12-IMG.jpg|img_3.jpg",
            [](Options o) { o.replaced = "^(IMG)_(\\d+)", o.replacement = "\\2-\\1", o.regularExpression = true; });
        row("plain letters", "Café Müller.jpg", "Cafe Muller.jpg", [](Options o) { o.foldAccents = true; });

        const auto toX = [](Options o) { o.replaced = "^[abc]", o.replacement = "x", o.regularExpression = true; };
        row("equal names", "a.jpg|b.jpg|c.JPG", "x.jpg|x_02.jpg|x_03.JPG", toX);
        row("equal names, all numbered", "a.jpg|b.jpg", "x_01.jpg|x_02.jpg",
            [&](Options o) { toX(o), o.duplicates.alwaysAdded = true; });
        row("a number that another file has", "a.jpg|b.jpg|x_02.jpg", "x.jpg|x_03.jpg|x_02.jpg", toX);
        row("letters", "a.jpg|b.jpg", "x.jpg|x(B).jpg",
            [&](Options o) { toX(o), o.duplicates.useNumbers = false, o.duplicates.suffix = "(#)"; });
        row("a suffix without a number", "a.jpg|b.jpg", "x.jpg|x.jpg",
            [&](Options o) { toX(o), o.duplicates.suffix = "_copy"; });
    }

    void buildsNames()
    {
        QFETCH(QString, names);
        QFETCH(RenameOptions, options);
        QFETCH(QString, expected);
        QCOMPARE(renamed(names, options), expected);
    }

    void makesATemplateOfAName()
    {
        const struct {
            const char *name, *expected;
            int start;
        } cases[] = {
            { "IMG_0123.jpg", "IMG_####", 123 },
            { "photo 12 final.png", "photo ## final", 12 },
            { "holiday.jpg", "holiday#", 1 },
            { "DSC_0001_edit", "DSC_####_edit", 1 },
        };
        for (const auto &c : cases) {
            int start = -1;
            QCOMPARE(templateFromFileName(c.name, &start), c.expected);
            QCOMPARE(start, c.start);
        }
    }
};

TEST_CLASS(RenameNamesTest)
#include "renamenames_test.moc"
