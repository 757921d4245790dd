#include "tests/catalog/catalogfixture.h"
#include "tests/image/testimages.h"

#include "core/mythumbsettings.h"
#include "image/zovfrontend.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/writing/metadatatarget.h"
#include "tools/search/engine/searchfieldtable.h"
#include "tools/search/engine/searchitem.h"
#include "tools/search/engine/searchprocess.h"
#include "widgets/diskanswer.h"

using namespace testing;

struct ThreadCounter : SearchItem {
    bool match(const QVariant &, SearchFileValues &) const override
    {
        QThread::msleep(5); // or one thread is done before the others begin
        const std::lock_guard guard(mutex);
        threads.insert(QThread::currentThreadId());
        return true;
    }
    QString write() const override { return {}; }
    void read(QString) override {}

    mutable std::mutex mutex;
    mutable QSet<Qt::HANDLE> threads;
};

class SearchProcessTest : public QObject {
    Q_OBJECT

    std::unique_ptr<CatalogFixture> catalog;
    const QTemporaryDir directory;
    const QString root = QFileInfo(directory.path()).canonicalFilePath() + '/';

    void addToCatalog(const QString &name, int rating, int label) const
    {
        ZovFileInfo info;
        ZOV::loadInfo(root + name, info, true);
        const QFileInfo file(root + name);
        const int id = catalog->db->storeFile(root + name, file.lastModified(), file.size(), nullptr, info, 0);
        catalog->db->setRatingById(id, rating);
        catalog->db->setColorLabelById(id, label);
    }

    // The names found, in order. Conditions are given as in a stored search.
    QString search(const SearchOptions &wanted, const QStringList &conditions = {}) const
    {
        SearchOptions options = wanted;
        options.catalog = catalogSettings();
        if (options.folder.isEmpty())
            options.folder = root;
        SearchConditions items;
        for (const QString &condition : conditions) {
            auto item = createSearchItem(*searchFieldRow(condition.section(' ', 0, 0)));
            item->read(condition.section(' ', 1));
            items.push_back(std::move(item));
        }
        const std::unique_ptr<SearchProcess, LeaveBehind> process(new SearchProcess);
        QSignalSpy hits(process.get(), &SearchProcess::filenameFound);
        process->start(options, items);
        process->wait();
        QStringList names;
        for (const auto &batch : hits)
            names += batch[0].toStringList();
        names.replaceInStrings(root, "");
        names.sort();
        return names.join(", ");
    }

    // Both kinds of search, which have to agree.
    QString found(const QStringList &conditions, bool matchAll = true) const
    {
        SearchOptions options;
        options.subfolders = true;
        options.matchAll = matchAll;
        const QString inFolder = search(options, conditions);
        options.catalogOnly = true;
        const QString inCatalog = search(options, conditions);
        return inFolder == inCatalog ? inFolder : "folder: " + inFolder + "; catalog: " + inCatalog;
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        catalog = std::make_unique<CatalogFixture>();
        QVERIFY(QDir(root).mkpath("a_b/deep") && QDir(root).mkpath("aXb"));
        QVERIFY(quadrants(40, 20).save(root + "sea.jpg"));
        QVERIFY(quadrants(30, 30).save(root + "a_b/Lake [2020].png"));
        QVERIFY(quadrants(10, 50).save(root + "a_b/deep/sea 2.png"));
        QVERIFY(quadrants(8, 8).save(root + "aXb/pond.bmp"));
        const QByteArrayList tags{ "-overwrite_original", "-m", "-Comment=file comment", "-Make=Maker", "-Model=X10",
            "-Artist=M\u00fcller", "-Software=soft", "-UserComment=user words", "-ModifyDate=2021:03:05 10:00:00",
            "-DateTimeOriginal=2021:03:04 10:00:00", "-EXIF:CreateDate=2021:03:03 10:00:00", "-ISO=200",
            "-FocalLength=35", "-FNumber=2.8", "-ExposureTime=1/60", "-EXIF:Flash#=9", "-IPTC:Caption-Abstract=caption",
            "-IPTC:Writer-Editor=writer", "-IPTC:Headline=headline", "-IPTC:SpecialInstructions=special",
            "-IPTC:Keywords=beach", "-IPTC:Keywords=red car", "-IPTC:Category=CAT",
            "-IPTC:SupplementalCategories=extra", "-IPTC:CopyrightNotice=copyright", "-IPTC:By-line=byline",
            "-IPTC:By-lineTitle=title", "-IPTC:Credit=credit", "-IPTC:Source=source", "-IPTC:EditStatus=status",
            "-IPTC:Urgency=5", "-IPTC:ObjectCycle#=a", "-IPTC:FixtureIdentifier=job",
            "-IPTC:OriginatingProgram=program", "-IPTC:ObjectName=name", "-IPTC:DateCreated=2021:03:02",
            "-IPTC:ReleaseDate=2021:03:01", "-IPTC:City=Lyon", "-IPTC:Sub-location=harbour",
            "-IPTC:Province-State=state", "-IPTC:Country-PrimaryLocationName=France",
            "-IPTC:Country-PrimaryLocationCode=FRA", "-IPTC:OriginalTransmissionReference=reference",
            "-IPTC:Contact=contact", "-IPTC:ContentLocationName=place" };
        ExifTool::instance()->run(root + "sea.jpg", tags);
        const QByteArray packet = readFile(dataPath("tools/search/everyfield.xmp"));
        // Else the sidecar would be newer than the IPTC data.
        QCOMPARE(writeXmpToFile(root + "sea.jpg", packet), 0);
        // Named as cameras and old systems do.
        QVERIFY(writeFile(root + "sea.XMP", packet));
        QVERIFY(writeFile(root + "descript.ion", "sea.jpg \"blue water\"\n"));
        addToCatalog("sea.jpg", 3, 2);
        addToCatalog("a_b/Lake [2020].png", 5, 0);
        addToCatalog("a_b/deep/sea 2.png", 1, 1);
        addToCatalog("aXb/pond.bmp", 0, 0);
        catalog->db->assignTag(root + "sea.jpg", 3, catalog->date, 10);
        QVERIFY(writeFile(root + "z.jpg.bak", "no image"));
        QFile old(root + "a_b/Lake [2020].png");
        QVERIFY(old.open(QIODevice::ReadWrite)
            && old.setFileTime(QDateTime(QDate(2020, 5, 6), QTime(23, 0)), QFileDevice::FileModificationTime));
        old.close();
        addToCatalog("a_b/Lake [2020].png", 5, 0);
    }

    void cleanupTestCase() { catalog.reset(); }

    // A condition for each field that holds for one file alone.
    void findsEachField()
    {
        const QStringList conditions{ "category contains [3 ]", "rating equal_to 3", "color_label equal_to 2",
            "width equal_to 40", "height equal_to 20", "ratio 200", "description contains [water]",
            "comment is [File comment]", "null is_any_of [beach]", "IPTC:caption is [caption]",
            "IPTC:caption_writer is [writer]", "IPTC:headline is [headline]", "IPTC:special_inst contains [spec]",
            "IPTC:keywords is_any_of [nothing; car]", "IPTC:Category is [cat]", "IPTC:categories contains [extra]",
            "IPTC:copyright is [copyright]", "IPTC:byline is [byline]", "IPTC:byline_title is [title]",
            "IPTC:credit is [credit]", "IPTC:source is [source]", "IPTC:edit_status is [status]",
            "IPTC:priority is [5]", "IPTC:cycle is [a]", "IPTC:job_id is [job]", "IPTC:program is [program]",
            "IPTC:object_name is [name]", "IPTC:created_date starts_with [2021]",
            "IPTC:released_date starts_with [2021]", "IPTC:city is [lyon]", "IPTC:sublocation is [harbour]",
            "IPTC:state is [state]", "IPTC:country is [France]", "IPTC:country_code is [FRA]",
            "IPTC:original_trans_ref is [reference]", "IPTC:contact is [contact]", "IPTC:location is [place]",
            "IPTC:null is_any_of [beach]", "EXIF:maker is [Maker]", "EXIF:model is [x10]",
            "EXIF:artist is [M\u00fcller]", "EXIF:software is [soft]", "EXIF:user_comment contains [words]",
            "EXIF:date_modified between 2021.03.05-00:00:00 2021.03.05-00:00:00",
            "EXIF:date_taken greater_than_or_equal 2021.03.04-00:00:00",
            "EXIF:date_digitized less_than_or_equal 2021.03.03-00:00:00", "EXIF:iso equal_to 200",
            "EXIF:focal_length equal_to 35", "EXIF:fnumber equal_to 2.8", "EXIF:exposure_time equal_to 0.0167",
            "EXIF:flash equal_to 9", "EXIF:null contains [0.017]", "XMP:Creator is [Ann, Bob]",
            "XMP:Description is [description]", "XMP:rights is [rights]", "XMP:subject contains [red*ils]",
            "XMP:Title is [title]", "XMP:AuthorsPosition is [position]", "XMP:CaptionWriter is [writer]",
            "XMP:City is [Lyon]", "XMP:Country is [France]", "XMP:Credit is [credit]", "XMP:Headline is [headline]",
            "XMP:Instructions is [instructions]", "XMP:Source is [source]", "XMP:State is [state]",
            "XMP:ModifyDate starts_with [2019]", "XMP:CreateDate starts_with [2018]",
            "XMP:HierarchicalSubject is [places|sea]", "XMP:TransRef is [reference]",
            "XMP:CopyrightInfo contains [example]", "XMP:Location is [harbour]", "XMP:CountryCode is [fra]",
            "XMP:CoreAddress is [street]", "XMP:CoreCity is [Nice]", "XMP:CoreState is [region]",
            "XMP:CoreZIP is [06000]", "XMP:CoreCountry is [country]", "XMP:CoreTelephon is [12345]",
            "XMP:CoreEmail is [a@b.c]", "XMP:CoreWeb is [web]", "XMP:ExtPerson is [Carol]", "XMP:ExtName is [club]",
            "XMP:ExtCode is [c7]", "XMP:ExtEvent is [regatta]", "XMP:null contains [Carol]", "XMP:null2 equal_to 12345",
            "XMP:null3  subject contains [boat]", "XMP:null4  rating equal_to 4" };
        QSet<QString> tried;
        QStringList failures;
        const auto expect = [&](const QString &condition, const QString &expected) {
            tried.insert(condition.section(' ', 0, 0));
            if (const QString files = found({ condition }); files != expected)
                failures.append(condition + " -> " + files);
        };
        for (const QString &condition : conditions)
            expect(condition, "sea.jpg");
        for (int i = 1; i <= 10; ++i)
            expect(QString("XMP:FwcCustom%1 is [custom%1]").arg(i), "sea.jpg");
        for (const char *text : { "Carol", "water", "File comment" }) // XMP, annotation and comment
            expect(QString("null contains [%1]").arg(text), "sea.jpg");
        expect("null contains [pond]", "aXb/pond.bmp");
        // Also those without the field, and none that has one fitting value among others.
        const char *const others = "aXb/pond.bmp, a_b/Lake [2020].png, a_b/deep/sea 2.png";
        for (const char *condition :
            { "XMP:null does_not_contain [Carol]", "XMP:null3  subject does_not_contain [boat]",
                "XMP:Title is_not [title]", "null does_not_contain [beach]" }) {
            SearchOptions options;
            options.catalogOnly = true; // which lists no sidecars
            options.subfolders = true;
            if (const QString files = search(options, { condition }); files != others)
                failures.append(QString(condition) + " -> " + files);
        }
        // None that has no such value.
        expect("EXIF:fnumber less_than 3", "sea.jpg");
        expect("EXIF:iso between 0 200", "sea.jpg");
        expect("XMP:null2 less_than 3", "");
        expect("width less_than 9", "aXb/pond.bmp");
        expect("pathname2 contains [a_b]", "a_b/Lake [2020].png, a_b/deep/sea 2.png");
        expect("pathname2 is [" + root + "aXb]", "aXb/pond.bmp");
        expect("pathname2 is_any_of [deep; pond]", "a_b/deep/sea 2.png");
        const QString size = QString::number(QFileInfo(root + "aXb/pond.bmp").size());
        expect("filesize equal_to " + size + " b", "aXb/pond.bmp");
        expect("filedate_modified less_than_or_equal 2020.05.06-00:00:00", "a_b/Lake [2020].png");
        expect("filedate_created less_than_or_equal 2020.05.06-00:00:00", "");
        expect("filedate_accessed less_than_or_equal 2020.05.06-00:00:00", "");
        expect("format bmp", "aXb/pond.bmp");
        for (const SearchFieldTableRow *row = searchFieldTable; row->key || row->label; ++row) {
            if (row->key && !tried.contains(row->key))
                failures.append(QString("not tried: ") + row->key);
        }
        QVERIFY2(failures.isEmpty(), qPrintable(failures.join('\n')));
    }

    void pathsAreFoundInAnyCase()
    {
        const QString folder = QString("\u00c4cker \u0416").normalized(QString::NormalizationForm_D); // as on a Mac
        const QString photo = folder + "/field.png", others = "aXb/pond.bmp, a_b/Lake [2020].png, a_b/deep/sea 2.png";
        QVERIFY(QDir(root).mkpath(folder) && quadrants(8, 8).save(root + photo));
        addToCatalog(photo, 0, 0);
        const QString typed = (root + "\u00e4cker \u0436").toUpper();
        const struct {
            QString condition, files;
        } cases[] = {
            { "contains [\u00e4cKER \u0436]", photo },
            { "is [" + typed + ']', photo },
            { "is_all_of [" + typed.section(' ', 0, 0) + ']', "" },
            { "starts_with [" + typed.chopped(3) + ']', photo },
            { "is_any_of [DEEP; pond]", "a_b/deep/sea 2.png" },
            { "contains [A_B]", "a_b/Lake [2020].png, a_b/deep/sea 2.png" },
        };
        for (const auto &c : cases)
            QCOMPARE(found({ "pathname2 " + c.condition }), c.files);
        SearchOptions options;
        options.subfolders = options.catalogOnly = true; // which lists no sidecars
        QCOMPARE(search(options, { "pathname2 does_not_contain [\u00c4CKER]" }), others + ", sea.jpg");
        QCOMPARE(search(options, { "pathname2 is_not [" + typed + ']' }), others + ", sea.jpg");
        QVERIFY(QDir(root + folder).removeRecursively());
        catalog->db->deleteImage(root + photo);
    }

    void combinesConditions()
    {
        const QStringList marks{ "rating equal_to 3", "rating equal_to 5" };
        QCOMPARE(found(marks, true), "");
        QCOMPARE(found(marks, false), "a_b/Lake [2020].png, sea.jpg");
        // One that the catalog answers, and one that it doesn't.
        const QStringList mixed{ "rating equal_to 1", "EXIF:model is [X10]" };
        QCOMPARE(found(mixed, true), "");
        QCOMPARE(found(mixed, false), "a_b/deep/sea 2.png, sea.jpg");
        QCOMPARE(found({ "rating greater_than 2", "EXIF:model is [X10]" }, true), "sea.jpg");
        QCOMPARE(found({ "category contains []" }), "aXb/pond.bmp, a_b/Lake [2020].png, a_b/deep/sea 2.png");
        QCOMPARE(found({ "category does_not_contain [3 ]", "width less_than 20" }), "aXb/pond.bmp, a_b/deep/sea 2.png");
        // Folders have no camera.
        SearchOptions options;
        options.pattern = "**";
        options.folderNames = true;
        QCOMPARE(search(options, { "EXIF:model is [X10]" }), "sea.jpg");
        // What is typed stays a value.
        QCOMPARE(found({ "pathname2 is [' OR 1=1 --]" }), "");
        QCOMPARE(found({ "pathname2 contains [%]" }), "");
    }

    void knowsMarksOfFilesThatWereNeverListed()
    {
        MyThumbSettings::instance()->load(AppSettings::instance()->settings()); // the names of labels
        const QString family = QString::number(catalog->db->addTag(-1, "Family", 0, false, {}, {}));
        SearchOptions options;
        options.folder = root + "new/";
        QVERIFY(QDir(root).mkpath("new"));
        for (const char *name : { "new/a.jpg", "new/b.jpg", "new/c.jpg", "new/known.jpg" })
            QVERIFY(quadrants(9, 9).save(root + name));
        QVERIFY(writeFile(root + "new/d.txt", "no image"));
        const QByteArrayList marks{ "-XMP:Subject=Family", "-XMP:Label=Red", "-XMP:Rating=4" };
        ExifTool::instance()->run(root + "new/b.jpg", QByteArrayList{ "-overwrite_original" } + marks);
        // Also a backup of an earlier version.
        QVERIFY(QFile::copy(root + "new/b.jpg", root + "new/b.lmbak.jpg"));
        ExifTool::instance()->run(root + "new/c.jpg", { "-overwrite_original", "-IPTC:Keywords=nobody knows it" });
        addToCatalog("new/known.jpg", 0, 0);
        ExifTool::instance()->run(root + "new/known.jpg", QByteArrayList{ "-overwrite_original" } + marks);

        const QString condition = "category %1 [%2 ]";
        QCOMPARE(search(options, { "category contains []" }), "new/a.jpg, new/known.jpg");
        QCOMPARE(search(options, { "category does_not_contain []" }), "new/b.jpg, new/c.jpg");
        QCOMPARE(search(options, { condition.arg("contains", family) }), "new/b.jpg");
        QCOMPARE(search(options, { condition.arg("does_not_contain", family) }), "new/a.jpg, new/c.jpg, new/known.jpg");
        QCOMPARE(search(options, { "color_label greater_than 0" }), "new/b.jpg");
        QCOMPARE(search(options, { "rating less_than 4" }), "new/a.jpg, new/c.jpg, new/known.jpg");
        MyThumbSettings::instance()->metadataOptions.importKeywords = false;
        QCOMPARE(search(options, { "category contains []" }), "new/a.jpg, new/b.jpg, new/c.jpg, new/known.jpg");
        MyThumbSettings::instance()->metadataOptions.importKeywords = true;
        QVERIFY(QDir(root + "new").removeRecursively());
    }

    // In a tree of many small folders, starting threads would take most of the time.
    void marksOfKnownFilesNeedNoThreads()
    {
        const QStringList names{ "known/a.jpg", "known/b.jpg", "known/c.jpg" };
        QVERIFY(QDir(root).mkpath("known"));
        for (const QString &name : names) {
            QVERIFY(quadrants(9, 9).save(root + name));
            addToCatalog(name, 0, 0);
        }
        QVERIFY(writeFile(root + "known/desktop.ini", "[View]"));
        SearchOptions options;
        options.folder = root + "known/";
        const auto counter = std::make_shared<ThreadCounter>();
        counter->source = createSearchItem(*searchFieldRow("category"))->source;
        const std::unique_ptr<SearchProcess, LeaveBehind> process(new SearchProcess);
        process->start(options, { counter });
        QVERIFY(process->wait());
        QCOMPARE(counter->threads.size(), 1);
        QVERIFY(QDir(root + "known").removeRecursively());
        for (const QString &name : names)
            catalog->db->deleteImage(root + name);
    }

    void filmsHaveNoWidth()
    {
        ZovFileInfo film;
        film.setMedia(1000);
        catalog->db->storeFile(root + "film.mp4", catalog->date, 10, nullptr, film, 0);
        SearchOptions options;
        options.catalogOnly = true;
        QCOMPARE(search(options, { "width less_than 100" }), "sea.jpg");
        QCOMPARE(search(options, { "width equal_to 0" }), "film.mp4");
        catalog->db->deleteImage(root + "film.mp4");
    }

    void findsNames_data()
    {
        QTest::addColumn<QString>("pattern");
        QTest::addColumn<QString>("flags"); // r regular expression, c case, s subfolders, n names of folders
        QTest::addColumn<QString>("inFolder");
        QTest::addColumn<QString>("inCatalog");
        const auto add = [](const char *pattern, const char *flags, const char *inFolder, const char *inCatalog) {
            QTest::addRow("%s %s", pattern, flags) << pattern << flags << inFolder << inCatalog;
        };
        add("*SEA*", "", "sea.XMP, sea.jpg", "sea.jpg");
        add("*sea*", "s", "a_b/deep/sea 2.png, sea.XMP, sea.jpg", "a_b/deep/sea 2.png, sea.jpg");
        add("*Sea*", "sc", "", "");
        add("*.jpg", "", "sea.jpg, z.jpg.bak", "sea.jpg");
        add("\\D+\\d\\.png", "rs", "a_b/deep/sea 2.png", "a_b/deep/sea 2.png");
        add("^LAKE", "rs", "a_b/Lake [2020].png", "a_b/Lake [2020].png");
        add("^LAKE", "rsc", "", "");
        add("*[12].*", "s", "a_b/deep/sea 2.png", "a_b/deep/sea 2.png");
        add("*[2020*", "s", "a_b/Lake [2020].png", "a_b/Lake [2020].png");
        add("*Lake [2020]*", "s", "a_b/Lake [2020].png", "a_b/Lake [2020].png");
        add("*2020]*", "sc", "a_b/Lake [2020].png", "a_b/Lake [2020].png");
        add("*b*", "n", "aXb, a_b, z.jpg.bak", "");
    }

    void findsNames()
    {
        QFETCH(QString, pattern);
        QFETCH(QString, flags);
        SearchOptions options;
        options.pattern = pattern;
        options.regularExpression = flags.contains('r');
        options.caseSensitive = flags.contains('c');
        options.subfolders = flags.contains('s');
        options.folderNames = flags.contains('n');
        QTEST(search(options), "inFolder");
        options.catalogOnly = true;
        QTEST(search(options), "inCatalog");
    }

    void namesFromAMacAreFoundAsTyped()
    {
        const QString name = QString("Gr\u00fcn.png").normalized(QString::NormalizationForm_D);
        QVERIFY(quadrants(9, 9).save(root + name));
        addToCatalog(name, 0, 0);
        SearchOptions options;
        options.pattern = "*GR\u00dcN*";
        QCOMPARE(search(options), name);
        options.catalogOnly = true;
        QCOMPARE(search(options), name);
    }

    // "_" is no wildcard, and the folders below the base path are stored in another form.
    void staysInTheFolder()
    {
        SearchOptions options;
        options.catalogOnly = options.subfolders = true;
        options.folder = root + "a_b/";
        QCOMPARE(search(options), "a_b/Lake [2020].png, a_b/deep/sea 2.png");
        options.subfolders = false;
        QCOMPARE(search(options), "a_b/Lake [2020].png");

        const CatalogFixture moved;
        catalogSettings().basePath = root + "aXb/";
        std::swap(catalog->db, const_cast<CatalogFixture &>(moved).db);
        addToCatalog("aXb/pond.bmp", 0, 0);
        addToCatalog("sea.jpg", 0, 0);
        options.folder = root;
        QCOMPARE(search(options), "sea.jpg");
        options.subfolders = true;
        QCOMPARE(search(options), "aXb/pond.bmp, sea.jpg");
        QCOMPARE(search(options, { "pathname2 is [" + root + "aXb]" }), "aXb/pond.bmp");
        options.folder = root + "aXb/";
        QCOMPARE(search(options), "aXb/pond.bmp");
        catalogSettings().basePath = QString();
    }

    void conditionsSurviveStorage()
    {
        for (const char *stored : { "pathname2 contains [[2020] =x]", "pathname2 is [ two]",
                 "category does_not_contain [3 17 ]", "filesize between 1 5 mb", "EXIF:fnumber between 1.8 5.6",
                 "XMP:null3   is_any_of [a]", "XMP:null4  rating less_than 2",
                 "filedate_modified between 2020.01.02-00:00:00 2021.01.02-00:00:00" }) {
            const QString text = QString::fromLatin1(stored);
            const auto item = createSearchItem(*searchFieldRow(text.section(' ', 0, 0)));
            item->read(text.section(' ', 1));
            QCOMPARE(item->key + ' ' + item->write(), text);
        }
        SearchItemCategory older;
        older.read("[4 5 ]");
        QCOMPARE(older.write(), "contains [4 5 ]");
    }

    void namesBadPatterns()
    {
        SearchOptions options;
        options.pattern = "a(b";
        QVERIFY(options.patternError().isEmpty());
        options.regularExpression = true;
        QVERIFY(!options.patternError().isEmpty());
        SearchItemText item;
        item.text = "fine; a(b";
        QVERIFY(item.error().isEmpty());
        item.op = SearchIsAnyOf;
        QVERIFY(item.error().startsWith("a(b"));
    }

    void hitsComeInBatchesAndStopWorks()
    {
        const QTemporaryDir many;
        for (int i = 0; i < 23; ++i)
            QVERIFY(writeFile(many.filePath(QString("f%1.txt").arg(i)), "x"));
        SearchOptions options;
        options.folder = many.path() + '/';
        const std::unique_ptr<SearchProcess, LeaveBehind> process(new SearchProcess);
        QSignalSpy hits(process.get(), &SearchProcess::filenameFound);
        process->start(options, {});
        process->wait();
        QCOMPARE(hits.size(), 3);
        QCOMPARE(hits[2][0].toStringList().size(), 1);

        options.folder = "/";
        options.subfolders = true;
        QElapsedTimer clock;
        clock.start();
        process->start(options, {});
        QVERIFY(hits.wait(patienceMs));
        process->requestStop();
        process->wait();
        QVERIFY(clock.elapsed() < 20000);
    }
};

TEST_CLASS(SearchProcessTest)
#include "searchprocess_test.moc"
