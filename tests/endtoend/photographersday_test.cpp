// A photographer's day in one run of the real program, from the camera's card to the search for what was
// done. Each step goes on where the one before has ended, and looks at files and catalog. It runs twice: with
// the default settings, and (VISTORIA_DAY=sidecars) with marks and keywords written beside and into the files.
#include "metadata/exiftool/exiftool.h"
#include "tests/endtoend/photosteps.h"
#include "tests/support/desktop.h"
#include "tests/support/madefiles.h"
#include "tests/support/programhome.h"

using namespace testing;

// Drives one program through slots that Qt Test runs in the order of their declaration: import,
// culling, captions, renaming, editing, conversion, contact sheet, printing and search.
// initTestCase makes the card and keeps its contents in onCard, against which the later steps
// compare. The names, ratings and open windows that one slot leaves are what the next expects, so
// moving or dropping a slot breaks those after it. When one fails, dayIsOver lets the rest be
// skipped.
constexpr QSize frameSize(1200, 800);
// Given in captionAndKeyword. The caption is looked for again in the converted pictures, by the
// search and in the final check, so a change here has to keep the word "walk".
static const char caption[] = "A walk in the hills", keyword[] = "hiking";

// One flat colour makes a photo recognizable on the screen. The time has the form "09:00:00" and
// is joined to a fixed date.
static bool writePhoto(const QString &path, const QColor &color, const QString &time)
{
    QImage picture(frameSize, QImage::Format_RGB32);
    picture.fill(color);
    // exiftool runs when the picture has been saved. Without -overwrite_original it would leave a
    // backup beside each photo, which would then count as a file of the card.
    return picture.save(path, "jpg", 90)
        && QProcess::execute("exiftool",
               { "-q", "-overwrite_original", "-Make=Test", "-Model=Camera", "-SerialNumber=4711",
                   "-DateTimeOriginal=2024:05:11 " + time, "-GPSLatitude=60.5", "-GPSLatitudeRef=N",
                   "-GPSLongitude=8.25", "-GPSLongitudeRef=E", path })
        == 0;
}

// A line such as "Pages:           4" gives 4, since toInt ignores the blanks. A missing or
// unfinished file gives 0, so a caller can simply ask again.
static int pagesOf(const QString &pdf)
{
    QProcess reader;
    reader.start("pdfinfo", { pdf });
    reader.waitForFinished(patienceMs);
    return QString(reader.readAllStandardOutput()).section("Pages:", 1).section('\n', 0, 0).toInt();
}

// Other windows may have the same title.
static bool opensWindow(const std::function<void()> &action, const QString &titlePattern)
{
    // Taken before the action, so that a window that opens quickly isn't mistaken for the old one.
    const QString before = activeWindow().id;
    action();
    // On the way no window at all may be active.
    const auto isAnother = [&] {
        const QString now = activeWindow().id;
        return !now.isEmpty() && now != before;
    };
    // Waits for another window first and looks at its title afterwards; the other way round, the
    // old window with the same title would do.
    return eventually(isAnother) && activeWindowIs(titlePattern);
}

class PhotographersDayTest : public QObject {
    Q_OBJECT

    const std::unique_ptr<ProgramHome> home = std::make_unique<ProgramHome>(programPath("vistoria"));
    // Built from home, so they have to be declared after it. Unlike a home made in init(), this
    // one lasts through the slots.
    const QString photos = home->filePath("photos"), card = home->filePath("card");
    const bool writesSidecars = qEnvironmentVariable("VISTORIA_DAY") == "sidecars";
    QProcess *program = nullptr;
    Contents onCard;
    bool dayIsOver = false;

    // Sidecars for the two photos with marks are there when they should be.
    bool folderHolds(QStringList names) const
    {
        if (writesSidecars) {
            // The first two names must be the photos with marks: "Hills-01.JPG" adds
            // "Hills-01.xmp". The names are sorted again because the additions stand at the end.
            names += { QString(names[0]).replace(".JPG", ".xmp"), QString(names[1]).replace(".JPG", ".xmp") };
            names.sort();
        }
        return testing::folderHolds(photos, names);
    }

    bool catalogAnswers(const char *query, const QStringList &wanted) const
    {
        return testing::catalogAnswers(home->catalogFile(), query, wanted);
    }

    bool ratingsAre(const QStringList &wanted) const
    {
        return catalogAnswers("SELECT Filename || ' ' || Rating FROM Images WHERE Rating > 0 ORDER BY 1", wanted);
    }

    // The first files of the list; among four photos lie the sidecars of two.
    bool selectFirst(int count) const
    {
        if (!select(green))
            return false;
        // In the sorted list Hills-01 and Hills-02 have their .xmp behind them, and Hills-03.DNG
        // and Hills-03.JPG follow: six entries for four photos.
        if (writesSidecars && count == 4)
            count = 6;
        press("Home");
        // Home has selected the first entry, so a count of 3 takes two further presses.
        for (int i = 1; i < count; ++i)
            press("shift+Right");
        return true;
    }

private slots:
    void initTestCase()
    {
        const QString folder = card + "/DCIM/100TEST/";
        QVERIFY(QDir().mkpath(folder));
        QVERIFY(writePhoto(folder + "DSC_0001.JPG", red, "09:00:00"));
        QVERIFY(writePhoto(folder + "DSC_0002.JPG", green, "09:10:00"));
        QVERIFY(writePhoto(folder + "DSC_0003.JPG", violet, "09:20:00"));
        QVERIFY(writePhoto(folder + "DSC_0004.JPG", Qt::darkCyan, "09:30:00"));
        // Shares its name with a JPG and a sidecar, as when a camera writes both formats. Renaming
        // has to keep the three together, and converting has to keep the two pictures apart.
        QVERIFY(QFile::copy(dataPath("libzov/formats/mosaic.dng"), folder + "DSC_0004.DNG"));
        QVERIFY(writeFile(folder + "DSC_0004.xmp", "edits of a raw developer"));
        QVERIFY(ffmpeg({ "-f", "lavfi", "-i", "testsrc=size=320x240:d=1", folder + "MVI_0005.MP4" }));
        // Taken before the program starts, so that it shows the card as nobody but the test has
        // touched it.
        onCard = contentsOf(folder);
        if (writesSidecars) {
            // Set before the start, as the program is to run with them from the beginning.
            for (const char *key : { "Keywords/export", "Keywords/updateSidecar", "XMP/xmpRating", "XMP/xmpLabel",
                     "XMP/xmpComment", "Companion/useForDelete", "Companion/useForOther" })
                home->set(key, true);
        }
        program = home->start({ "." });
        QVERIFY(activeWindowIs(browserTitle));
    }

    void init()
    {
        if (dayIsOver)
            QSKIP("A step before has failed");
    }

    // Adds to what earlier steps have set: a skipped step hasn't failed, and a plain assignment
    // would let the one after it run again.
    void cleanup() { dayIsOver |= QTest::currentTestFailed(); }

    void importCard()
    {
        QVERIFY(chooseFromMenu("alt+f", "cmd_importSort.png"));
        QVERIFY(activeWindowIs("^Import and sort$"));
        // Over the two buttons to "Include subfolders" and back. A folder is typed last, since the list of
        // proposals may take the keys that follow it.
        type("\t\t\t ");
        for (int back = 0; back < 3; ++back)
            press("shift+Tab");
        type(card + '/');
        // The program asks for what is missing, and leads to its field.
        QVERIFY(repeatUntil([] { press("Return"); }, [] { return activeTitle() == "Output folder"; }));
        press("Return");
        QVERIFY(activeWindowIs("^Import and sort$"));
        type(photos + '/');
        QVERIFY(repeatUntil([] { press("Return"); }, [] { return activeTitle() == "Import"; }));
        // The files lie two folders deep on the card and directly in the output folder, so equal
        // contents also show that the subfolders were searched and nothing was renamed.
        QCOMPARE(contentsOf(photos), onCard);
        press("Return");
        QVERIFY(answer("^Import and sort$", "Escape"));
        QVERIFY(hasThumbnails({ red, green, violet }));
    }

    void cullSideBySide()
    {
        QVERIFY(selectFirst(3));
        press("shift+c");
        QVERIFY(activeWindowIs("^Compare"));
        // A photo that is missing or at most 300 pixels wide counts as -1 and fails the first
        // comparison. The others must stand from left to right in the order of the list.
        const auto areSideBySide = [] {
            QVector<int> lefts;
            for (const QColor &photo : { red, green, violet })
                lefts.append(patchesOf(photo).value(0).width() > 300 ? patchesOf(photo)[0].left() : -1);
            return 0 <= lefts[0] && lefts[0] < lefts[1] && lefts[1] < lefts[2];
        };
        QVERIFY(eventually(areSideBySide));
        press("ctrl+4");
        QVERIFY(ratingsAre({ "DSC_0001.JPG 4" }));
        // Goes on to the next of the compared photos, so the rating that follows belongs to the
        // second one and the deletion later to the third.
        press("space");
        press("ctrl+2");
        QVERIFY(ratingsAre({ "DSC_0001.JPG 4", "DSC_0002.JPG 2" }));
        press("space");
        press("Delete");
        QVERIFY(answer("^Delete items$", "alt+y"));
        QVERIFY(eventually([] { return patchesOf(violet).isEmpty(); }));
        QVERIFY(answer("^Compare", "Escape"));
        QVERIFY(hasThumbnails({ red, green }));
        QVERIFY(folderHolds(
            { "DSC_0001.JPG", "DSC_0002.JPG", "DSC_0004.DNG", "DSC_0004.JPG", "DSC_0004.xmp", "MVI_0005.MP4" }));
        // The deleted photo must lie whole in the trash, not just be gone from the folder.
        QCOMPARE(readFile(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/DSC_0003.JPG"), onCard["DSC_0003.JPG"]);
    }

    void captionAndKeyword()
    {
        QVERIFY(selectFirst(2));
        press("ctrl+i");
        QVERIFY(answer("^Edit IPTC-IIM$", "alt+c"));
        type(caption);
        press("ctrl+Tab");
        type(keyword);
        press("alt+t");
        QVERIFY(answer("^IPTC$", "alt+y"));
        // Gives a row for each pair of photo and keyword, so the two expected rows also show that
        // no other photo got it.
        QVERIFY(catalogAnswers("SELECT Filename || ' ' || Label FROM Images JOIN TagsTree USING (ImageID) "
                               "JOIN Tags USING (TagID) ORDER BY 1",
            { QString("DSC_0001.JPG ") + keyword, QString("DSC_0002.JPG ") + keyword }));
        QVERIFY(repeatUntil([] { press("Escape"); }, [] { return activeTitle().endsWith("/ - Vistoria"); }));
    }

    void renameByTemplate()
    {
        press("ctrl+a");
        QVERIFY(chooseFromMenu("alt+t", "cmd_batchRename.png"));
        QVERIFY(answer("^Companion renaming$", "Return")); // the sidecar follows its photo
        QVERIFY(activeWindowIs(R"(^Batch rename - \(\d files\)$)"));
        type(" \tHills-##");
        QVERIFY(repeatUntil([] { press("Return"); }, [] { return activeTitle().endsWith("/ - Vistoria"); }));
        // The number belongs to the name, not to the file: the three files called DSC_0004 become
        // Hills-03 together, and the video takes 04.
        QVERIFY(folderHolds(
            { "Hills-01.JPG", "Hills-02.JPG", "Hills-03.DNG", "Hills-03.JPG", "Hills-03.xmp", "Hills-04.MP4" }));
        // The ratings must have followed to the new names, or the catalog would still list the old
        // ones.
        QVERIFY(ratingsAre({ "Hills-01.JPG 4", "Hills-02.JPG 2" }));
    }

    void adjustAndSave()
    {
        const QString photo = photos + "/Hills-01.JPG";
        QVERIFY(select(red));
        press("Return");
        QVERIFY(activeWindowIs("^Hills-01.JPG"));
        press("shift+e");
        QVERIFY(activeWindowIs("^Enhance colors$"));
        type("\t\t\t\t100"); // the number beside the first slider
        press("Return");
        // The star marks an edit that isn't saved yet; the title below without it shows that the
        // save is complete.
        QVERIFY(activeWindowIs(R"(^\* Hills-01.JPG)"));
        press("ctrl+s");
        QVERIFY(answer("^Confirm Save$", "alt+y"));
        // Any pixel would do, as the photo has one colour. The margin of 20 is more than JPEG's
        // rounding could bring about, so it proves the adjustment.
        QVERIFY(eventually([&] { return QImage(photo).pixelColor(9, 9).lightness() > red.lightness() + 20; }));
        QCOMPARE(QImage(photo).size(), frameSize);
        QVERIFY(activeWindowIs("^Hills-01.JPG"));
        press("Return");
        QVERIFY(activeWindowIs(browserTitle));
    }

    void convertForTheWeb()
    {
        QVERIFY(selectFirst(4));
        press("ctrl+u");
        QVERIFY(answer("^Batch convert$", "ctrl+shift+Tab")); // from the page "Output" to "Actions"
        type("\t ");
        // "Transform" is the last group but one, and "Resize" comes eleventh in it.
        for (const char *key : { "Up", "Up", "Right" })
            press(key);
        for (int row = 1; row < 11; ++row)
            press("Down");
        press("Return"); // into 800 x 600 pixels, if nothing else is said
        press("ctrl+Tab");
        press("Tab");
        press("Down"); // from "Source folder" to "Folder"
        // Eight Tabs lead from the choice of the folder to the format, and seven back from there
        // end on the field one Tab behind the choice. The folder is typed last, as in importCard.
        type("\t\t\t\t{Filename}\t\t\t\tWebP");
        for (int back = 0; back < 7; ++back)
            press("shift+Tab");
        type(home->filePath("web/"));
        QVERIFY(repeatUntil([] { press("alt+c"); }, [] { return activeTitle() != "Batch convert"; }));
        QVERIFY(answer(R"(^\[Finished\]$)", "Escape"));
        // Hills-03.DNG and Hills-03.JPG would both become Hills-03.webp. The one from the JPG gets
        // a name of its own, so that neither overwrites the other.
        QCOMPARE(contentsOf(home->filePath("web")).keys(),
            QStringList({ "Hills-01.webp", "Hills-02.webp", "Hills-03.webp", "Hills-03_jpg.webp" }));
        const QString result = home->filePath("web/Hills-02.webp");
        // 1200 x 800 has to fit into 800 x 600: the width asks for a factor of 2/3, the height for
        // 3/4. The smaller one counts, and 800 x 2/3 gives 533.
        QCOMPARE(ExifTool::instance()->tagValue(result, "ImageSize"), "800x533");
        QCOMPARE(ExifTool::instance()->tagValue(result, "Description"), caption);
        QVERIFY(activeWindowIs(browserTitle));
    }

    void contactSheet()
    {
        QVERIFY(selectFirst(4));
        QVERIFY(chooseFromMenu("alt+r", "cmd_contactSheet.png"));
        QVERIFY(answer("^Create Contact Sheet$", "alt+c"));
        const auto sheet = [this] { return QImage(photos + "/Sheet_0000.jpg"); };
        QVERIFY(eventually([&] { return !sheet().isNull(); }));
        QCOMPARE(sheet().size(), QSize(1024, 1024));
        // A point within the second picture of the sheet, which has to be the green photo. JPEG
        // shifts colours a little, hence the tolerance.
        const QRgb second = sheet().pixel(384, 110);
        QVERIFY2(qAbs(qGreen(second) - green.green()) < 12 && qAbs(qRed(second) - green.red()) < 12,
            qPrintable(QColor(second).name()));
        QVERIFY(activeWindowIs(browserTitle));
    }

    void printToPdf()
    {
        QVERIFY(selectFirst(4)); // on a slow machine the contact sheet has taken over the selection
        // The program's own window and the system's dialog after it have the same title, so
        // opensWindow tells them apart by their ids.
        QVERIFY(opensWindow([] { press("ctrl+p"); }, "^Print$"));
        QVERIFY(opensWindow([] { press("alt+p"); }, "^Print$"));
        // The system's dialog proposes a file in the home folder. It may not listen at once.
        const QString dialog = activeWindow().id;
        const auto isGone = [&] { return activeWindow().id != dialog; };
        QVERIFY(repeatUntil([] { press("Return"); }, isGone));
        // One page for each of the four photos. The file may appear before it is complete, so the
        // count is asked for until it is right.
        QVERIFY(eventually([] { return pagesOf(QDir::homePath() + "/print.pdf") == 4; }));
        QVERIFY(repeatUntil([] { press("Escape"); }, [] { return activeTitle().endsWith("/ - Vistoria"); }));
    }

    void findItAllAgain()
    {
        press("ctrl+shift+f");
        QVERIFY(activeWindowIs("^Search$"));
        type("\t\t\t\t\t\t\t\t\t ");                                 // to "Add >>"
        for (const char *key : { "Up", "Up", "Up", "Up", "Return" }) // "All fields", above the three groups
            press(key);
        // A word from the middle of the caption, which the first two photos have: hence the two
        // files found.
        type("walk");
        press("Return");
        QVERIFY(answer(R"(^Finished: 2 file\(s\) found)", "Return"));
        QVERIFY(activeWindowIs("^<Search results>"));
    }

    void nothingOfTheOriginalsIsLost()
    {
        const Contents now = contentsOf(photos);
        // DSC_0004 has become Hills-03, so the files are compared across the two names.
        for (const char *kind : { "DNG", "xmp" })
            QCOMPARE(now[QString("Hills-03.") + kind], onCard[QString("DSC_0004.") + kind]);
        QCOMPARE(now["Hills-04.MP4"], onCard["MVI_0005.MP4"]);
        for (const char *tag : { "DateTimeOriginal", "SerialNumber", "GPSPosition" }) {
            const QString before = ExifTool::instance()->tagValue(card + "/DCIM/100TEST/DSC_0001.JPG", tag);
            // Two missing values would be equal, so the card's photo has to have the tag in the
            // first place.
            QVERIFY2(!before.isEmpty(), tag);
            // Hills-01.JPG has been captioned, renamed, brightened and saved since, and the
            // camera's data must have come through all of it.
            QCOMPARE(ExifTool::instance()->tagValue(photos + "/Hills-01.JPG", tag), before);
        }
        QCOMPARE(ExifTool::instance()->tagValue(photos + "/Hills-01.JPG", "Caption-Abstract"), caption);
        if (writesSidecars)
            QCOMPARE(ExifTool::instance()->tagValue(photos + "/Hills-02.xmp", "Rating"), "2");
    }

    void cleanupTestCase()
    {
        // After a failure a dialog may still be open, so quitting by keys would just add a second
        // failure.
        if (dayIsOver)
            return;
        QVERIFY(quits(program));
        // The import has copied, and nothing done since may have reached back to the card.
        QCOMPARE(contentsOf(card + "/DCIM/100TEST"), onCard);
    }
};

TEST_CLASS(PhotographersDayTest)
#include "photographersday_test.moc"
