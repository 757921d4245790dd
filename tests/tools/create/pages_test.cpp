// Pictures become the pages of one file, and one picture becomes many.
#include "core/appsettings.h"
#include "core/jobsettings.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"

#include "image/loadoptions.h"
#include "image/losses.h"
#include "image/zovfrontend.h"
#include "tools/create/dlgcreatemulti.h"
#include "tools/create/dlgsplit.h"
#include "tools/create/multipageprocess.h"
#include "tools/create/splitprocess.h"
#include "views/fields/myfolderedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSettings>
#include <QSpinBox>

using namespace testing;

// The processes here run in threads of their own: create and split start them, wait, and read the
// results only then. Dialog tests register their handlers before the modal run. Each test gets a
// new folder, but the application's settings are shared, so tests that depend on stored choices
// remove them.
class PagesTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> folder;

    QString path(const QString &name) const { return folder->filePath(name); }

    // Joins the labels of the rows, so that one comparison covers their number, their order and
    // the page numbers.
    static QString names(const FileListModel &model)
    {
        QStringList texts;
        for (int row = 0; row < model.rowCount(); ++row)
            texts.append(model.index(row, 0).data().toString());
        return texts.join('|');
    }

    // True when the file is complete.
    static bool create(const QList<PageEntry> &pages, const QString &path, const char *format)
    {
        CreateMultiPageProcess process(
            pages, path, platform::WriteAs::thisFile(path), zovGetFormatIndexByName(format), SaveSettings());
        giveSettings(&process);
        // start returns at once. Without wait, isDone would be asked while the pages are still
        // being written.
        process.start();
        process.wait();
        return process.isDone();
    }

    // Returns the files that could not be read; those that could not be written go to the optional
    // list. Both are taken after wait, when the thread no longer changes them.
    static QStringList split(const QStringList &files, const SplitParams &params, QStringList *unwritten = nullptr)
    {
        SplitProcess process(pictureSources(files), params, SaveSettings());
        giveSettings(&process);
        process.start();
        process.wait();
        if (unwritten)
            *unwritten = process.unwritten;
        return process.unreadable;
    }

private slots:
    void initTestCase() { startImageLibrary(); }
    void init() { folder = std::make_unique<QTemporaryDir>(); }

    void pagesOfOneFile_data()
    {
        QTest::addColumn<QString>("format");
        QTest::addColumn<bool>("readsPages");
        QTest::newRow("tiff") << "tiff" << true;
        QTest::newRow("dcx") << "dcx" << true;
        QTest::newRow("pdf") << "pdf" << false;
        QTest::newRow("ico") << "ico" << true;
        QTest::newRow("psd") << "psd" << false;
    }

    void pagesOfOneFile()
    {
        QFETCH(QString, format);
        QFETCH(bool, readsPages);
        // The pages differ in size, orientation and colour depth, so a format has to cope with a
        // mixed file. Orientation 6 makes the 64 x 32 photo an upright 32 x 64.
        QVERIFY(writeJpeg(path("turned.jpg"), quadrants(64, 32), 6)
            && quadrants(48, 48).convertToFormat(QImage::Format_Grayscale8).save(path("b.png")));
        const QString target = path("out." + format);
        QVERIFY(
            create({ { path("turned.jpg") }, { path("b.png") }, { path("turned.jpg") } }, target, qPrintable(format)));
        QVERIFY(QFileInfo(target).size() > 0);
        if (!readsPages)
            return;

        LoadMultiPageProcess loading({ { target }, { path("missing.png") }, { path("b.png") } }, true);
        giveSettings(&loading);
        loading.start();
        loading.wait();
        FileListModel model;
        model.setEntries(loading.pages);
        const QString name = "out." + format;
        // Pages are numbered from 1, and a file with a single page gets no number. The missing
        // file leaves no row but is reported as unreadable.
        QCOMPARE(names(model), QString("%1 [1]|%1 [2]|%1 [3]|b.png").arg(name));
        QCOMPARE(loading.unreadable, QStringList(path("missing.png")));
        // The first page is the turned photo, so its thumbnail has to be taller than wide; the
        // second one is square.
        QVERIFY(loading.pages[0].thumbnail.height() > loading.pages[0].thumbnail.width());
        QCOMPARE(loading.pages[1].thumbnail.height(), loading.pages[1].thumbnail.width());
    }

    void pagesOfDocumentsStaySharp()
    {
        if (!zovGhostscriptAvailable())
            QSKIP("no Ghostscript");
        // A photo with a pixel for each point, and a sheet of letter paper.
        for (const auto &[size, dpi, expected] : { std::tuple(QSize(3600, 2400), 72, QSize(3600, 2400)),
                 std::tuple(QSize(425, 550), 50, QSize(2550, 3300)) }) {
            Bitmap page = Bitmap::fromImage(quadrants(size.width(), size.height()));
            page.setDpi(dpi, dpi, false);
            QVERIFY(!ZOV::saveWithSettings(path("a.pdf"), platform::WriteAs::ownFile(), page.zovBitmap(),
                zovGetFormatIndexByName("pdf"), SaveSettings()));
            QVERIFY(create({ { path("a.pdf") } }, path("a.tif"), "tiff"));
            QCOMPARE(ZOV::probeImageSize(path("a.tif")), expected);
        }

        // Tiles are as many as the preview shows.
        SplitParams params;
        params.folder = folder->path() + '/';
        params.formatIndex = zovGetFormatIndexByName("png");
        params.bySize = true;
        // The loop has left the letter page in a.pdf. Its 3300 rows make two tiles, of 1700 and
        // 1600. Read at 72 dpi it would have 612 x 792 pixels and give just one.
        params.tile = QSize(2550, 1700);
        split({ path("a.pdf") }, params);
        QCOMPARE(QDir(folder->path()).entryList({ "a_*.png" }).size(), 2);
    }

    void listedFilesBecomeTheirPages()
    {
        QVERIFY(quadrants(9, 9).save(path("a.png"))
            && create({ { path("a.png") }, { path("a.png") } }, path("b.tif"), "tiff"));
        // b.tif has two pages, so the dialog asks whether to list them. After No each file has one
        // row until the box is checked; after Yes the pages are there from the start.
        for (const auto answer : { QMessageBox::No, QMessageBox::Yes }) {
            DlgCreateMulti dialog(nullptr);
            whenShown<QMessageBox>(&dialog, [&](QMessageBox *box) { box->button(answer)->click(); });
            whenShown<DlgCreateMulti>(&dialog, [&](DlgCreateMulti *) {
                const auto *model = dialog.findChild<FileListModel *>();
                auto *allPages = dialog.findChild<QCheckBox *>("cbAllImages");
                QCOMPARE(allPages->isChecked(), answer == QMessageBox::Yes);
                if (!allPages->isChecked()) {
                    QCOMPARE(names(*model), QString("a.png|b.tif|a.png"));
                    allPages->click();
                }
                QCOMPARE(names(*model), QString("a.png|b.tif [1]|b.tif [2]|a.png"));
                dialog.reject();
            });
            dialog.runCreateMultiDialog({ path("a.png"), path("b.tif"), path("a.png") });
            // Removes what this pass has stored, so that the second answer meets a fresh dialog.
            AppSettings::instance()->settings().remove("CreateMulti");
        }
    }

    void theNameIsCompleted()
    {
        QVERIFY(quadrants(48, 48).save(path("a.png")));
        // Index 0 is TIFF and 1 is PDF. The .5 is no extension of a picture and stays in the name;
        // .tif gives way to the chosen PDF; .TIFF already fits its format and is left as typed.
        const std::tuple<const char *, int, const char *> cases[] = { { "Report 12.5", 1, "Report 12.5.pdf" },
            { "scan", 0, "scan.tif" }, { "scan.tif", 1, "scan.pdf" }, { "pages.TIFF", 0, "pages.TIFF" } };
        for (const auto &[typed, format, expected] : cases) {
            DlgCreateMulti dialog(nullptr);
            // A lambda cannot capture structured bindings in C++17, hence the copies with the same
            // names.
            whenShown<DlgCreateMulti>(&dialog, [&, typed = typed, format = format](DlgCreateMulti *) {
                dialog.findChild<MyFolderEdit *>()->setFolder(folder->path());
                dialog.findChild<QLineEdit *>("leFilename")->setText(typed);
                dialog.findChild<QComboBox *>("cbFormat")->setCurrentIndex(format);
                dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
            });
            dialog.runCreateMultiDialog({ path("a.png") });
            QVERIFY2(QFile::exists(path(expected)), expected);
        }
        DlgCreateMulti dialog(nullptr);
        whenShown<DlgCreateMulti>(&dialog, [&](DlgCreateMulti *) {
            dialog.findChild<MyFolderEdit *>()->setFolder(folder->path());
            dialog.findChild<QLineEdit *>("leFilename")->clear();
            // Real key strokes, because setText does not emit textEdited. The format box is not
            // touched here: the typed extension has to choose the format.
            QTest::keyClicks(dialog.findChild<QLineEdit *>("leFilename"), "favicon.ico");
            dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        });
        dialog.runCreateMultiDialog({ path("a.png") });
        QVERIFY(QFile::exists(path("favicon.ico")));
    }

    void iconsHaveTheirLimit()
    {
        // An icon may have up to 256 pixels on a side. The second picture exceeds that by one, in
        // its height, and must be refused.
        QVERIFY(quadrants(256, 20).save(path("a.png")) && quadrants(20, 257).save(path("b.png")));
        QVERIFY(create({ { path("a.png") } }, path("a.ico"), "ico"));
        QVERIFY(!create({ { path("b.png") } }, path("b.ico"), "ico"));
    }

    void onlyAChosenFolderIsRemembered()
    {
        // Returns the folder that the dialog proposes, read before another one is set. cleanPath
        // makes it comparable, for example without a slash at its end.
        const auto folderOf = [](const QString &file, const QString &chosen) {
            QString proposed;
            DlgCreateMulti dialog(nullptr);
            whenShown<DlgCreateMulti>(&dialog, [&](DlgCreateMulti *) {
                auto *edit = dialog.findChild<MyFolderEdit *>();
                proposed = QDir::cleanPath(edit->folder());
                if (!chosen.isEmpty())
                    edit->setFolder(chosen);
                dialog.reject();
            });
            dialog.runCreateMultiDialog({ file });
            return proposed;
        };
        QSettings &settings = AppSettings::instance()->settings();
        settings.remove("CreateMulti/folder");
        QVERIFY(QDir(folder->path()).mkpath("1911") && QDir(folder->path()).mkpath("1912"));
        QVERIFY(quadrants(8, 8).save(path("1911/a.png")) && quadrants(8, 8).save(path("1912/a.png")));
        QCOMPARE(folderOf(path("1911/a.png"), {}), path("1911"));
        // 1911 was only proposed in the first run, so it is not remembered, and the file's own
        // folder is proposed again. This time 1911 is set by hand, and the third run has to offer
        // it although the file is in 1912.
        QCOMPARE(folderOf(path("1912/a.png"), path("1911")), path("1912"));
        QCOMPARE(folderOf(path("1912/a.png"), {}), path("1911"));
        settings.remove("CreateMulti/folder");
    }

    void aFailureLeavesTheOldFile()
    {
        QVERIFY(quadrants(10, 10).save(path("a.png")) && writeFile(path("out.tif"), "old"));
        // The first page can be read and the second cannot, so the job fails when part of the work
        // is done. Neither this nor an empty list may touch the file that is already there.
        QVERIFY(!create({ { path("a.png") }, { path("missing.png") } }, path("out.tif"), "tiff"));
        QVERIFY(!create({}, path("out.tif"), "tiff"));
        QCOMPARE(readFile(path("out.tif")), QByteArray("old"));
        QVERIFY(!create({ { path("a.png") } }, path("missing/out.tif"), "tiff"));
    }

    void aFileMayTakeItsOwnPlace()
    {
        QVERIFY(quadrants(10, 10).save(path("a.png")) && create({ { path("a.png") } }, path("a.tif"), "tiff"));
        // The target is also the source of both pages. It must not be replaced before they have
        // been read, or the second page would be lost.
        QVERIFY(create({ { path("a.tif") }, { path("a.tif") } }, path("a.tif"), "tiff"));
        ZovFileInfo info;
        QVERIFY(ZOV::loadInfo(path("a.tif"), info, true));
        QCOMPARE(info.info.imageCount, 2);

        // Gives -1 if the file is not among the pages, so overwriting it is no matter of lost
        // pages; otherwise the flag for pages that the new file would lack, or 0.
        const auto lostPages = [&](const QList<PageEntry> &pages) {
            const auto losses = lossesOfSource(path("a.tif"), pages, zovGetFormatIndexByName("tiff"), SaveSettings());
            return losses ? int(*losses & Loss::Pages) : -1;
        };
        QCOMPARE(lostPages({ { path("a.png") } }), -1);
        // The entry stands for one page of a file that now has two, so the other would be lost. In
        // the next case both are listed, and their reversed order does not count as a loss.
        QCOMPARE(lostPages({ { path("a.png") }, { path("a.tif") } }), int(Loss::Pages));
        QCOMPARE(lostPages({ { { path("a.tif"), 1 } }, { { path("a.tif"), 0 } } }), 0);
    }

    void rowsMove()
    {
        FileListModel model;
        model.setEntries({ { { "/p/a" } }, { { "/p/b", 1 } }, { { "/p/c" } } });
        // A persistent index follows its row only if the model announces the move properly, so it
        // also checks the signals of the model.
        const QPersistentModelIndex last = model.index(2, 0);
        model.move(2, 1);
        QCOMPARE(names(model), QString("a|c|b [2]"));
        QCOMPARE(last.row(), 1);
        model.move(0, 1);
        // Moves beyond the first or last row are ignored.
        model.move(0, -1);
        model.move(2, 3);
        QCOMPARE(names(model), QString("c|a|b [2]"));
        // Both numbers refer to the rows before the removal. Taking out row 0 first without
        // allowing for the shift would miss b, which moves up to row 1.
        model.remove({ 0, 2 });
        QCOMPARE(names(model), QString("a"));
    }

    void tiles_data()
    {
        QTest::addColumn<bool>("bySize");
        QTest::addColumn<QSize>("picture");
        QTest::addColumn<QSize>("wanted");
        QTest::addColumn<QString>("tiles");
        // Tiles by count are rounded up and the last one takes the rest: 100 / 3 gives 34, 34 and
        // 32.
        QTest::newRow("by count") << false << QSize(100, 20) << QSize(3, 1) << "34x20 34x20 32x20";
        // 10 / 6 is rounded up to 2, and with 2 columns each the picture is used up after five
        // tiles.
        QTest::newRow("fewer than asked for") << false << QSize(10, 5) << QSize(6, 1) << "2x5 2x5 2x5 2x5 2x5";
        // The tiles go row by row, and the remainders of 50 columns and 20 rows become smaller
        // tiles at the right and at the bottom.
        QTest::newRow("by size") << true << QSize(250, 120) << QSize(100, 100)
                                 << "100x100 100x100 50x100 100x20 100x20 50x20";
        QTest::newRow("larger than the picture") << true << QSize(30, 20) << QSize(100, 100) << "30x20";
    }

    void tiles()
    {
        QFETCH(bool, bySize);
        QFETCH(QSize, picture);
        QFETCH(QSize, wanted);
        QFETCH(QString, tiles);
        // Noise has no even areas, so a first tile cut out at the wrong place would not pass the
        // comparison at the end.
        const QImage image = noise(picture.width(), picture.height());
        QVERIFY(image.save(path("a.png")));
        SplitParams params;
        params.bySize = bySize;
        (bySize ? params.tile : params.count) = wanted;
        params.folder = folder->path() + '/';
        params.formatIndex = zovGetFormatIndexByName("png");
        QVERIFY(split({ path("a.png") }, params).isEmpty());
        QStringList sizes;
        // Ends at the first number without a file, so a gap in the numbering shortens the list and
        // fails the test.
        for (int i = 1; QFile::exists(path(QString("a_%1.png").arg(i))); ++i) {
            const QSize size = QImage(path(QString("a_%1.png").arg(i))).size();
            sizes.append(QString("%1x%2").arg(size.width()).arg(size.height()));
        }
        QCOMPARE(sizes.join(' '), tiles);
        QCOMPARE(QImage(path("a_1.png")).convertToFormat(image.format()),
            image.copy(QRect(QPoint(), QImage(path("a_1.png")).size())));
    }

    void aNewUserSplits()
    {
        QVERIFY(writeJpeg(path("a.jpg"), quadrants(400, 400), 1));
        // Runs the dialog once and returns how many questions it asked. The final reject ends the
        // dialog if a No has kept it open. Within this test the name hides the static helper.
        const auto split = [&](const std::function<void(DlgSplit &)> &choose, bool agrees) {
            DlgSplit dialog(nullptr);
            int questions = 0;
            whileShown<QMessageBox>(&dialog, [&](QMessageBox *box) {
                ++questions;
                box->button(agrees ? QMessageBox::Yes : QMessageBox::No)->click();
            });
            whenShown<DlgSplit>(&dialog, [&](DlgSplit *) {
                choose(dialog);
                dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
                dialog.reject();
            });
            dialog.runSplitDialog({ path("a.jpg") });
            return questions;
        };
        const auto tiles = [&] { return QDir(folder->path()).entryList({ "a_*.jpg" }).size(); };
        QCOMPARE(split([](DlgSplit &) {}, false), 0);
        // The defaults cut the photo into 4 x 4 tiles, few enough not to ask.
        QCOMPARE(tiles(), 16);
        const auto manyTiles = [](DlgSplit &dialog) { dialog.findChild<QSpinBox *>("sbRows")->setValue(50); };
        QCOMPARE(split(manyTiles, false), 1);
        QCOMPARE(tiles(), 16);
        QCOMPARE(split(manyTiles, true), 1);
        // 50 rows of 4 columns are 200 more files. The first 16 keep their names, so the new tiles
        // take other numbers.
        QCOMPARE(tiles(), 16 + 4 * 50);
    }

    void tilesTakeFreeNames()
    {
        // Upright the photo has 40 x 20 pixels, so two columns make tiles of 20 x 20. The name of
        // the second one is taken, and it moves on to a_3.png.
        QVERIFY(writeJpeg(path("a.jpg"), quadrants(20, 40), 6) && writeFile(path("a_2.png"), "mine"));
        SplitParams params;
        params.count = QSize(2, 1);
        params.folder = folder->path() + '/';
        params.formatIndex = zovGetFormatIndexByName("png");
        QCOMPARE(split({ path("missing.jpg"), path("a.jpg") }, params), QStringList(path("missing.jpg")));
        QCOMPARE(readFile(path("a_2.png")), QByteArray("mine"));
        QCOMPARE(QImage(path("a_3.png")).size(), QSize(20, 20));
        // Turned, with a tag that says so.
        Bitmap tile;
        QVERIFY(!tile.load(path("a_1.png")));
        QCOMPARE(tile.size(), QSize(20, 20));
        // No tag or a tag of 1 is right, since the pixels are upright already. Any other value
        // would turn them twice.
        QVERIFY(ZOV::orientationTag(tile.metadata()) <= 1);
        // Turning clockwise brings the blue bottom left quadrant to the top left, so blue here
        // shows that the turn went the right way.
        QVERIFY(isNear(tile.toImage().pixel(15, 5), qRgb(0, 0, 255))
            || isNear(tile.toImage().pixel(5, 5), qRgb(0, 0, 255)));

        QStringList unwritten;
        params.folder = path("missing") + '/';
        split({ path("a.jpg") }, params, &unwritten);
        // The missing folder is reported once for each of the two tiles, not once for the picture.
        QCOMPARE(unwritten.size(), 2);
    }
};

TEST_CLASS(PagesTest)
#include "pages_test.moc"
