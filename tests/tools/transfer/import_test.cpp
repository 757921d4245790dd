// From the plan of an import to what then lies on the disk, in the metadata and in the catalog.
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/bitmap.h"
#include "platform/paths.h"
#include "tests/items/model/modeltesting.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/support/dialogs.h"
#include "tests/support/phototags.h"
#include "tools/transfer/dlgimport.h"
#include "tools/transfer/dlgimportthread2.h"
#include "views/fields/myfoldercomboedit.h"
#include "views/fields/mytemplatecomboedit.h"
#include "views/files/copier/qtcopydialog.h"

#include <QAbstractButton>
#include <QDialogButtonBox>
#include <QDirIterator>
#include <QMessageBox>
#include <QProcess>

class ImportTest : public ModelTestBase {
    Q_OBJECT

    QString card() const { return folder + "card/"; }
    QString library() const { return folder + "library/"; }

    void makePhotos(const QStringList &names, const QDateTime &date = QDate(2024, 3, 5).startOfDay()) const
    {
        for (const QString &name : names) {
            QVERIFY(testing::writeFile(card() + name, QByteArray()));
            makePicture("card/" + name, 32, 16);
            setDate(name, date);
        }
    }

    void setDate(const QString &name, const QDateTime &date) const
    {
        QFile file(card() + name);
        QVERIFY(file.open(QIODevice::ReadWrite) && file.setFileTime(date, QFile::FileModificationTime));
    }

    ImportRules rules() const
    {
        ImportRules rules;
        rules.sourceFolder = card();
        rules.destinationFolder = library();
        rules.recursive = true;
        rules.counter = ImportRules::PerOutputFolder;
        return rules;
    }

    static QVector<ImportedFile> planned(const ImportRules &rules, QStringList *undated = nullptr)
    {
        DlgImportThread planning(rules);
        planning.startJob(nullptr);
        if (undated)
            *undated = planning.undated;
        return planning.transferList;
    }

    // "source>target" for each file, below their folders.
    QStringList plan(const ImportRules &rules) const
    {
        QStringList pairs;
        for (const ImportedFile &file : planned(rules))
            pairs.append(file.source.mid(card().size()) + '>' + file.target.mid(library().size()));
        return pairs;
    }

    static QStringList filesIn(const QString &path)
    {
        QStringList names;
        for (QDirIterator it(path, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); it.hasNext();)
            names.append(it.next().mid(path.size()));
        names.sort();
        return names;
    }

    // Answers what the user was told.
    static QStringList import(const ImportRules &rules, bool move, const QString &categories = {},
        const QString &iptc = {}, MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions)
    {
        return import(planned(rules), move, categories, iptc, options);
    }

    static QStringList import(const QVector<ImportedFile> &files, bool move, const QString &categories = {},
        const QString &iptc = {}, MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions)
    {
        QStringList messages;
        QObject user;
        testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            messages.append(box->text());
            box->button(QMessageBox::Ok)->click();
        });
        DlgImportThread2 transfer(options, move, iptc, nullptr);
        connect(&transfer, &DlgImportThread2::finished, &user, [&] { messages.append("finished"); });
        transfer.start(files, categories);
        return messages;
    }

    // Those that follow a click on OK.
    QStringList messagesOfDialog(const QString &destination, const QString &name, bool withSubfolders) const
    {
        QStringList messages;
        QObject user;
        testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            messages.append(box->text());
            box->button(box->standardButtons() & QMessageBox::No ? QMessageBox::No : QMessageBox::Ok)->click();
        });
        testing::whenShown<DlgImport>(&user, [&](DlgImport *dialog) {
            dialog->findChild<MyFolderComboEdit *>("wSrcFolder")->setFolder(card());
            dialog->findChild<MyFolderComboEdit *>("wDstFolder")->setFolder(folder + destination);
            dialog->findChild<QCheckBox *>("cbUseSubFolder")->setChecked(withSubfolders);
            dialog->findChild<QCheckBox *>("cbUseFilename")->setChecked(!name.isEmpty());
            dialog->findChild<MyTemplateComboEdit *>("cbFilename")->setTemplate(name);
            dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
            dialog->reject();
        });
        DlgImport().execImport();
        return messages;
    }

private slots:
    void init()
    {
        reset();
        QVERIFY(QDir().mkpath(card()));
    }

    void expandsTheFirstPattern()
    {
        const QMap<QString, QString> cases = { { "[Y]/[m]", "2024/[m]" }, { "Y/[Y-m]", "Y/2024-03" },
            { "[y_m_d]", "24_03_05" }, { "[Y", "[Y" }, { "]Y[", "]Y[" }, { "Trip", "Trip" } };
        const QDateTime date = QDate(2024, 3, 5).startOfDay();
        for (auto c = cases.begin(); c != cases.end(); ++c)
            QCOMPARE(expandDatePattern(c.key(), date), c.value());
    }

    void leavesOutWhatIsSorted()
    {
        makePhotos({ "new.jpg", "sorted/2023/old.jpg" });
        ImportRules below = rules();
        below.destinationFolder = card() + "sorted/";
        const QVector<ImportedFile> files = planned(below);
        QCOMPARE(files.size(), 1);
        QCOMPARE(files.first().target, card() + "sorted/new.jpg");
    }

    void keepsCompanionsTogether()
    {
        makePhotos({ "1/IMG_1.jpg", "1/IMG_2.jpg", "2/b.png" });
        makePhotos({ "2/old.jpg" }, QDate(2019, 12, 31).startOfDay());
        make("card/1/IMG_1.CR2 card/1/IMG_1.xmp card/1/IMG_2.txt card/2/b.mp3 card/2/notes.txt card/.hidden.jpg");
        ImportRules byDate = rules();
        byDate.photoFolder = "[Y]";
        byDate.nameTemplate = "P##";
        // What can't be read has no date, but a photo takes its companions along.
        QCOMPARE(plan(byDate),
            QStringList({ "1/IMG_1.CR2>2024/P01.CR2", "1/IMG_1.jpg>2024/P01.jpg", "1/IMG_1.xmp>2024/P01.xmp",
                "1/IMG_2.jpg>2024/P02.jpg", "1/IMG_2.txt>2024/P02.txt", "2/b.png>2024/P03.png", "2/b.mp3>2024/P03.mp3",
                "2/old.jpg>2019/P01.jpg" }));
        // These pictures have no date of their own either. A film never has, and stays out of "Other Files".
        byDate.copyOther = true;
        make("card/4/film.mp4");
        QCOMPARE(plan(byDate).filter(">Other Files/").size(), 9);
        QCOMPARE(plan(byDate).filter("film"), QStringList{ "4/film.mp4>film.mp4" });
        byDate.copyOther = false;
        byDate.extensions = "jpg";
        QCOMPARE(plan(byDate),
            QStringList({ "1/IMG_1.jpg>2024/P01.jpg", "1/IMG_1.xmp>2024/P01.xmp", "1/IMG_2.jpg>2024/P02.jpg",
                "2/old.jpg>2019/P01.jpg" }));
        byDate.extensions = "*.JPG, .txt";
        byDate.from = byDate.to = QDate(2019, 12, 31);
        QCOMPARE(plan(byDate), QStringList{ "2/old.jpg>2019/P01.jpg" });
    }

    void aNameEndsAtItsLastDot()
    {
        ImportRules byMonth = rules();
        byMonth.photoFolder = "[Y-m]";
        makePhotos({ "2015.07.14 Paris.jpg" }, QDate(2015, 7, 14).startOfDay());
        makePhotos({ "2015.08.02 Rome.jpg" }, QDate(2015, 8, 2).startOfDay());
        QVERIFY(testing::writeFile(card() + "2015.08.02 Rome.jpg.xmp", "sidecar"));
        QCOMPARE(plan(byMonth),
            QStringList({ "2015.07.14 Paris.jpg>2015-07/2015.07.14 Paris.jpg",
                "2015.08.02 Rome.jpg>2015-08/2015.08.02 Rome.jpg",
                "2015.08.02 Rome.jpg.xmp>2015-08/2015.08.02 Rome.jpg.xmp" }));
        byMonth.nameTemplate = "Trip";
        QCOMPARE(plan(byMonth).last(), "2015.08.02 Rome.jpg.xmp>2015-08/Trip.jpg.xmp");
    }

    void anEditedPhotoStaysInTheYearWhenItWasTaken()
    {
        makePhotos({ "a.jpg", "scan.jpg" });
        const auto write = [&](const QString &name, const QString &date) {
            ExifTool::instance()->writeTags(card() + name, { date, "-ModifyDate=2024:01:02 03:04:05" }, false, false);
        };
        write("a.jpg", "-DateTimeOriginal=2019:05:06 07:08:09");
        write("scan.jpg", "-CreateDate=2018:05:06 07:08:09");
        ImportRules byYear = rules();
        byYear.photoFolder = "[Y]";
        QCOMPARE(plan(byYear), QStringList({ "a.jpg>2019/a.jpg", "scan.jpg>2018/scan.jpg" }));
    }

    // Pictures of their own; those of makePhotos() are all alike.
    void makeGrey(const QString &folder, int first, int count) const
    {
        for (int i = first; i < first + count; ++i) {
            QImage image(32, 32, QImage::Format_Grayscale8);
            image.fill(10 * i);
            QVERIFY(QDir().mkpath(folder) && image.save(folder + QString("%1.jpg").arg(i)));
        }
    }

    void aSecondCardGoesOnWithTheNumbers()
    {
        ImportRules holiday = rules();
        holiday.nameTemplate = "Holiday_##";
        makeGrey(card(), 1, 2);
        QCOMPARE(import(holiday, true, "Holiday"), QStringList{ "finished" });
        makeGrey(card(), 3, 2);
        make("card/4.pp3");
        QVERIFY(testing::writeFile(card() + "4.xmp", testing::Blocks("<xmp:Rating>3</xmp:Rating>").packet()));
        const QStringList second{ "3.jpg>Holiday_03.jpg", "4.jpg>Holiday_04.jpg", "4.pp3>Holiday_04.pp3",
            "4.xmp>Holiday_04.xmp" };
        QCOMPARE(plan(holiday), second);
        // What has been imported meets itself, though it has got keywords.
        QCOMPARE(import(holiday, false, "Holiday"), QStringList{ "finished" });
        QCOMPARE(plan(holiday), second);

        holiday.nameTemplate.clear();
        makeGrey(library(), 3, 1);
        QVERIFY(QFile::rename(library() + "3.jpg", library() + "4.jpg"));
        QCOMPARE(plan(holiday), QStringList({ "3.jpg>3.jpg", "4.jpg>4-1.jpg", "4.pp3>4-1.pp3", "4.xmp>4-1.xmp" }));
    }

    void aSharedSidecarStaysWithThePhotoThatStays()
    {
        makePhotos({ "a.jpg", "b.jpg" });
        make("card/a.CR2 card/a.xmp card/b.xmp card/b.jpg.pp3");
        ImportRules photos = rules();
        photos.extensions = "jpg";
        QCOMPARE(import(photos, true), QStringList{ "finished" });
        QCOMPARE(filesIn(card()), QStringList({ "a.CR2", "a.xmp" }));
        QCOMPARE(filesIn(library()), QStringList({ "a.jpg", "a.xmp", "b.jpg", "b.jpg.pp3", "b.xmp" }));
        QVERIFY(platform::fileId(card() + "a.xmp") != platform::fileId(library() + "a.xmp"));
    }

    void categoriesGoToTheCatalogAndTheFiles()
    {
        makePhotos({ "a.jpg" });
        make("card/film.mp4");
        QVERIFY(QFile::copy(testing::dataPath("libzov/formats/mosaic.dng"), card() + "raw.dng"));
        QVERIFY(QFile::setPermissions(card() + "a.jpg", QFile::ReadOwner));
        CDB *catalog = CDB::instance();
        const int places = catalog->addTag(-1, "Places", 0, false, {}, {});
        const int paris
            = catalog->addTag(catalog->addTag(places, "France", 0, false, {}, {}), "Paris", 0, false, {}, {});
        QCOMPARE(import(rules(), false, "Places|France|Paris; Sea trip"), QStringList{ "finished" });
        const int trip = catalog->getTagIdByLabel("Sea trip"), tags = catalog->getTagTree(false).size();
        for (const char *name : { "a.jpg", "film.mp4" }) {
            const int image = catalog->getImageId(library() + name);
            QCOMPARE(catalog->getImagesTags({ image }), (QList<QPair<int, int>>{ { image, paris }, { image, trip } }));
        }
        for (const char *name : { "a.jpg", "raw.dng" })
            QCOMPARE(ExifTool::instance()->run(library() + name, { "-s3", "-HierarchicalSubject" }).simplified(),
                "Places|France|Paris, Sea trip");
        QVERIFY(!QFile::exists(library() + "raw.dng_original"));
        QVERIFY(QFile::permissions(library() + "a.jpg") & QFile::WriteOwner);
        QVERIFY(!(QFile::permissions(card() + "a.jpg") & QFile::WriteOwner));

        // Reading the file makes no second "Paris".
        ItemModel model;
        model.setThumbnailMode(false);
        model.openFolder(library());
        model.setThumbnailsEnabled(true);
        model.startLoading();
        QTRY_VERIFY(model.itemAt(model.findRow("a.jpg"))->isLoaded(false));
        QCOMPARE(catalog->getTagTree(false).size(), tags);
    }

    void knowsWhatWasImportedBefore()
    {
        const struct {
            QStringList changes; // by ExifTool, to what lies in the library
            bool isItself;
        } cases[] = {
            { {}, true },
            { { "-IPTC:Keywords=sea" }, true },
            { { "-AllDates+=0:0:0 0:3:20" }, true }, // the camera's clock was wrong
            { { "-Model=Other phone" }, false },
            { { "-SubSecTimeOriginal=71" }, false }, // one of a burst
            { { "-SubSecTimeOriginal=00" }, false },
            { { "-SubSecTimeOriginal=", "-SerialNumber=" }, true },
        };
        QVERIFY(QDir().mkpath(card()));
        QImage photo(64, 48, QImage::Format_RGB32);
        for (int y = 0; y < 48; ++y) {
            for (int x = 0; x < 64; ++x)
                photo.setPixelColor(x, y, QColor(4 * x, 5 * y, (x * y) % 256));
        }
        QCOMPARE(Bitmap::fromImage(photo).save(card() + "a.tif", knownFormatIndex(KnownFormat::Tiff)), int(ZOV_OK));
        ExifTool::instance()->writeTags(card() + "a.tif",
            { "-AllDates=2024:05:01 10:00:00", "-SubSecTimeOriginal=70", "-Model=Phone", "-SerialNumber=12" }, false,
            false);
        for (const auto &c : cases) {
            QVERIFY(QDir().mkpath(library()));
            QFile::remove(library() + "a.tif");
            QVERIFY(QFile::copy(card() + "a.tif", library() + "a.tif"));
            if (!c.changes.isEmpty())
                ExifTool::instance()->writeTags(library() + "a.tif", c.changes, false, false);
            QCOMPARE(plan(rules()), QStringList(c.isItself ? "a.tif>a.tif" : "a.tif>a-1.tif"));
        }
    }

    void knowsARawPhotoWhoseJpegWasEdited()
    {
        makePhotos({ "a.jpg" });
        QVERIFY(QFile::copy(testing::dataPath("libzov/formats/mosaic.dng"), card() + "a.dng"));
        QCOMPARE(import(rules(), false), QStringList{ "finished" });
        QVERIFY(QFile::remove(library() + "a.jpg"));
        makePicture("library/a.jpg", 20, 20);
        QCOMPARE(plan(rules()), QStringList({ "a.dng>a.dng", "a.jpg>a.jpg" }));
        QVERIFY(QFile::remove(library() + "a.dng") && testing::writeFile(library() + "a.dng", "of another photo"));
        QCOMPARE(plan(rules()), QStringList({ "a.dng>a-1.dng", "a.jpg>a-1.jpg" }));
    }

    void noPhotoGetsThePlaceOfAnother()
    {
        makePhotos({ "1/A.jpg", "1/a.jpg", "1/b.jpg", "2/A.jpg", "2/c.png" });
        make("card/2/c.xmp");
        QCOMPARE(plan(rules()),
            QStringList({ "1/A.jpg>A.jpg", "1/a.jpg>a.jpg", "1/b.jpg>b.jpg", "2/A.jpg>A-1.jpg", "2/c.png>c.png",
                "2/c.xmp>c.xmp" }));
        ImportRules burst = rules();
        burst.nameTemplate = "{Modified Date [YmdHMS]}";
        const QString name = "20240305000000";
        QCOMPARE(plan(burst).last(), "2/c.xmp>" + name + "-4.xmp");

        // A file that would stay where it is has nothing to do.
        ImportRules inPlace = rules();
        inPlace.destinationFolder = card() + "1";
        QCOMPARE(planned(inPlace).first().source, card() + "2/A.jpg");
        QVERIFY(QFile::link(card(), card() + "2/loop"));
        QCOMPARE(plan(rules()).size(), 6);
    }

    void bringsWhatBelongsToThePhoto_data()
    {
        QTest::addColumn<bool>("move");
        QTest::addColumn<QString>("otherDisk");
        QTest::newRow("copied") << false << QString();
        QTest::newRow("moved") << true << QString();
        QTest::newRow("moved to another disk") << true << "/dev/shm/import-XXXXXX";
    }

    void bringsWhatBelongsToThePhoto()
    {
        QFETCH(bool, move);
        QFETCH(QString, otherDisk);
        const QTemporaryDir other(otherDisk.isEmpty() ? folder + "XXXXXX" : otherDisk);
        const QString target = other.path() + "/2024/";
        makePhotos({ "a.jpg" });
        make("card/a.xmp");
        DescriptionFile descriptions;
        descriptions.setDescription(card() + "a.jpg", "At the lake", true);
        QVERIFY(descriptions.save());
        CDB::instance()->setRating(card() + "a.jpg", 4, 1, QDateTime());

        ImportRules renamed = rules();
        renamed.destinationFolder = other.path();
        renamed.photoFolder = "[Y]";
        renamed.nameTemplate = "new";
        renamed.extensions = "jpg;xmp";
        QCOMPARE(import(renamed, move), QStringList{ "finished" });
        QCOMPARE(filesIn(target), QStringList({ "descript.ion", "new.jpg", "new.xmp" }));
        QCOMPARE(filesIn(card()).contains("a.jpg"), !move);
        QCOMPARE(filesIn(card()).contains("a.xmp"), !move);
        QCOMPARE(QFileInfo(target + "new.jpg").lastModified(), QDate(2024, 3, 5).startOfDay());
        QCOMPARE(DescriptionFile(target).description("new.jpg"), "At the lake");
        int rating = 0, label = 0;
        bool tagged = false;
        CDB::instance()->getRatingColorTag(target + "new.jpg", rating, label, tagged);
        QCOMPARE(rating, 4);
    }

    void addsToThePhotosOwnKeywords()
    {
        makePhotos({ "a.jpg", "b.png" });
        ExifTool::instance()->writeTags(card() + "a.jpg",
            { "-IPTC:Keywords=sea", "-IPTC:Keywords=sky", "-IPTC:City=Rome", "-IPTC:Headline=Old",
                "-codedcharacterset=utf8" },
            false, false);
        setDate("a.jpg", QDate(2020, 1, 2).startOfDay());
        IptcFields fields;
        fields.setList(25, { "sky", "sun" });
        fields.setText(105, "{Filename} in June");
        const QString iptc = folder + "june.iptc";
        QVERIFY(fields.saveTemplate(iptc));

        const QStringList messages = import(rules(), true, "Places|Rome;sea", iptc);
        QVERIFY(messages.size() == 2 && messages[0].contains("IPTC template") && messages[1] == "finished");
        QVERIFY(messages[0].contains("b.png") && !messages[0].contains("a.jpg"));
        QVERIFY(filesIn(card()).isEmpty());
        const auto tags = [&](const QString &name) {
            return QString::fromUtf8(
                ExifTool::instance()->run(library() + name,
                    { "-s3", "-sep", "|", "-IPTC:Keywords", "-IPTC:City", "-IPTC:Headline", "-XMP-dc:Subject" }))
                .split('\n', Qt::SkipEmptyParts);
        };
        const QStringList ofPhoto = tags("a.jpg");
        QCOMPARE(ofPhoto.value(0), "sea|sky|sun|Rome");
        QCOMPARE(ofPhoto.value(1), "Rome");
        QCOMPARE(ofPhoto.value(2), "a in June");
        QCOMPARE(ofPhoto.value(3), "sea|sky|sun|Rome");
        QCOMPARE(tags("b.png").last(), "Rome|sea");
        QCOMPARE(QFileInfo(library() + "a.jpg").lastModified(), QDate(2020, 1, 2).startOfDay());
    }

    void aSidecarDoesNotHideThePhotosKeywords()
    {
        makePhotos({ "a.jpg" });
        ExifTool::instance()->writeTags(card() + "a.jpg", { "-IPTC:Keywords=sea" }, false, false);
        const QByteArray photo = testing::readFile(card() + "a.jpg");
        const testing::Blocks sidecar("<xmp:Rating>3</xmp:Rating>");
        QVERIFY(testing::writeFile(card() + "a.xmp", sidecar.packet()));
        MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions;
        options.updateFlags = 2;
        QCOMPARE(import(rules(), false, "Rome", {}, options), QStringList{ "finished" });
        QCOMPARE(ExifTool::instance()->run(library() + "a.xmp", { "-s3", "-Subject", "-Rating" }).simplified(),
            "sea, Rome 3");
        QCOMPARE(testing::readFile(library() + "a.jpg"), photo);
    }

    void aPhotoStaysUntilAllOfItHasArrived()
    {
        makePhotos({ "a.jpg", "b.jpg" });
        make("card/a.xmp");
        const QVector<ImportedFile> files = planned(rules());
        QVERIFY(testing::writeFile(library() + "a.xmp", "of another photo"));
        QObject user;
        testing::whileShown<QDialog>(&user, [](QDialog *dialog) {
            if (dialog->inherits("DlgFileReplace"))
                dialog->findChild<QAbstractButton *>("pbSkip")->click();
        });
        const QStringList messages = import(files, true);
        QCOMPARE(messages.size(), 1);
        QVERIFY(messages[0].contains("card/a.xmp"));
        QCOMPARE(filesIn(card()), QStringList({ "a.jpg", "a.xmp" }));
        QCOMPARE(testing::readFile(library() + "a.xmp"), "of another photo");
    }

    void tellsWhenNothingCanBeDone_data()
    {
        QTest::addColumn<QString>("destination");
        QTest::addColumn<QString>("message");
        QTest::addColumn<QString>("name");
        QTest::newRow("same folder") << "card"
                                     << "source and destination folder is the same" << QString();
        QTest::newRow("same folder by a link") << "alias"
                                               << "source and destination folder is the same" << QString();
        QTest::newRow("nothing there") << "library"
                                       << "No files to import!"
                                       << "{Modified Date [Y]}_[old] A";
        for (const char *name : { "Baby", "A_[May]" })
            QTest::newRow(name) << "library"
                                << "No files to import!" << name;
        for (const char *name : { "[Y-m-d]", "{Filename}_[Ymd_HMS]", "Ymd" })
            QTest::newRow(name) << "library"
                                << "without a date" << name;
    }

    void tellsWhenNothingCanBeDone()
    {
        QFETCH(QString, destination);
        QFETCH(QString, message);
        QFETCH(QString, name);
        QVERIFY(QFile::link(card(), folder + "alias"));
        const QStringList messages = messagesOfDialog(destination, name, false);
        QCOMPARE(messages.size(), 1);
        QVERIFY2(messages[0].contains(message), qPrintable(messages[0]));
    }

    void tellsThatPhotosMayLieInSubfolders()
    {
        const QString nothing = "No files to import!";
        QCOMPARE(messagesOfDialog("library", {}, false), QStringList(nothing));
        make("card/DCIM/");
        QCOMPARE(messagesOfDialog("library", {}, false), QStringList(nothing + "\n\n\"Include subfolders\" is off."));
        QCOMPARE(messagesOfDialog("library", {}, true), QStringList(nothing));
    }
};

TEST_CLASS(ImportTest)
#include "import_test.moc"
