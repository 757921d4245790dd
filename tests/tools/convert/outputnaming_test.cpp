/*
 * Checks which path OutputNaming gives each input and what it decides when a file is in the way.
 * Nothing is converted: one-byte files stand for inputs and for earlier results, and only their
 * names and presence count. Each call of results() or nameAll() is a complete run with a new
 * OutputNaming that is asked for the inputs in order, so calling results() again after make()
 * shows what a repeated run does. init() gives each test and each data row a new folder and new
 * settings, while files made within a test stay for its later steps.
 */
#include "core/filenames.h"
#include "core/pathparts.h"
#include "image/zovfileinfo.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/convert/engine/outputnaming.h"

#include <QDir>

using namespace testing;
using Name = OutputNaming::Name;

// Paths are given below a folder of the test's own.
class OutputNamingTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> home;
    ConvertSettings settings;
    // What the callback was asked about, relative to the test's folder. It grows over several runs
    // until it is cleared.
    QStringList questions;
    // The answer to each question. init() doesn't reset it, so a test that uses
    // ConvertSettings::Ask sets it first.
    int reply = OutputNaming::No;
    // Serves as the file info of every input, because the one-byte files can't be read as
    // pictures.
    ZovFileInfo info;

    // at("") is the folder with its closing slash, and its length is what other methods cut off to
    // get short paths.
    QString at(const QString &path) const { return home->path() + '/' + path; }

    bool make(const QStringList &files)
    {
        return std::all_of(files.begin(), files.end(), [&](const QString &file) { return writeFile(at(file), "x"); });
    }

    // Replaces the list but not the files: inputs of an earlier call stay on the disk and can
    // still occupy a name.
    void setInputs(const QStringList &inputs)
    {
        settings.inputs.clear();
        for (const QString &input : inputs)
            settings.inputs.append(at(input));
        QVERIFY(make(inputs));
    }

    QList<Name> nameAll(bool holdsAllPages = false)
    {
        // Lives for one run, as "Yes to all" and the names already given out must hold for all
        // inputs of that run but not for the next one.
        OutputNaming naming(settings, [&](const QString &path) {
            questions.append(path.mid(at("").size()));
            return reply;
        });
        const int format = settings.format < 0 ? zovGetFormatIndexByName("jpeg") : settings.format;
        QList<Name> names;
        for (int i = 0; i < settings.inputs.size(); ++i)
            names.append(naming.outputFileName({ i, info, info, format, holdsAllPages }));
        return names;
    }

    // A path, or "skipped" and so on.
    QStringList results(bool holdsAllPages = false)
    {
        QStringList texts;
        const QList<Name> names = nameAll(holdsAllPages);
        for (const Name &name : names) {
            const bool named = name.kind == Name::New || name.kind == Name::Overwrites;
            // Indexed by the kind, so the order must follow the enumerators of Name. An
            // overwritten file reads "!o/a.jpg", a new one just "o/a.jpg"; the other kinds have no
            // path to show.
            const QString kind = QStringList{ "", "!", "skipped", "read-only", "cancelled" }.value(name.kind);
            texts.append(kind + (named ? name.path.mid(at("").size()) : QString()));
        }
        return texts;
    }

private slots:
    // init() looks up formats by name, so the library has to be running before the first test.
    void initTestCase() { startImageLibrary(); }

    void init()
    {
        // Replacing the object also deletes the previous folder with its files, so no row finds
        // the results of another.
        home = std::make_unique<QTemporaryDir>();
        settings = ConvertSettings();
        settings.format = zovGetFormatIndexByName("jpeg");
        questions.clear();
        info.setPlainImage(40, 30, settings.format, ZOV_HOLDS_NO_MORE);
    }

    void folders_data()
    {
        QTest::addColumn<QString>("folder");
        QTest::addColumn<bool>("keepFolder");
        QTest::addColumn<bool>("keepParentFolder");
        QTest::addColumn<QStringList>("inputs");
        QTest::addColumn<QStringList>("expected");

        const QStringList two = { "p/x/1.png", "p/y/2.png" };
        // A folder without "@" is relative to the input's own folder. The "@" becomes the test's
        // folder in folders(), because that path isn't known until init() has run.
        QTest::newRow("source") << "" << false << false << two << QStringList{ "p/x/1.jpg", "p/y/2.jpg" };
        QTest::newRow("subfolder") << "out" << false << false << two << QStringList{ "p/x/out/1.jpg", "p/y/out/2.jpg" };
        QTest::newRow("one folder") << "@conv" << false << false << two << QStringList{ "conv/1.jpg", "conv/2.jpg" };
        // A relative path of more than one level is resolved once, against the first input, so
        // p/y/2.png also goes below p/x.
        QTest::newRow("from the first input")
            << "a/b" << false << false << two << QStringList{ "p/x/a/b/1.jpg", "p/x/a/b/2.jpg" };
        // The folder that the inputs have in common is p, and what lies below it, x and y, is
        // kept. With the parent folder, p itself is added in front.
        QTest::newRow("structure") << "@conv" << true << false << two << QStringList{ "conv/x/1.jpg", "conv/y/2.jpg" };
        QTest::newRow("and parent") << "@conv" << true << true << two
                                    << QStringList{ "conv/p/x/1.jpg", "conv/p/y/2.jpg" };
        // A relative folder goes into the common folder p here, with x and y recreated below it.
        QTest::newRow("structure inside")
            << "out" << true << false << two << QStringList{ "p/out/x/1.jpg", "p/out/y/2.jpg" };
        // With a single input the common folder is its own, so there is nothing left to keep
        // unless the parent folder is wanted too.
        QTest::newRow("one input") << "@conv" << true << false << QStringList(two.first())
                                   << QStringList{ "conv/1.jpg" };
        QTest::newRow("one input with its folder")
            << "@conv" << true << true << QStringList(two.first()) << QStringList{ "conv/x/1.jpg" };
    }
    void folders()
    {
        QFETCH(QString, folder);
        QFETCH(QStringList, inputs);
        settings.folder = folder.replace("@", at(""));
        QFETCH(bool, keepFolder);
        settings.keepFolder = keepFolder;
        QFETCH(bool, keepParentFolder);
        settings.keepParentFolder = keepParentFolder;
        setInputs(inputs);
        QTEST(results(), "expected");
    }

    void eachScreenHasItsExtension()
    {
        // This format has a separate extension for each screen, and the size in info decides which
        // one is used.
        const struct {
            int width, height;
            const char *extension;
        } cases[] = { { 320, 200, "pi1" }, { 640, 200, "pi2" }, { 640, 400, "pi3" }, { 320, 480, "pi4" },
            { 640, 480, "pi5" }, { 1280, 960, "pi6" } };
        settings.format = zovGetFormatIndexByName("degas");
        setInputs({ "a.png" });
        for (const auto &c : cases) {
            // The source is declared as PNG; only its size differs between the cases.
            info.setPlainImage(c.width, c.height, zovGetFormatIndexByName("png"), ZOV_HOLDS_NO_MORE);
            QCOMPARE(results(), QStringList(QString("a.") + c.extension));
        }
    }

    void templates_data()
    {
        QTest::addColumn<QString>("pattern");
        QTest::addColumn<int>("nameCase");
        QTest::addColumn<QStringList>("expected");

        QTest::newRow("none") << "" << 0 << QStringList{ "a/the_old-house.jpg", "b/IMG 2.jpg" };
        // The counter starts at startIndex, 7, is padded to the two places of "##" and runs on
        // across folders. "$$$" ignores startIndex and begins at 001 in each folder.
        QTest::newRow("counter") << "{Filename}_##" << 0 << QStringList{ "a/the_old-house_07.jpg", "b/IMG 2_08.jpg" };
        QTest::newRow("number in each folder") << "x_$$$" << 0 << QStringList{ "a/x_001.jpg", "b/x_001.jpg" };
        // A slash typed in the pattern makes a subfolder, unlike one that comes from a value, as
        // in the {Directory} row.
        QTest::newRow("subfolder") << "s/{Filename}" << 0 << QStringList{ "a/s/the_old-house.jpg", "b/s/IMG 2.jpg" };
        QTest::newRow("unsafe letters") << "a:b\\c" << 0 << QStringList{ "a/a-b-c.jpg", "b/a-b-c.jpg" };
        // The value contains the path of the temporary folder, which can't be written down here.
        // The empty list tells templates() to make its own check.
        QTest::newRow("a value's slashes") << "{Directory}" << 0 << QStringList{};
        // The comment is set to "..", which as a folder name would lead out of the output folder;
        // its dots become dashes.
        QTest::newRow("caption with a way out") << "{Comment}/x" << 0 << QStringList{ "a/--/x.jpg", "b/--/x.jpg" };
        // If the pattern yields no text at all, the input's name is used.
        QTest::newRow("empty value") << "{IPTC:Caption}" << 0 << QStringList{ "a/the_old-house.jpg", "b/IMG 2.jpg" };
        // The numbers are cast to NameCase. Only the file name changes, not the folder before it.
        QTest::newRow("lower") << "" << 1 << QStringList{ "a/the_old-house.jpg", "b/img 2.jpg" };
        QTest::newRow("upper") << "" << 2 << QStringList{ "a/THE_OLD-HOUSE.JPG", "b/IMG 2.JPG" };
        QTest::newRow("upper extension") << "" << 6 << QStringList{ "a/the_old-house.JPG", "b/IMG 2.JPG" };
        // A letter after an underscore or at the start becomes a capital, one after a hyphen
        // doesn't, and the rest is made lower: "IMG 2" gives "Img 2".
        QTest::newRow("capitals") << "" << 7 << QStringList{ "a/The_Old-house.jpg", "b/Img 2.jpg" };
    }
    void templates()
    {
        QFETCH(QStringList, expected);
        QFETCH(QString, pattern);
        settings.filename = pattern;
        QFETCH(int, nameCase);
        settings.nameCase = NameCase(nameCase);
        settings.startIndex = 7;
        info.info.comment = zovStrDup("..");
        setInputs({ "a/the_old-house.png", "b/IMG 2.png" });
        const QStringList names = results();
        if (expected.isEmpty()) {
            // Flattened, and so in the input's own folder.
            QVERIFY2(names.first().startsWith("a/-") && names.first().count('/') == 1, qPrintable(names.first()));
            return;
        }
        QCOMPARE(names, expected);
    }

    void extensions()
    {
        setInputs({ "a.JPEG", "b.JPG" });
        settings.folder = "out";
        settings.filename = "{Filename}";
        // Keeps the spelling of the input's extension only while the output has the input's
        // format. Once PNG is chosen, "a.JPEG" becomes "a.png".
        settings.keepExtension = true;
        QCOMPARE(results(), QStringList({ "out/a.JPEG", "out/b.JPG" }));
        settings.format = zovGetFormatIndexByName("png");
        QCOMPARE(results(), QStringList({ "out/a.png", "out/b.png" }));
    }

    // "IMG_1.JPG" and "a.jpeg" are what the user wants replaced, not accompanied by "IMG_1.jpg" and "a.jpg".
    void theOriginalIsFoundByEachOfItsNames()
    {
        // The result is the path as it lies on the disk, so that the original is really hit. If
        // the settings ask for other capitals, newCase holds the file name it should get;
        // otherwise it is empty.
        const struct {
            const char *input, *format;
            NameCase nameCase;
            const char *result, *newCase;
        } cases[] = {
            { "IMG_1.JPG", "jpeg", NameCase::Unchanged, "IMG_1.JPG", "" },
            { "IMG_1.JPG", "jpeg", NameCase::ExtensionLower, "IMG_1.JPG", "IMG_1.jpg" },
            { "IMG_1.JPG", "jpeg", NameCase::AllLower, "IMG_1.JPG", "img_1.jpg" },
            { "a.jpeg", "jpeg", NameCase::Unchanged, "a.jpeg", "" },
            { "a.jpeg", "jpeg", NameCase::ExtensionUpper, "a.jpeg", "a.JPEG" },
            { "t.tiff", "tiff", NameCase::Unchanged, "t.tiff", "" },
            { "h.heif", "heic", NameCase::Unchanged, "h.heif", "" },
            { "c.HIF", "heic", NameCase::Unchanged, "c.HIF", "" },
            // This one says how large the picture is.
            { "s.pi3", "degas", NameCase::Unchanged, "s.pi1", "" },
        };
        for (const auto &c : cases) {
            settings.format = zovGetFormatIndexByName(c.format);
            settings.nameCase = c.nameCase;
            settings.overwrite = ConvertSettings::Replace;
            // 320 x 200 calls for "pi1", so s.pi3 isn't the name of its own result and s.pi1 is
            // new.
            info.setPlainImage(320, 200, settings.format, ZOV_HOLDS_NO_MORE);
            setInputs({ c.input });
            const Name name = nameAll().first();
            QCOMPARE(name.path, at(c.result));
            QCOMPARE(name.newCase, QString(c.newCase));
            settings.overwrite = ConvertSettings::Skip;
            // A second run on the same input: wherever the original was found before, it now
            // counts as an existing result. Only s.pi1 doesn't exist, because naming creates no
            // file.
            QCOMPARE(results().first(), QString(c.result).endsWith("pi1") ? "s.pi1" : "skipped");
        }
        // Nobody who wants PDF files means that they replace his drawings.
        settings.overwrite = ConvertSettings::Replace;
        settings.format = zovGetFormatIndexByName("pdf");
        info.setPlainImage(40, 30, settings.format, ZOV_HOLDS_NO_MORE | ZOV_HOLDS_DOCUMENT);
        // Although info describes a PDF document, the "ai" ending isn't taken as another name for
        // PDF. The result is new until a.pdf itself exists.
        setInputs({ "a.ai" });
        QCOMPARE(results(), QStringList("a.pdf"));
        QVERIFY(make({ "a.pdf" }));
        QCOMPARE(results(), QStringList("!a.pdf"));
    }

    // On a memory card they are one file, so the result must not lie beside the other one.
    void namesThatDifferByCase()
    {
        // The three inputs meet different files. For "a" only A.JPG exists, so the input's
        // extension is added to the name. For "b" the exact b.jpg is there and is the one that
        // counts. For "c" an earlier run has already moved aside to c_png.jpg, which is found
        // again.
        const struct {
            int overwrite, answer;
            QStringList results, questions;
        } cases[] = {
            { ConvertSettings::Replace, 0, { "o/a_png.jpg", "!o/b.jpg", "!o/c_png.jpg" }, {} },
            { ConvertSettings::Skip, 0, { "o/a_png.jpg", "skipped", "skipped" }, {} },
            { ConvertSettings::Rename, 0, { "o/a_png.jpg", "o/b_1.jpg", "o/c_png_1.jpg" }, {} },
            { ConvertSettings::Ask, OutputNaming::Yes, { "o/a_png.jpg", "!o/b.jpg", "!o/c_png.jpg" },
                { "o/b.jpg", "o/c_png.jpg" } },
            { ConvertSettings::Ask, OutputNaming::YesToAll, { "o/a_png.jpg", "!o/b.jpg", "!o/c_png.jpg" },
                { "o/b.jpg" } },
        };
        settings.folder = at("o");
        setInputs({ "a.png", "b.png", "c.png" });
        // Made once for all cases, which is possible because naming leaves the disk as it is.
        QVERIFY(make({ "o/A.JPG", "o/B.JPG", "o/b.jpg", "o/C.JPG", "o/c_png.jpg" }));
        for (const auto &c : cases) {
            settings.overwrite = c.overwrite;
            reply = c.answer;
            questions.clear();
            QCOMPARE(results(), c.results);
            QCOMPARE(questions, c.questions);
        }
    }

    // A copy, or the result of a run with "Preserve extension".
    void whatHasTheEndingOfItsInputIsFoundAgain()
    {
        settings.folder = at("o");
        setInputs({ "a.JPG", "b.JPG" });
        // The names wanted are a.jpg and b.jpg, but files with the input's own ending, "JPG", are
        // recognised as their results.
        QVERIFY(make({ "o/a.JPG", "o/b.JPG" }));
        settings.overwrite = ConvertSettings::Skip;
        QCOMPARE(results(), QStringList({ "skipped", "skipped" }));
        settings.overwrite = ConvertSettings::Ask;
        reply = OutputNaming::YesToAll;
        QCOMPARE(results(), QStringList({ "!o/a.JPG", "!o/b.JPG" }));
        // One question for two files, as the first answer covers the second. The runs with Skip
        // before it asked nothing.
        QCOMPARE(questions, QStringList("o/a.JPG"));

        settings.overwrite = ConvertSettings::Skip;
        settings.nameCase = NameCase::AllUpper;
        QCOMPARE(results(), QStringList({ "skipped", "skipped" }));
        settings.nameCase = NameCase::Unchanged;
        // Now the capitals differ the other way round: o/a.JPG is still taken for the result of
        // a.jpg.
        setInputs({ "a.jpg" });
        QCOMPARE(results(), QStringList("skipped"));

        // What was named when other capitals were wanted, but no camera's JPEG
        settings.nameCase = NameCase::AllLower;
        // Lower case asks for c.jpg and d.jpg. C.jpg passes for an earlier result, whereas D.JPG,
        // with its ending in capitals, doesn't, so D.dng gets a name with its own extension.
        setInputs({ "C.dng", "D.dng" });
        QVERIFY(make({ "o/C.jpg", "o/D.JPG" }));
        QCOMPARE(results(), QStringList({ "skipped", "o/d_dng.jpg" }));
        settings.nameCase = NameCase::Unchanged;
        setInputs({ "E.dng", "F.dng" });
        QVERIFY(make({ "o/e.jpg", "o/f.jpg" }));
        QCOMPARE(results(), QStringList({ "skipped", "skipped" }));
        // Who has said "Yes to all" sees no other question.
        settings.overwrite = ConvertSettings::Ask;
        // The one question is about o/e.jpg. For F a second one would be needed, so o/f.jpg is
        // left alone and a separate name is used.
        QCOMPARE(results(), QStringList({ "!o/e.jpg", "o/F_dng.jpg" }));
    }

    // "Select all" takes both. Each further run finds what the first has made.
    void rawPhotosBesideTheirJpegs()
    {
        setInputs({ "a.dng", "a.jpg", "b.jpg", "b.dng" });
        settings.overwrite = ConvertSettings::Replace;
        // Each JPEG may replace itself. The raw photo must avoid that name even if it comes first,
        // as a.dng does, because a.jpg is an input still to be read.
        QCOMPARE(results(), QStringList({ "a_dng.jpg", "!a.jpg", "!b.jpg", "b_dng.jpg" }));
        settings.overwrite = ConvertSettings::Skip;
        // Here the JPEG beside a raw photo counts as its result, so a.dng is skipped even though
        // a_dng.jpg doesn't exist yet.
        QCOMPARE(results(), QStringList({ "skipped", "skipped", "skipped", "skipped" }));
        QVERIFY(make({ "a_dng.jpg" }));
        settings.overwrite = ConvertSettings::Replace;
        QCOMPARE(results(), QStringList({ "!a_dng.jpg", "!a.jpg", "!b.jpg", "b_dng.jpg" }));

        settings.folder = "out";
        // In another folder no input is in the way, so the first of each pair gets the plain name:
        // a.dng before a.jpg, but b.jpg before b.dng.
        const QStringList apart{ "out/a.jpg", "out/a_jpg.jpg", "out/b.jpg", "out/b_dng.jpg" };
        QCOMPARE(results(), apart);
        QVERIFY(make(apart));
        QCOMPARE(results().join(' '), '!' + apart.join(" !"));
        settings.overwrite = ConvertSettings::Skip;
        QCOMPARE(results(), QStringList({ "skipped", "skipped", "skipped", "skipped" }));

        // Once it has also been made by a run that skips, a third one doesn't pass for it.
        QVERIFY(make({ "out/b_1.jpg" }));
        setInputs({ "b.jpg", "b.dng", "b.tif" });
        // b.jpg and b.dng have their results. b.tif doesn't claim b_1.jpg as its own, and since
        // that name is occupied it gets b_2.jpg.
        QCOMPARE(results(), QStringList({ "skipped", "skipped", "out/b_2.jpg" }));

        // With what an earlier run has made beside them
        setInputs({ "c.jpg", "c.nef", "c_nef.jpg" });
        // c.nef would become c_nef.jpg, but that is the name the third input needs, so it gets a
        // number instead.
        const QStringList all{ "out/c.jpg", "out/c_1.jpg", "out/c_nef.jpg" };
        QCOMPARE(results(), all);
        QVERIFY(make(all));
        QCOMPARE(results(), QStringList({ "skipped", "skipped", "skipped" }));
    }

    void existingFiles_data()
    {
        QTest::addColumn<int>("overwrite");
        QTest::addColumn<int>("answer");
        QTest::addColumn<QStringList>("expected");
        QTest::addColumn<int>("questions");

        const int ask = ConvertSettings::Ask;
        QTest::newRow("replace") << int(ConvertSettings::Replace) << 0 << QStringList{ "!o/a.jpg", "!o/b.jpg" } << 0;
        QTest::newRow("skip") << int(ConvertSettings::Skip) << 0 << QStringList{ "skipped", "skipped" } << 0;
        // a_1.jpg exists as well, so "a" moves on to 2 while "b" can have 1.
        QTest::newRow("rename") << int(ConvertSettings::Rename) << 0 << QStringList{ "o/a_2.jpg", "o/b_1.jpg" } << 0;
        QTest::newRow("yes") << ask << int(OutputNaming::Yes) << QStringList{ "!o/a.jpg", "!o/b.jpg" } << 2;
        QTest::newRow("all") << ask << int(OutputNaming::YesToAll) << QStringList{ "!o/a.jpg", "!o/b.jpg" } << 1;
        QTest::newRow("no") << ask << int(OutputNaming::No) << QStringList{ "skipped", "skipped" } << 2;
        QTest::newRow("another") << ask << int(OutputNaming::AnotherName) << QStringList{ "o/a_2.jpg", "o/b_1.jpg" }
                                 << 2;
        // nameAll() doesn't stop at a cancelled name, so the question comes for each of the two
        // inputs.
        QTest::newRow("cancel") << ask << int(OutputNaming::Cancel) << QStringList{ "cancelled", "cancelled" } << 2;
    }
    void existingFiles()
    {
        QFETCH(int, overwrite);
        settings.overwrite = overwrite;
        QFETCH(int, answer);
        reply = answer;
        settings.folder = at("o");
        setInputs({ "a.png", "b.png" });
        QVERIFY(make({ "o/a.jpg", "o/a_1.jpg", "o/b.jpg" }));
        QTEST(results(), "expected");
        QTEST(questions.size(), "questions");
    }

    // Inputs of one name are as good as the pages of a file.
    void skippingGoesOnWhereARunHasEnded()
    {
        settings.overwrite = ConvertSettings::Skip;
        setInputs({ "a.png", "a.bmp", "a.gif" });
        // None of the results exists yet, so the names that clash within the run are numbered.
        QCOMPARE(results(), QStringList({ "a.jpg", "a_1.jpg", "a_2.jpg" }));
        QVERIFY(make({ "a.jpg", "a_1.jpg" }));
        // Existing files are matched by position: a.jpg to the first input, a_1.jpg to the second.
        // The third goes on at a_2.jpg instead of being skipped for a file that holds another
        // picture.
        QCOMPARE(results(), QStringList({ "skipped", "skipped", "a_2.jpg" }));
    }

    // With the default settings and no look at the disk, each of these lost a picture.
    void noResultTakesAnothersPlace_data()
    {
        QTest::addColumn<QStringList>("inputs");
        QTest::addColumn<QString>("pattern");
        QTest::addColumn<int>("images");
        QTest::addColumn<QStringList>("expected");

        QTest::newRow("two formats") << QStringList{ "photo.png", "photo.bmp" } << "" << 1
                                     << QStringList{ "photo.jpg", "photo_bmp.jpg" };
        QTest::newRow("one name") << QStringList{ "a.png", "b.png", "c.png" } << "x" << 1
                                  << QStringList{ "x.jpg", "x_1.jpg", "x_2.jpg" };
        // The counter gives 2.jpg the name 1.jpg, which is the next input and not yet read. The
        // second result would likewise hit 2.jpg, so both are numbered.
        QTest::newRow("an input still to come")
            << QStringList{ "2.jpg", "1.jpg" } << "#" << 1 << QStringList{ "1_1.jpg", "2_1.jpg" };
        // Neither entry may replace the file, since the other one needs it too.
        QTest::newRow("listed twice") << QStringList{ "a.jpg", "a.jpg" } << "" << 1
                                      << QStringList{ "a_1.jpg", "a_2.jpg" };
        QTest::newRow("over itself") << QStringList{ "a.jpg" } << "" << 1 << QStringList{ "!a.jpg" };
        // The file has three pages and the result doesn't hold them all, so replacing it would
        // lose the others.
        QTest::newRow("further pages") << QStringList{ "a.jpg" } << "" << 3 << QStringList{ "a_jpg.jpg" };
        // A.jpg and a.jpg would be one file where the file system ignores case.
        QTest::newRow("differing case") << QStringList{ "A.png", "a.bmp" } << "" << 1
                                        << QStringList{ "A.jpg", "a_bmp.jpg" };
    }
    void noResultTakesAnothersPlace()
    {
        QFETCH(QStringList, inputs);
        QFETCH(QString, pattern);
        settings.filename = pattern;
        QFETCH(int, images);
        info.info.imageCount = images;
        setInputs(inputs);
        QTEST(results(), "expected");

        // "Delete original" makes room for the result, and for no other.
        settings.delOrg = true;
        QFETCH(QStringList, expected);
        // Only the "!" goes away: an input that is deleted anyway is no longer reported as
        // overwritten. The names stay the same, so other inputs are still protected.
        QCOMPARE(results(), expected.replaceInStrings("!", ""));
    }

    void linkedFolders()
    {
        setInputs({ "real/a.jpg", "real/b.jpg" });
        QVERIFY(QFile::link(at("real"), at("linked")));
        settings.folder = at("linked");
        settings.filename = "b";
        // linked/b.jpg is the input real/b.jpg under another path. Comparing paths as text would
        // miss that, and the result of a.jpg would destroy it.
        QCOMPARE(results(), QStringList({ "linked/b_1.jpg", "!linked/b.jpg" }));
        // With a.jpg gone, b.jpg is the only input and replaces itself through the link.
        settings.inputs.removeFirst();
        QCOMPARE(results(), QStringList({ "!linked/b.jpg" }));
        QFile::setPermissions(at("real/b.jpg"), QFile::ReadOwner);
        QCOMPARE(results(), QStringList({ "read-only" }));
    }

    // The copies that may take the place of larger results have names of their own.
    void copiesOfInputs()
    {
        settings.checkFilesize = settings.keepMeta = true;
        settings.folder = at("o");
        settings.format = zovGetFormatIndexByName("png");
        // Both inputs are named "a" and go into one folder, so their results clash and so do their
        // copies.
        setInputs({ "x/a.jpg", "y/a.jpg" });
        const QList<Name> names = nameAll();
        QCOMPARE(names[0].copyPath, at("o/a.jpg"));
        QCOMPARE(names[1].path, at("o/a_1.png"));
        // The copy keeps the input's extension and shares the number of its result, so that the
        // two stay recognisable as a pair.
        QCOMPARE(names[1].copyPath, at("o/a_1.jpg"));
    }

    void resultsBesideTheirOriginal()
    {
        QVERIFY(make({ "a.jpg" }));
        QCOMPARE(uniqueOutputName(PathParts(at("a.jpg")), "_banner"), at("a_banner.jpg"));
        QVERIFY(make({ "a_banner.jpg", "a_banner_01.jpg" }));
        // The plain suffix is tried first, then numbers of two digits from _01; both are taken
        // here, which leaves _02.
        QCOMPARE(uniqueOutputName(PathParts(at("a.jpg")), "_banner"), at("a_banner_02.jpg"));
    }

    void manyFilesWithOneName()
    {
        // Added directly instead of through setInputs(), so that 20000 files needn't be written.
        // Naming doesn't need the inputs to exist.
        for (int i = 0; i < 20000; ++i)
            settings.inputs.append(at(QString("%1.png").arg(i)));
        settings.filename = "x";
        const QList<Name> names = nameAll();
        // The first result is x.jpg without a number, so the last is 19999. A search that began at
        // 1 for each input would take about 200 million tries (20000 x 19999 / 2).
        QCOMPARE(names.last().path, at("x_19999.jpg"));
    }
};

TEST_CLASS(OutputNamingTest)
#include "outputnaming_test.moc"
