#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/rename/renamenames.h"

#include "core/pathparts.h"
#include "items/templates/templatefilecache.h"

Q_DECLARE_METATYPE(RenameOptions)

class RenameNamesTest : public QObject {
    Q_OBJECT

    static QString renamed(const QString &names, const RenameOptions &options)
    {
        QVector<RenameEntry> entries;
        for (const QString &path : names.split('|'))
            entries.append({ "/photos/" + folderOfPath(path), fileNameOfPath(path) });
        TemplateFileCache cache;
        return buildNewNames(entries, options, &cache).join('|');
    }

private slots:
    void initTestCase() { testing::startImageLibrary(); }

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
            [](Options o) { o.extension = "png", o.nameCase = NameCase::AllLower; });
        row("first letters", "my holiday (paris).JPG|o'neil.jpg", "My Holiday (Paris).jpg|O'neil.jpg",
            [](Options o) { o.nameCase = NameCase::FirstLettersUpper; });
        row("only an extension", ".jpg", "file.jpg", [](Options) {});
        row("replaces text", "Anna.jpg", "bnnb.jpg", [](Options o) { o.replaced = "a", o.replacement = "b"; });
        row("but not in the extension", "jpg_1.jpg", "pic_1.jpg",
            [](Options o) { o.replaced = "jpg", o.replacement = "pic", o.keepExtension = true; });
        row("by an expression", "IMG_12.jpg|img_3.jpg", "12-IMG.jpg|img_3.jpg",
            [](Options o) { o.replaced = "^(IMG)_(\\d+)", o.replacement = "\\2-\\1", o.regularExpression = true; });
        row("what is left isn't hidden", "1.jpg|1. Anna.jpg", "file.jpg|file. Anna.jpg",
            [](Options o) { o.replaced = "1"; });
        row("plain letters", "Café Müller.jpg", "Cafe Muller.jpg", [](Options o) { o.foldAccents = true; });

        const auto toX = [](Options o) { o.replaced = "^[abc]", o.replacement = "x", o.regularExpression = true; };
        row("equal names", "a.jpg|b.jpg|c.JPG", "x.jpg|x_02.jpg|x_03.JPG", toX);
        row("equal names, all numbered", "a.jpg|b.jpg", "x_01.jpg|x_02.jpg",
            [&](Options o) { toX(o), o.duplicates.alwaysAdded = true; });
        row("a number that another file has", "a.jpg|b.jpg|x_02.jpg", "x.jpg|x_03.jpg|x_02.jpg", toX);
        row("letters", "a.jpg|b.jpg", "x.jpg|x(B).jpg",
            [&](Options o) { toX(o), o.duplicates.useNumbers = false, o.duplicates.suffix = "(#)"; });
        const auto toTrip = [](Options o) { o.nameTemplate = "Trip"; };
        row("one suffix for a shot", "a.CR2|a.JPG|b.JPG|c.CR2|c.JPG",
            "Trip.CR2|Trip.JPG|Trip_02.JPG|Trip_03.CR2|Trip_03.JPG", toTrip);
        row("one number for a shot", "a.JPG|b.JPG|a.CR2|b.CR2", "Pic1.JPG|Pic2.JPG|Pic1.CR2|Pic2.CR2",
            [](Options o) { o.nameTemplate = "Pic#"; });
        row("pictures that shared a sidecar, and another", "a.jpg|a.png|b.tif", "Trip.jpg|Trip.png|Trip_02.tif",
            toTrip);
        row("two of them with one new extension", "a.jpeg|a.jpg", "a_02.jpg|a.jpg",
            [](Options o) { o.extension = "jpg"; });
        row("what the template can't name", "a.jpg|b.jpg", "file.jpg|file_02.jpg",
            [](Options o) { o.nameTemplate = "{EXIF:Date Taken}"; });
        row("or keeps its name", "a.jpg|a.jpg.json|b.jpg", "a.jpg|a.jpg.json|b.jpg",
            [](Options o) { o.nameTemplate = "{EXIF:Date Taken}", o.keepUnnamed = true; });
        row("the photo names what is beside it", "a.wav|a.jpg", "a.jpg-.wav|a.jpg-.jpg",
            [](Options o) { o.nameTemplate = "{Filename With Ext}-"; });
        row("equal names in two folders", "1/a.jpg|2/a.jpg|2/A.jpg", "a.jpg|a.jpg|A.jpg", [](Options) {});
        row("who has the name keeps it", "a.jpg|x.jpg", "x_02.jpg|x.jpg", toX);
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
