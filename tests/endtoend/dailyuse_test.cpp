// The real program, used by keyboard and mouse and judged by the files, the catalog and the screen.
#include "core/appsettings.h"
#include "core/icons.h"
#include "tests/endtoend/photosteps.h"
#include "tests/support/desktop.h"
#include "tests/support/programhome.h"
#include "tests/support/testing.h"
#include "widgets/dlgmessage.h"
#include "widgets/theme/flatstyle.h"

#include <QClipboard>
#include <QMimeData>
#include <QPainter>
#include <QScreen>

using namespace testing;

// The filter's tab has no icon to be found by, so the tabs at the window's left edge are tried from the top.
static bool openCatalogFilter(int top)
{
    // The x lies 10 pixels inside the window's left edge and stays fixed; only y changes from try
    // to try. The active window must be the browser, since its place is where the tabs are looked
    // for.
    QPoint tab(activeWindow().place.x() + 10, top);
    const auto isOpen = [] { return !placeOfIcon("rating5.png", 16).isNull(); };
    // Tries at most eight places, 30 pixels apart: from a top of 100 the clicks go to 100, 130 and
    // so on down to 310. The filter is looked for before each click, so one that is already open
    // gets no click.
    for (int tries = 0; tries < 8 && !isOpen(); ++tries, tab.ry() += 30)
        click(tab);
    return eventually(isOpen);
}

// Each test starts from the home that init() makes, with a red a.png, a green b.png and a violet
// c.png. The tests find the photos on the screen by these colours and in folders and catalog by
// these names. Settings, menus and extra files have to be in place before home->start().
class DailyUseTest : public QObject {
    Q_OBJECT

    std::unique_ptr<ProgramHome> home;

    // Only joins text: the file needn't exist, a subfolder may be part of the name, and
    // photo("..") leads to the home folder itself, where some tests make "best" beside "photos".
    QString photo(const QString &name) const { return home->filePath("photos/" + name); }

    bool folderHolds(const QString &folder, const QStringList &names) const
    {
        // The namespace must be written out. This member takes the same arguments, so the bare
        // name would call itself without end.
        return testing::folderHolds(home->filePath(folder), names);
    }

    bool catalogAnswers(const char *query, const QStringList &wanted) const
    {
        return testing::catalogAnswers(home->catalogFile(), query, wanted);
    }

    // Photos without a rating give no row. One moved to "best" gets that prefix, so b.png with
    // four stars there and c.png with two give "best/b.png 4" and "c.png 2", in the order of the
    // text.
    bool ratingsAre(const QStringList &wanted) const
    {
        return catalogAnswers("SELECT iif(Pathname LIKE '%/best/', 'best/', '') || Filename || ' ' || Rating "
                              "FROM Images JOIN Folders USING (FolderID) WHERE Rating > 0 ORDER BY 1",
            wanted);
    }

    // Replaces the menu of the thumbnails by the given commands, each on a line of its own. To be
    // called before the program starts.
    bool setPhotoMenu(const QByteArray &commands) const
    {
        // Setting and file belong together: the menu file is written into the catalog's folder,
        // and this names that folder as its place.
        home->set("Start/otherFlag", AppSettings::SameAsCatalog);
        return writeFile(home->filePath("catalog/default.cmenu"), "[BrowserThumbnail]\n" + commands);
    }

private slots:
    void init()
    {
        // A failed check here keeps Qt Test from running the test itself, so no test meets a home
        // without its photos.
        home = std::make_unique<ProgramHome>(programPath("vistoria"));
        QVERIFY(makePhotos(home->filePath("photos"), "png"));
    }

    // A failed check returns from the middle of a test. Qt Test calls this even then, so the next
    // test doesn't inherit the home.
    void cleanup() { home.reset(); }

    void wizardComesAtTheFirstStartOnly()
    {
        // Both rounds share one home. In the second no wizard is answered, so one that came again
        // would keep the browser from being the active window.
        for (const bool first : { true, false }) {
            QProcess *program = home->startWithoutSettings({ "." });
            if (first)
                QVERIFY(answer("^Startup Wizard$", "Return"));
            QVERIFY(hasThumbnails({ red, green, violet }));
            QVERIFY(activeWindowIs(browserTitle));
            QVERIFY(quits(program));
        }
        const QDir data(qEnvironmentVariable("XDG_DATA_HOME") + "/Vistoria");
        QVERIFY(data.exists("lumora.ini") && data.exists("Lumora.db"));
    }

    void browseOpenPageEditAndSave()
    {
        // Read before the program starts: b.png must keep these bytes until it is saved, and a.png
        // to the very end.
        const QByteArray first = readFile(photo("a.png")), second = readFile(photo("b.png"));
        QProcess *program = home->start({ "." });
        QVERIFY(select(red));
        press("Return");
        QVERIFY(activeWindowIs("^a.png") && viewerShows(red));
        press("Next");
        QVERIFY(viewerShows(green));
        press("End");
        QVERIFY(viewerShows(violet));
        press("Prior");
        QVERIFY(activeWindowIs("^b.png") && viewerShows(green));

        const QSize turned = photoSize.transposed();
        press("shift+r");
        QVERIFY(viewerShows(green, turned));
        // Read once, so the turned photo has to be on the screen already. The drag then spans 250
        // - 50 by 150 - 50, a selection of 200 by 100 pixels.
        const QPoint corner = patchesOf(green).value(0).topLeft();
        drag(corner + QPoint(50, 50), corner + QPoint(250, 150));
        press("shift+x");
        QSize cropped;
        // Besides its answer this leaves the size last seen in "cropped", which is later compared
        // with the saved file. One pixel more or less is allowed on each side. With no green on
        // the screen the size is 0 by 0 and the answer is no.
        const auto isCropped = [&] {
            cropped = patchesOf(green).value(0).size();
            return patchesOf(green).size() == 1 && qAbs(cropped.width() - 200) <= 1
                && qAbs(cropped.height() - 100) <= 1;
        };
        QVERIFY(eventually(isCropped));
        // There are two edits to take back, the crop and then the turn. Each step is awaited
        // before the next key; redoing passes through the same states in the opposite order.
        press("ctrl+z");
        QVERIFY(eventually([&] { return !isCropped(); }));
        press("ctrl+z");
        QVERIFY(viewerShows(green));
        press("ctrl+y");
        QVERIFY(viewerShows(green, turned));
        press("ctrl+y");
        QVERIFY(eventually(isCropped));
        // Turning, cropping, undoing and redoing have left the file alone; only the save below may
        // change it.
        QCOMPARE(readFile(photo("b.png")), second);

        press("ctrl+s");
        QVERIFY(answer("^Confirm Save$", "alt+y"));
        // The file is read again until it has the cropped size. A file that can't be read yet
        // gives an empty image, whose size doesn't match.
        QVERIFY(eventually([&] { return QImage(photo("b.png")).size() == cropped; }));
        QCOMPARE(QImage(photo("b.png")).pixelColor(10, 10), green);
        // Pressing Home once more does no harm, as it leads to the first photo from anywhere, so
        // it can be repeated until the viewer takes it.
        QVERIFY(repeatUntil([] { press("Home"); }, [] { return !patchesOf(red).isEmpty(); }));
        QVERIFY(quits(program));
        QCOMPARE(readFile(photo("a.png")), first);
        QVERIFY(folderHolds("photos", { "a.png", "b.png", "c.png" }));
    }

    // On a real keyboard "+", "*" and Shift with a digit are other keys than a test of widgets sends.
    void viewerAnswersToItsMainKeys()
    {
        // The JPEG copies get a folder of their own, so that the list shows each colour once.
        QVERIFY(QDir().mkdir(photo("jpeg")) && makePhotos(photo("jpeg"), "jpg"));
        // Must be set before the start. The lossless turns below are followed at once by a look at
        // their result, with no step that answers a question.
        home->set("General/showAgain", uint(DlgMessage::Quit | DlgMessage::LosslessModifiesOriginal));
        QProcess *program = home->start({ "jpeg" });
        QVERIFY(select(red));
        press("Return");
        QVERIFY(activeWindowIs("^a.jpg") && viewerShows(red));

        // Gives 0 while no red is on the screen.
        const auto shownWidth = [] { return patchesOf(red).value(0).width(); };
        // The same four keys are tried first on the main keyboard and then on the keypad. Multiply
        // and divide bring back the original size, so zooming in and zooming out both begin from a
        // known width.
        for (const bool keypad : { false, true }) {
            press(keypad ? "KP_Add" : "plus");
            QVERIFY(eventually([&] { return shownWidth() > photoSize.width(); }));
            press(keypad ? "KP_Multiply" : "asterisk");
            QVERIFY(viewerShows(red));
            press(keypad ? "KP_Subtract" : "minus");
            QVERIFY(eventually([&] { return shownWidth() < photoSize.width(); }));
            press(keypad ? "KP_Divide" : "slash");
            QVERIFY(viewerShows(red));
        }

        // Full screen is recognised by the photo's corner being elsewhere, and its end by the
        // corner coming back to this point.
        const QPoint inWindow = patchesOf(red).value(0).topLeft();
        press("F11");
        // The width is asked first because a photo that isn't drawn at the moment has its corner
        // at 0, 0, which would pass for a move.
        QVERIFY(eventually([&] { return shownWidth() && patchesOf(red).value(0).topLeft() != inWindow; }));
        press("F11");
        QVERIFY(eventually([&] { return patchesOf(red).value(0).topLeft() == inWindow; }));

        const char *const marks = "SELECT Rating || ' ' || Color FROM Images WHERE Filename = 'a.jpg'";
        // Each key works on what the ones before it left, and the answer shows rating and colour
        // together. After "5 1", for example, ctrl+0 must give "0 1": the rating goes and the
        // colour stays.
        const std::pair<const char *, const char *> markingKeys[] = { { "ctrl+5", "5 0" }, { "ctrl+shift+1", "5 1" },
            { "ctrl+0", "0 1" }, { "ctrl+shift+8", "0 8" }, { "ctrl+shift+0", "0 0" } };
        for (const auto &[key, wanted] : markingKeys) {
            press(key);
            // The key is given as the message, since the line alone wouldn't tell which round
            // failed.
            QVERIFY2(catalogAnswers(marks, { wanted }), key);
        }

        // This turn is only an edit in the viewer and is undone, so that the lossless turn below
        // starts from the unchanged photo.
        press("shift+l");
        QVERIFY(viewerShows(red, photoSize.transposed()));
        press("ctrl+z");
        QVERIFY(viewerShows(red));
        // After the dialog is closed the viewer must be active again, or the next keys would go
        // elsewhere.
        press("F12");
        QVERIFY(answer("^Settings$", "Escape") && activeWindowIs("^a.jpg"));
        press("ctrl+shift+l");
        // A lossless turn moves whole JPEG blocks, here 16 pixels wide. Turning left puts the
        // right edge on top, where a part of a block can't stay, so the width is rounded down: 300
        // would become 300 / 16 * 16 = 288. The height may keep its remainder.
        const QSize wholeBlocks(photoSize.width() / 16 * 16, photoSize.height());
        QVERIFY(viewerShows(red, wholeBlocks.transposed()) && activeWindowIs("^a.jpg"));
        QCOMPARE(QImage(photo("jpeg/a.jpg")).size(), wholeBlocks.transposed());
        press("ctrl+shift+r");
        QVERIFY(viewerShows(red, wholeBlocks) && activeWindowIs("^a.jpg"));
        // Turning back costs nothing more, because the side that is cut now is the one already
        // rounded to whole blocks.
        QCOMPARE(QImage(photo("jpeg/a.jpg")).size(), wholeBlocks);
        press("Return");
        QVERIFY(hasThumbnails({ red, green, violet }));
        QVERIFY(quits(program));
    }

    void withAltTheWheelScrollsSideways()
    {
        if (!home->isOnWayland())
            QSKIP("On X11, Qt turns it itself.");
        // Both settings have to be there before the program starts.
        home->set("Viewer/fit", 0);
        home->set("Viewer/wheelAltAction", 1);
        // Takes the place of b.png: as high as the other photos but 4000 pixels wide, so that its
        // right end lies outside the window.
        QImage panorama(4000, photoSize.height(), QImage::Format_RGB32);
        panorama.fill(green);
        // Only the last part is red; the height of 1000 is clipped to the image. The painter is a
        // temporary and ends with this statement, before the image is saved.
        QPainter(&panorama).fillRect(panorama.width() - photoSize.width(), 0, photoSize.width(), 1000, red);
        QVERIFY(panorama.save(photo("b.png")));
        home->start({ "b.png" });
        QVERIFY(activeWindowIs("^b.png") && eventually([] { return !patchesOf(green).isEmpty(); }));
        // Red must be out of sight at first, or seeing it later would prove no scrolling.
        QVERIFY(patchesOf(red).isEmpty());
        // The wheel acts on what is under the mouse, so the mouse goes to the photo first.
        xdotool(moveTo(patchesOf(green).value(0).center()));
        // Button 5 is the wheel turned down. Alt is pressed and let go within one call, so it
        // isn't left down between the tries.
        const auto turnWheel = [] { xdotool({ "keydown", "alt", "click", "--repeat", "20", "5", "keyup", "alt" }); };
        QVERIFY(repeatUntil(turnWheel, [] { return !patchesOf(red).isEmpty(); }));
    }

    void rateCategoriseAndFilter()
    {
        QProcess *program = home->start({ "." });
        QVERIFY(select(green));
        press("ctrl+4");
        // Also makes sure that the rating has reached the catalog before another photo is
        // selected.
        QVERIFY(ratingsAre({ "b.png 4" }));

        QVERIFY(select(violet));
        press("F9");
        type("Pets");
        press("Return"); // closes the list of proposals
        press("Return");
        // The joins leave out photos without a category, so the single row says that only the
        // selected photo got one.
        QVERIFY(catalogAnswers(
            "SELECT Filename || ' ' || Label FROM Images JOIN TagsTree USING (ImageID) JOIN Tags USING (TagID)",
            { "c.png Pets" }));

        // Red is tagged before the name filter hides it. The tag has to outlast both the filter
        // and its removal.
        QVERIFY(select(red));
        press("ctrl+t");
        press("ctrl+f");
        type("b.p");
        press("Return");
        QVERIFY(hasThumbnails({ green }));
        // Empties the filter's field, which still has the keyboard, and all three photos return.
        press("ctrl+a");
        press("BackSpace");
        QVERIFY(hasThumbnails({ red, green, violet }));
        // Another photo is selected on purpose: the tab of tagged files must show red, not the
        // selection.
        QVERIFY(select(violet));
        press("shift+t");
        QVERIFY(activeWindowIs("Tagged files") && hasThumbnails({ red }));
        QVERIFY(quits(program));
        // Asked again after the program has ended: the rating is kept in the file.
        QVERIFY(ratingsAre({ "b.png 4" }));
    }

    void filterByRatingAndByCatalog()
    {
        QVERIFY(QDir(photo("..")).mkdir("best"));
        QProcess *program = home->start({ "." });
        QVERIFY(select(green));
        press("ctrl+4");
        QVERIFY(select(violet));
        press("ctrl+2");
        QVERIFY(ratingsAre({ "b.png 4", "c.png 2" }));

        // The row of stars above the list begins with the one for "any"; the button before it compares.
        constexpr int starSide = 20;
        QPoint anyStars;
        // The assignment within the condition keeps the place that was found. The stars lie side
        // by side, so star n is n * 20 pixels to the right of this one, the third at 60.
        QVERIFY(eventually([&] { return !(anyStars = placeOfIcon("rating0.png", starSide)).isNull(); }));
        const auto clickStar = [&](int stars) { click(anyStars + QPoint(stars * starSide, 0)); };
        // At first the comparison is "at least": three stars leave only green with its four, two
        // stars leave green and violet.
        clickStar(3);
        QVERIFY(hasThumbnails({ green }));
        clickStar(2);
        QVERIFY(hasThumbnails({ green, violet }));
        // The button's middle is taken to be 25 pixels to the left of the first star. Each click
        // goes on to the next comparison while the two stars stay chosen. Red has no rating, so it
        // counts among "at most two" but not among "exactly two".
        click(anyStars - QPoint(starSide + 5, 0));
        QVERIFY(hasThumbnails({ red, violet })); // at most two
        click(anyStars - QPoint(starSide + 5, 0));
        QVERIFY(hasThumbnails({ violet })); // exactly two
        click(anyStars - QPoint(starSide + 5, 0));
        clickStar(0);
        QVERIFY(hasThumbnails({ red, green, violet }));

        // The catalog finds a photo wherever it has gone.
        QVERIFY(select(green));
        QVERIFY(transfer("alt+m", "^Move to$", home->filePath("best")));
        QVERIFY(ratingsAre({ "best/b.png 4", "c.png 2" }) && hasThumbnails({ red, violet }));
        // The tabs are searched from the height of the row of stars downwards. The browser must be
        // active again after the dialog, since the place of the active window is used.
        QVERIFY(activeWindowIs(browserTitle) && openCatalogFilter(anyStars.y()));
        const QPoint four = placeOfIcon("rating4.png", 16), five = placeOfIcon("rating5.png", 16);
        // Thirty pixels to the right of the icon is still within its row. Both icons' places are
        // kept, as the rows don't move during the clicks below.
        click(four + QPoint(30, 0));
        QVERIFY(activeWindowIs("Catalog filter results") && hasThumbnails({ green }));
        // One row up is three stars, which no photo has; the next is two, violet's rating. So the
        // filter takes the exact rating and not "at least".
        press("Up");
        QVERIFY(hasThumbnails({}));
        press("Up");
        QVERIFY(hasThumbnails({ violet }));
        // The same place was clicked a moment ago, and this is no double click.
        QTest::qWait(QApplication::doubleClickInterval() + 100);
        // Ctrl adds the row of four to that of two, which shows both photos. It is held by
        // separate calls because the click comes between them.
        xdotool({ "keydown", "ctrl" });
        click(four + QPoint(30, 0));
        xdotool({ "keyup", "ctrl" });
        QVERIFY(hasThumbnails({ green, violet }));
        // A click without ctrl replaces both rows by five stars, which nothing has.
        click(five + QPoint(30, 0));
        QVERIFY(hasThumbnails({}));
        QVERIFY(quits(program));
    }

    void copyMoveRenameAndDelete()
    {
        QVERIFY(QDir(photo("..")).mkdir("best"));
        // Kept for the end, when the copy, the moved file and the one in the trash are compared
        // with them.
        const QByteArray first = readFile(photo("a.png")), second = readFile(photo("b.png"));
        QProcess *program = home->start({ "." });
        QVERIFY(select(red));
        QVERIFY(transfer("alt+c", "^Copy to$", home->filePath("best")));
        QVERIFY(folderHolds("best", { "a.png" }));

        QVERIFY(select(violet));
        // Rated before it is renamed, so that "dusk.png 2" can show that the catalog followed the
        // new name.
        press("ctrl+2");
        press("F2");
        // Only the name is typed; the suffix must stay, as the file is expected to be dusk.png.
        type("dusk");
        press("Return");
        QVERIFY(folderHolds("photos", { "a.png", "b.png", "dusk.png" }));

        QVERIFY(select(green));
        press("ctrl+5");
        QVERIFY(transfer("alt+m", "^Move to$", home->filePath("best")));
        QVERIFY(folderHolds("best", { "a.png", "b.png" }) && hasThumbnails({ red, violet }));
        QVERIFY(ratingsAre({ "best/b.png 5", "dusk.png 2" }));

        QVERIFY(select(red));
        press("Delete");
        QVERIFY(answer("^Delete items$", "alt+y"));
        QVERIFY(folderHolds("photos", { "dusk.png" }) && hasThumbnails({ violet }));
        QVERIFY(activeWindowIs(browserTitle));
        QVERIFY(quits(program));
        // The deleted photo must lie in the desktop's trash with its bytes unchanged, and its copy
        // in "best" must still be there.
        QCOMPARE(readFile(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/a.png"), first);
        QCOMPARE(readFile(home->filePath("best/a.png")), first);
        // Compared by its pixels, so bytes that differ without changing the picture don't matter
        // here.
        QCOMPARE(QImage(home->filePath("best/b.png")), QImage::fromData(second));
    }

    // What is pasted comes last and is selected; refreshing sorts it in and moves every photo on by one cell.
    void deleteTakesTheClickedPhotoNotThePastedFolder()
    {
        if (home->isOnWayland())
            QSKIP("The program doesn't see this clipboard.");
        QVERIFY(writeFile(home->filePath("trip/notes.txt"), "kept"));
        // The clipboard takes ownership of this object, so it isn't deleted here.
        auto *folder = new QMimeData;
        folder->setUrls({ QUrl::fromLocalFile(home->filePath("trip")) });
        QGuiApplication::clipboard()->setMimeData(folder);
        home->start({ "." });
        QVERIFY(select(green));
        // Taken before pasting, while green is in the second cell. Once "trip" is sorted in as the
        // first, red moves from the first cell to this point.
        const QPoint secondCell = patchesOf(green).value(0).center();
        press("ctrl+v");
        QVERIFY(folderHolds("photos/trip", { "notes.txt" }));
        // F5 is repeated until red covers the point; a click before that would hit another photo.
        QVERIFY(repeatUntil([] { press("F5"); }, [&] { return patchesOf(red).value(0).contains(secondCell); }));

        click(secondCell);
        press("Delete");
        QVERIFY(answer("^Delete items$", "alt+y"));
        // a.png is gone and the pasted folder, which had been selected, is still there with its
        // file.
        QVERIFY(folderHolds("photos", { "b.png", "c.png" }));
        QVERIFY(folderHolds("photos/trip", { "notes.txt" }));
    }

    void sameTabsComeBack()
    {
        // Set before the first start, so that quitting asks about the session.
        home->set("Start/sessionFlag", 0);
        QProcess *program = home->start({ "." });
        QVERIFY(select(green));
        press("Return");
        QVERIFY(viewerShows(green));
        press("ctrl+q");
        QVERIFY(answer("^Session$", "alt+y"));
        // The question is answered above, so here only the end of the program is awaited. The
        // session has to be saved before the second start.
        QVERIFY(endsWell(program));

        // No argument names a photo, so b.png and the second tab can come only from the saved
        // session.
        home->start({}, ".");
        QVERIFY(activeWindowIs("^b.png") && viewerShows(green));
        press("ctrl+Tab");
        QVERIFY(activeWindowIs("photos/ - Vistoria$") && hasThumbnails({ red, green, violet }));
    }

    void keysStayWithTheFilesWhenAPanelIsDetached()
    {
        QProcess *program = home->start({ "." });
        QVERIFY(select(red));
        // Drawn by the program's own style, so that the button can be found on the screen by its
        // picture.
        const QImage detach
            = FlatStyle().standardIcon(QStyle::SP_TitleBarNormalButton, nullptr, nullptr).pixmap(16).toImage();
        const QPoint place = placeOf(detach);
        QVERIFY(!place.isNull());
        click(place);
        // A Wayland desktop gives each new window the keyboard.
        QVERIFY(eventually([&] { return activeTitle() == "Folders" || placeOf(detach) != place; }));
        // The key must reach the list of photos although the panel may now be a window of its own.
        press("Right");
        // The thumbnail is one of the two; the other appears because green is now the selected
        // photo.
        QVERIFY(eventually([] { return patchesOf(green).size() == 2; }));
        QVERIFY(quits(program));
    }

    // The bar may lie over the menus, and Qt can't move it there.
    void aDetachedToolBarIsMovedByItsTitle()
    {
        if (!home->isOnWayland())
            QSKIP("On X11, Qt moves it itself.");
        // Gives floating windows a title bar, which the drags below take hold of.
        QProcess::execute("swaymsg", { "-q", "default_floating_border normal" });
        home->start({ "." });
        QVERIFY(select(red));
        // The handle is at the window's left edge, at the height of the bar's icons.
        const QPoint handle(activeWindow().place.left() + 8, placeOfIcon("cmd_batchConvert.png", 24).y());
        drag(handle, handle + QPoint(300, 300));
        QVERIFY(activeWindowIs("^ToolBar"));
        const QPoint way(0, 50);
        QRect place; // which the desktop may still change
        // Each try gives the bar the focus and reads its place anew, for an earlier try may have
        // moved it. The title is held at its middle, 10 pixels above the window's contents.
        const auto move = [&] {
            QProcess::execute("swaymsg", { "-q", "[title=^ToolBar] focus" });
            place = activeWindow().place;
            const QPoint title = place.topLeft() + QPoint(place.width() / 2, -10);
            drag(title, title + way);
        };
        // The bar must have gone exactly as far as the mouse, 50 pixels down from where this try
        // found it.
        QVERIFY(repeatUntil(move, [&] { return activeWindow().place == place.translated(way); }));
    }

    // The desktop repaints only those places that the program calls changed.
    void scaledScreenShowsEachChange()
    {
        if (!home->isOnWayland())
            QSKIP("X11 has no scaled screens.");
        // The result is checked because without the scale the rest would prove nothing.
        QCOMPARE(QProcess::execute("swaymsg", { "output", "*", "scale", "2" }), 0);
        home->start({ "." });
        // The second selection changes a screen that is already drawn, so it must be repainted to
        // be seen.
        QVERIFY(select(red) && select(violet));
    }

    // A Wayland desktop shows a menu that has no room elsewhere than the program wants it.
    void aMenuChoosesWhatIsUnderTheMouse()
    {
        if (!home->isOnWayland())
            QSKIP("On X11, Qt places the menus itself.");
        // Eighteen entries make the menu too high for the room below the photo. The submenu for
        // the rating comes first, at the end that will reach above the window.
        QVERIFY(
            setPhotoMenu("cmd_ratingM\ncmd_open\ncmd_fullscreen\ncmd_openWith\ncmd_openExplorer\ncmd_openAll\n"
                         "cmd_cutFile\ncmd_copyFile\ncmd_copyFileTo\ncmd_moveFileTo\ncmd_deleteFile\ncmd_renameFile\n"
                         "cmd_newFolder\ncmd_print\ncmd_metadataM\ncmd_convert\ncmd_batchRename\ncmd_properties\n"));
        home->start({ "." });
        QVERIFY(select(green));
        QProcess::execute("swaymsg", { "-q", "floating enable, resize set 1200 700, move position 200 450" });
        // The window is moved while this goes on, so the photo's place may be read only once it
        // lies below the window's new top at 450.
        QVERIFY(eventually([] { return patchesOf(green).value(0).top() > 450; }));
        const QPoint photo = patchesOf(green).value(0).center();
        // The right button stays down: the menu opens, the mouse goes to an entry, and letting go
        // there chooses it.
        xdotool(moveTo(photo) + QStringList{ "mousedown", "3" });
        QPoint item;
        QVERIFY(eventually([&] { return !(item = placeOfIcon("cmd_batchRename.png", 16)).isNull(); }));
        // A menu passes over the first move, and takes for one those that come while it is busy.
        for (int way : { 40, 30, 20, 10, 0 }) {
            xdotool(moveTo(item + QPoint(way, 0)));
            QTest::qWait(100);
        }
        xdotool({ "mouseup", "3" });
        // The dialog's title tells that the entry under the mouse was chosen and not a neighbour.
        QVERIFY(answer("^Batch rename", "Escape"));

        // The menu reaches above the window, and its submenu opens beside its first item.
        QPoint first, fair;
        const auto openMenu = [&] { xdotool(moveTo(photo) + QStringList{ "click", "3" }); };
        // The entry must lie above the window's top at 450. Its y has to be more than 0 as well,
        // since an icon that isn't found gives the point 0, 0.
        QVERIFY(repeatUntil(
            openMenu, [&] { return (first = placeOfIcon("cmd_rating.png", 16)).y() > 0 && first.y() < 450; }));
        click(first);
        QVERIFY(eventually([&] { return !(fair = placeOfIcon("rating2.png", 16)).isNull(); }));
        // The submenu must open near its entry, so its row for two stars may be less than 100
        // pixels below it.
        QVERIFY(fair.y() - first.y() < 100);
        click(fair);
        QVERIFY(ratingsAre({ "b.png 2" }));
    }

    void aMenuAtTheRightEdgeIsAtTheMouse()
    {
        if (!home->isOnWayland())
            QSKIP("On X11, Qt places the menus itself.");
        home->start({ "." });
        QVERIFY(activeWindowIs("photos/ - Vistoria$"));
        QProcess::execute("swaymsg", { "-q", "floating enable, resize set 1500 800, move position 80 50" });
        // The move must be over before the window's edge is used for the mouse's place.
        QVERIFY(eventually([] { return activeWindow().place.x() == 80; }) && select(violet));
        const QPoint mouse = activeWindow().place.topRight() + QPoint(-60, 250);
        xdotool(moveTo(mouse) + QStringList{ "click", "3" });
        QPoint item;
        QVERIFY(eventually([&] { return !(item = placeOfIcon("cmd_batchRename.png", 16)).isNull(); }));
        constexpr int menuWidth = 320;
        // The icon stands at the left of its entry, so a menu at the mouse has it less than one
        // menu's width away. With the mouse at x = 1519, for instance, it must be to the right of
        // 1199.
        QVERIFY(mouse.x() - item.x() < menuWidth);
    }

    void menuOfADetachedToolBarOpensBesideItsButton()
    {
        if (!home->isOnWayland())
            QSKIP("On X11, Qt places the menus itself.");
        home->start({ "." });
        QVERIFY(select(red));
        QPoint docked, button, item;
        // Serves twice. While "docked" is still null it tells that the button is found at all;
        // once "docked" is set it tells that the button is elsewhere. Each call also brings
        // "button" up to date.
        const auto hasMoved = [&] {
            button = placeOfIcon("cmd_rating.png", 24);
            return !button.isNull() && button != docked;
        };
        QVERIFY(eventually(hasMoved));
        docked = button;
        // The handle is at the window's left edge beside the button, and the arrow that opens the
        // menu is 25 pixels to the right of the icon.
        const QPoint handle(activeWindow().place.x() + 10, docked.y()), arrow(25, 0);
        QVERIFY(repeatUntil([&] { drag(handle, handle + QPoint(300, 400)); }, hasMoved));
        // The button is looked for again before each click, as the bar may still be on its way,
        // and nothing is clicked while it can't be found.
        const auto openMenu = [&] {
            if (hasMoved())
                click(button + arrow);
        };
        QVERIFY(repeatUntil(openMenu, [&] { return !(item = placeOfIcon("rating2.png", 16)).isNull(); }));
        // Sideways and vertical distance are added: 30 across and 60 down would be 90.
        QVERIFY((item - button).manhattanLength() < 200);
        click(item);
        QVERIFY(ratingsAre({ "a.png 2" }));
    }

    // Without room below its field, the desktop shows a list above it. Qt wants it elsewhere after the next key.
    void aClickBesideSuggestionsChoosesNone()
    {
        if (!home->isOnWayland())
            QSKIP("On X11, Qt places the list itself.");
        home->start({ "." });
        QVERIFY(select(green));
        press("F9");
        // The window reaches so far down that the list has no room below the field.
        QProcess::execute("swaymsg", { "-q", "floating enable, resize set 1600 1000, move position 0 220" });
        QVERIFY(eventually([] { return activeWindow().place.top() == 220; }));
        // Meant to lie under the field, where Qt takes the list to be although the desktop shows
        // it above.
        const QPoint belowField = activeWindow().place.bottomLeft() + QPoint(150, -230);
        // The first letter opens the list and the second makes Qt place it anew. The pauses let
        // both happen before the clicks.
        for (const char *letter : { "F", "l" }) {
            type(letter);
            QTest::qWait(500);
        }
        click(belowField);
        click(belowField - QPoint(0, 30));
        // Replaces the letters typed so far. If a click had chosen a suggestion, the catalog would
        // hold another category besides "Pets".
        press("ctrl+a");
        type("Pets");
        press("Return"); // closes the list of proposals
        press("Return");
        QVERIFY(catalogAnswers(
            "SELECT Filename || ' ' || Label FROM Images JOIN TagsTree USING (ImageID) JOIN Tags USING (TagID)",
            { "b.png Pets" }));
    }

    // In the right half of the screen there is no room on the right of its menu.
    void submenuLeavesItsMenuFree()
    {
        QVERIFY(setPhotoMenu("cmd_ratingM\n"));
        QVERIFY(writeFile(home->filePath("trip/notes.txt"), ""));
        home->start({ "." }, "trip");
        // The first window must be there before the second is started, so that the second ends up
        // active and is the one that is placed.
        QVERIFY(activeWindowIs("trip/ - Vistoria$"));
        home->start({ "." });
        QVERIFY(activeWindowIs("photos/ - Vistoria$"));
        placeActiveWindow({ 800, 0, 800, 900 });
        QVERIFY(eventually([] { return activeWindow().place.x() >= 800; }) && select(violet));

        const QPoint photo = patchesOf(violet).value(0).center();
        xdotool(moveTo(photo) + QStringList{ "click", "3" });
        // Waits for an entry's icon and returns its place, or a null point if it doesn't appear;
        // the callers judge by that.
        const auto rowOf = [&](const char *icon) {
            QPoint row;
            eventually([&] { return !(row = placeOf(namedIcon(icon).pixmap(16).toImage(), photo.y())).isNull(); });
            return row;
        };
        const QPoint menu = rowOf("cmd_rating.png");
        click(menu);
        QVERIFY(!rowOf("rating2.png").isNull());
        // The second click on the same entry shows that the submenu doesn't cover it. Otherwise it
        // would choose something from the submenu, and the rating would not be two.
        click(menu);
        click(rowOf("rating2.png"));
        QVERIFY(ratingsAre({ "c.png 2" }));
    }

    void enlargedSubmenuLeavesItsMenuFree()
    {
        if (!home->isOnWayland())
            QSKIP("On X11, Qt places the menus itself.");
        QVERIFY(setPhotoMenu("cmd_open\ncmd_fullscreen\ncmd_openAll\ncmd_cutFile\ncmd_copyFile\ncmd_copyFileTo\n"
                             "cmd_moveFileTo\ncmd_deleteFile\ncmd_renameFile\ncmd_ratingM\n"));
        // The program inherits the factor when it is started. It is removed right afterwards, so
        // that later programs don't get it too.
        qputenv("QT_SCALE_FACTOR", "2");
        home->start({ "." });
        qunsetenv("QT_SCALE_FACTOR");
        QVERIFY(select(red));
        const QPoint mouse = patchesOf(red).value(0).center();
        // Takes a picture of a part of the menu above its last entry, where an overlapping submenu
        // would be seen.
        const auto itemsAbove = [&] {
            return QGuiApplication::primaryScreen()
                ->grabWindow(0, mouse.x() + 250, mouse.y() + 250, 200, 100)
                .toImage();
        };
        const QImage list = itemsAbove();
        xdotool(moveTo(mouse) + QStringList{ "click", "3" });
        QVERIFY(eventually([&] { return itemsAbove() != list; }));
        QTest::qWait(500); // until all of it is painted
        const QImage free = itemsAbove();
        // With nothing chosen yet, Up goes to the last entry, the one with the submenu, and Right
        // opens it.
        press("Up");
        press("Right");
        // The check is that nothing changes, so there is no event to await and a fixed time has to
        // do.
        QTest::qWait(500);
        QCOMPARE(itemsAbove(), free);
        // One step down from where Right has led is the entry for one star. The rating also proves
        // that the submenu was really open.
        press("Down");
        press("Return");
        QVERIFY(ratingsAre({ "a.png 1" }));
    }

    void whatIsDraggedIsSeen()
    {
        if (!home->isOnWayland())
            QSKIP("On X11, Qt shows the picture itself.");
        for (int i = 0; i < 100; ++i) // so that the list can scroll
            QVERIFY(writeFile(photo(QString("note%1.txt").arg(i)), ""));
        home->start({ "." });
        QVERIFY(select(violet));
        press("F9");
        // A point in the list of categories, which F9 has brought up in the window's lower left.
        const QPoint category = activeWindow().place.bottomLeft() + QPoint(80, -150);
        const QPoint besidePhotos = patchesOf(violet).value(0).center() + QPoint(250, 0);
        // The colour of one pixel 100 pixels to the right of where the drag ends. It differs from
        // the empty ground when the dragged picture is drawn there.
        const auto colorThere = [&] {
            const QPoint besideMouse = besidePhotos + QPoint(100, 0);
            const QPixmap pixel
                = QGuiApplication::primaryScreen()->grabWindow(0, besideMouse.x(), besideMouse.y(), 1, 1);
            return pixel.toImage().pixelColor(0, 0);
        };
        const QColor ground = colorThere();
        // The panel may still be on its way.
        QRect before, after;
        // Each try is a whole drag, with the button let go at its end even if nothing was seen.
        // Colour and place are read before that, while the drag still goes on.
        QVERIFY(eventually([&] {
            before = patchesOf(violet).value(0);
            xdotool(moveTo(category) + QStringList{ "mousedown", "1" });
            constexpr int steps = 50;
            // The way is covered in 50 equal steps, as a real mouse would: 500 pixels would be 10
            // at a time. The last step is exactly the goal.
            for (int i = 1; i <= steps; ++i)
                xdotool(moveTo(category + (besidePhotos - category) * i / steps));
            QTest::qWait(500);
            const bool isSeen = colorThere() != ground;
            after = patchesOf(violet).value(0);
            xdotool({ "mouseup", "1" });
            return isSeen;
        }));
        QCOMPARE(after, before); // the list scrolls only while the mouse is at its edge
    }

    void ctrlAfterTheClickCopiesAndAQuestionHearsTheKeys()
    {
        QVERIFY(QDir().mkdir(photo("album")));
        home->start({ "." });
        QVERIFY(select(violet)); // a click on what is dragged next would make a double one
        // Both places are read before the drags, while the list is at rest.
        const QPoint from = patchesOf(red).value(0).center(), next = patchesOf(green).value(0).center();
        // The folder comes before the photos, so it is as far to the left of red as green is to
        // the right: with red at x = 300 and green at 450, it is at 150.
        const QPoint album = from - (next - from);
        // These names hide the functions for the keyboard within this test, so keys are sent by
        // xdotool here.
        const QStringList pause{ "sleep", "0.3" }, press{ "mousedown", "1" }, release{ "mouseup", "1" };
        // A short first move starts the drag, and the folder is approached in two steps, with
        // pauses that give the program time to follow.
        const QStringList way
            = moveTo(from - QPoint(30, 10)) + pause + moveTo(album + QPoint(10, 10)) + pause + moveTo(album) + pause;
        // Ctrl goes down only after the mouse button, so the program must notice it during the
        // drag.
        const auto copy = [&] { xdotool(moveTo(from) + press + QStringList{ "keydown", "ctrl" } + way + release); };
        const bool isCopied = repeatUntil(copy, [&] { return QFile::exists(photo("album/a.png")); });
        // Let go before the result is checked, because a failed check would return and leave the
        // key down.
        xdotool({ "keyup", "ctrl" });
        QVERIFY(isCopied && folderHolds("photos", { "a.png", "b.png", "c.png" }));

        // Without ctrl the drop brings a question. Escape must reach it and leave every photo
        // where it is.
        const auto drop = [&] { xdotool(moveTo(from) + press + way + release); };
        QVERIFY(repeatUntil(drop, [] { return activeTitle() == "Vistoria"; }));
        QVERIFY(answer("^Vistoria$", "Escape"));
        QVERIFY(activeWindowIs(browserTitle));
        QVERIFY(folderHolds("photos", { "a.png", "b.png", "c.png" }));
    }

    // Qt repeats a key until the desktop tells that it was let go.
    void aBusyDesktopRepeatsNoKey()
    {
        if (!home->isOnWayland())
            QSKIP("The X server repeats the keys itself.");
        home->start({ "." });
        QVERIFY(select(red));
        xdotool({ "keydown", "Right" });
        QTest::qWait(100);
        // The key is let go while the desktop is busy, so the program can't learn of it in time.
        // The second that follows is long enough for repeats to begin.
        home->setDesktopBusy(true);
        xdotool({ "keyup", "Right" });
        QTest::qWait(1000);
        home->setDesktopBusy(false);
        // One step from red is green, so the rating must be b.png's. A repeated key would have
        // gone on to c.png.
        press("ctrl+2");
        QVERIFY(ratingsAre({ "b.png 2" }));
    }

    // Some desktops give the keyboard to the window that was clicked, though a question is open.
    void questionGetsTheKeysAfterAClickBesideIt()
    {
        home->start({ "." });
        QVERIFY(select(red));
        // Measured while the browser is still the active window; afterwards it would be the
        // question's place.
        const QPoint beside = activeWindow().place.bottomLeft() + QPoint(20, -60);
        press("Delete");
        QVERIFY(activeWindowIs("^Delete items$"));
        click(beside);
        // A busy desktop may still be moving the keyboard when the first press comes.
        bool isDeleted = false;
        // The second press comes only if the first has deleted nothing.
        for (int i = 0; i < 2 && !isDeleted; ++i) {
            press("alt+y");
            isDeleted = folderHolds("photos", { "b.png", "c.png" });
        }
        QVERIFY(isDeleted);
    }

    void noWindowHidesAQuestion()
    {
        home->start({ "." });
        QVERIFY(select(red));
        press("ctrl+shift+f");
        QVERIFY(activeWindowIs("^Search$"));
        // A point within the search window, kept for the click on it while the question is open.
        const QPoint search = activeWindow().place.bottomRight() - QPoint(60, 100);
        const auto clickPhoto = [] { click(patchesOf(red).value(0).center()); }; // the search may lie over a part of it
        // Brings the browser back to the front, so that Delete goes to the photo and not to the
        // search.
        QVERIFY(repeatUntil(clickPhoto, [] { return activeTitle().endsWith("photos/ - Vistoria"); }));
        press("Delete");
        QVERIFY(activeWindowIs("^Delete items$"));
        click(search);
        // The click on the other window must not take the keyboard from the question; the answer
        // below then reaches it.
        QVERIFY(activeWindowIs("^Delete items$"));
        press("alt+y");
        QVERIFY(folderHolds("photos", { "b.png", "c.png" }));
    }
};

TEST_CLASS(DailyUseTest)
#include "dailyuse_test.moc"
