// Clearing duplicates: a button must hit the file that is shown, and the last copy must stay.
#include "catalog/filemarks.h"
#include "core/appsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/support/dialogs.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/search/similar/dlgsimilar.h"
#include "tools/search/similar/dlgsimilarresult.h"
#include "tools/search/similar/similarentrymodel.h"
#include "tools/search/similar/similarresultview.h"

#include <QDialogButtonBox>
#include <QItemSelectionModel>
#include <QRadioButton>

using namespace testing;

class SimilarResultTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> folder;

    SimilarFile makeFile(const QString &name, int size)
    {
        const QString path = folder->filePath(name);
        writeFile(path, QByteArray(size, 'x'));
        const QFileInfo info(path);
        return std::make_shared<SimilarFileEntry>(path, size, info.lastModified().toMSecsSinceEpoch());
    }

    SimilarFiles makeFiles(const QStringList &names)
    {
        SimilarFiles files;
        for (const QString &name : names)
            files.append(makeFile(name, 10 + files.size()));
        return files;
    }

    static QStringList rows(const SimilarEntryModel &model)
    {
        QStringList texts;
        for (int row = 0; row < model.rowCount(); ++row) {
            QStringList names;
            for (int column = 0; column < model.groupSize(row); ++column)
                names.append(model.entry(model.index(row, column))->name(true));
            texts.append(names.join(' '));
        }
        return texts;
    }

    QStringList left() const { return QDir(folder->path()).entryList(QDir::Files); }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        AppSettings::instance()->useRecycleBin = false;
        CompanionFiles::instance()->setRules(CompanionFiles::defaultRules());
    }
    void init() { folder = std::make_unique<QTemporaryDir>(); }

    void removingAFile()
    {
        const SimilarFiles f = makeFiles({ "a", "b", "c", "d" });
        SimilarEntryModel model(
            { { f[0], f[1], f[2], f[3] }, { f[1], f[2] }, { f[3], f[2], f[0] } }, SameFileData, nullptr);
        QCOMPARE(rows(model), (QStringList{ "a b c d", "b c", "d a c" }));
        const QPersistentModelIndex before = model.index(0, 1), itself = model.index(0, 2), last = model.index(0, 3),
                                    whole = model.index(1, 0), end = model.index(2, 2);
        model.removeEntry(f[2]);
        QCOMPARE(rows(model), (QStringList{ "a b d", "d a" }));
        QCOMPARE(model.entry(before), f[1]);
        QCOMPARE(model.entry(itself), f[3]); // its neighbour
        QCOMPARE(model.entry(last), f[3]);
        QVERIFY(!whole.isValid());
        QCOMPARE(model.entry(end), f[0]);
        QCOMPARE(model.columnCount(), 4);
        QVERIFY(!model.index(1, 2).isValid());
        model.useAsReference(model.index(0, 2));
        QCOMPARE(rows(model).first(), QString("d a b"));
    }

    void sorting()
    {
        const SimilarFiles f = makeFiles({ "img10", "img9", "img2", "small", "large" });
        f[1]->similarity = 80;
        f[2]->similarity = 90;
        SimilarEntryModel model({ { f[0], f[1], f[2] }, { f[3], f[4] } }, SimilarImageContent, nullptr);
        QCOMPARE(rows(model), (QStringList{ "img10 img2 img9", "small large" }));
        model.sort(SimilarEntryModel::ByName);
        QCOMPARE(rows(model), (QStringList{ "img10 img2 img9", "large small" }));
        model.sort(SimilarEntryModel::BySize);
        QCOMPARE(rows(model), (QStringList{ "img10 img2 img9", "large small" }));
    }

    void arrowKeysReachShorterGroups()
    {
        const SimilarFiles f = makeFiles({ "a", "b", "c", "d", "e" });
        SimilarEntryModel model({ { f[0], f[1], f[2] }, { f[3], f[4] } }, SameFileData, nullptr);
        SimilarResultView view;
        view.setModel(&model);
        view.setCurrentIndex(model.index(0, 2));
        for (const auto &[key, row, column] :
            { std::tuple(Qt::Key_Down, 1, 1), { Qt::Key_Down, 1, 1 }, { Qt::Key_Up, 0, 1 }, { Qt::Key_Up, 0, 1 } }) {
            QTest::keyClick(&view, key);
            QCOMPARE(view.currentIndex(), model.index(row, column));
        }
    }

    void onlyComparedFilesHaveASum()
    {
        const SimilarFiles files = makeFiles({ "a", "b" });
        for (const SimilarMethod method : { SameFileName, SameFileData, SimilarImageContent }) {
            QObject scope;
            whenShown<DlgSimilarResult>(&scope, [&](DlgSimilarResult *dialog) {
                for (const char *label : { "lRefCaption6", "lRefCRC", "lCurCaption6", "lCurCRC" })
                    QCOMPARE(dialog->findChild<QLabel *>(label)->isVisibleTo(dialog), method == SameFileData);
                dialog->reject();
            });
            DlgSimilarResult(nullptr).execFor({ files }, method);
        }
    }

    void deletingHitsWhatIsShown()
    {
        const SimilarFiles f = makeFiles({ "a", "b", "c", "d", "e" });
        QStringList deleted;
        QObject scope;
        whenShown<DlgSimilarResult>(&scope, [&](DlgSimilarResult *dialog) {
            auto *list = dialog->findChild<QTreeView *>("twList");
            const auto press = [&](const char *button, const char *shown) {
                deleted.append(dialog->findChild<QLineEdit *>(shown)->text());
                dialog->findChild<QToolButton *>(button)->click();
                QVERIFY(!left().contains(deleted.last()));
            };
            // Another order puts other files where the selection is.
            list->setCurrentIndex(list->model()->index(0, 2));
            dialog->findChild<QComboBox *>("cbSort")->setCurrentIndex(1);
            press("tbCurDel", "leCurName");
            press("tbRefDel", "leRefName");
            press("tbCurDel", "leCurName");
        });
        QVERIFY(DlgSimilarResult(nullptr).execFor({ { f[0], f[1], f[2] }, { f[3], f[4] } }, SameFileName));
        QCOMPARE(deleted, (QStringList{ "b", "a", "d" }));
        QCOMPARE(left(), (QStringList{ "c", "e" }));
    }

    // Presses "Delete" for the selected file, then for its reference, and declines whatever is asked.
    static int questionsWhenDeletingBoth(const SimilarFiles &group)
    {
        QObject scope;
        int questions = 0;
        whileShown<QMessageBox>(&scope, [&](QMessageBox *box) {
            ++questions;
            box->button(QMessageBox::Cancel)->click();
        });
        whenShown<DlgSimilarResult>(&scope, [&](DlgSimilarResult *dialog) {
            dialog->findChild<QToolButton *>("tbCurDel")->click();
            dialog->findChild<QToolButton *>("tbRefDel")->click();
            dialog->reject();
        });
        DlgSimilarResult(nullptr).execFor({ group }, SameFileData);
        return questions;
    }

    void theLastCopyIsAskedFor()
    {
        const QString a = folder->filePath("a"), b = folder->filePath("b");
        const struct {
            const char *name;
            std::function<bool()> change;
            int questions;
            QStringList left;
        } cases[] = {
            { "new content of the same size and date",
                [&] {
                    const QDateTime date = QFileInfo(a).lastModified();
                    QFile file(a);
                    return writeFile(a, "new text..") && file.open(QIODevice::ReadWrite)
                        && file.setFileTime(date, QFileDevice::FileModificationTime);
                },
                2, { "a", "b" } },
            // The link itself may go.
            { "a link in its place", [&] { return QFile::remove(a) && QFile::link(b, a); }, 1, { "b" } },
        };
        for (const auto &c : cases) {
            const SimilarFiles group{ makeFile("a", 10), makeFile("b", 10) };
            QVERIFY(c.change());
            QVERIFY2(questionsWhenDeletingBoth(group) == c.questions, c.name);
            QCOMPARE(left(), c.left);
        }
    }

    void sidecarsOfOtherPhotosAreAskedFor()
    {
        const SimilarFiles sidecars{ makeFile("a.xmp", 10), makeFile("b.xmp", 10) };
        makeFile("a.jpg", 20);
        makeFile("b.jpg", 30);
        QCOMPARE(questionsWhenDeletingBoth(sidecars), 2);
        QCOMPARE(left(), (QStringList{ "a.jpg", "a.xmp", "b.jpg", "b.xmp" }));
    }

    static QByteArray sidecar(int rating, const QByteArray &keyword, const QByteArray &more = {})
    {
        return "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\"><rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">"
               "<rdf:Description rdf:about=\"\" xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\""
               " xmlns:photoshop=\"http://ns.adobe.com/photoshop/1.0/\""
               " xmlns:dc=\"http://purl.org/dc/elements/1.1/\" xmp:Rating=\""
            + QByteArray::number(rating) + "\" " + more + "><dc:subject><rdf:Bag><rdf:li>" + keyword
            + "</rdf:li></rdf:Bag></dc:subject></rdf:Description></rdf:RDF></x:xmpmeta>";
    }

    // The user sees two equal files; what lies beside one of them belongs to the photo.
    void theCopyGetsWhatLiesBesideAFile()
    {
        const QByteArray developed = "xmlns:crs=\"http://ns.adobe.com/camera-raw-settings/1.0/\" ";
        const struct {
            QByteArray own;
            QStringList keywords;
            const char *city;
            bool isDeveloped = false; // in the way of the file that goes
        } cases[] = {
            { {}, { "Namibia" }, "Swakopmund", true },
            { sidecar(0, "Sea"), { "Sea", "Namibia" }, "Swakopmund", true },
            { sidecar(0, "Sea", "photoshop:City=\"Walvis Bay\""), { "Sea", "Namibia" }, "Walvis Bay", true },
            { sidecar(0, "Sea", developed + "crs:Tint=\"3\""), { "Sea", "Namibia" }, "Swakopmund" },
        };
        for (const auto &c : cases) {
            const SimilarFile stays = makeFile("b.jpg", 10), goes = makeFile("a.jpg", 10);
            QVERIFY(writeFile(folder->filePath("a.xmp"),
                sidecar(5, "Namibia", developed + "crs:Exposure2012=\"1.5\" photoshop:City=\"Swakopmund\"")));
            QVERIFY(c.own.isEmpty() || writeFile(folder->filePath("b.xmp"), c.own));
            DescriptionFile().setDescription(goes->path, "The first dune");

            QCOMPARE(questionsWhenDeletingBoth({ stays, goes }), 0);
            QVERIFY(!left().contains("a.jpg") && !left().contains("a.xmp"));
            QVERIFY(left().contains("b.jpg"));
            const XmpMetadata xmp(folder->filePath("b.xmp"));
            QCOMPARE(xmp.rating(), 5);
            QCOMPARE(xmp.values("dc.subject"), c.keywords);
            QCOMPARE(xmp.value("photoshop.City"), QString(c.city));
            QCOMPARE(readFile(folder->filePath("b.xmp")).contains("Exposure2012"), c.isDeveloped);
            QCOMPARE(DescriptionFile().description(stays->path), QString("The first dune"));
            init();
        }

        const SimilarFile stays = makeFile("b.jpg", 10), goes = makeFile("a.jpg", 10);
        const QByteArray damaged = sidecar(5, "Namibia", "own:lastWritten=\"jpg\"").chopped(20);
        QVERIFY(writeFile(folder->filePath("a.xmp"), damaged));
        QCOMPARE(questionsWhenDeletingBoth({ stays, goes }), 0);
        QCOMPARE(readFile(folder->filePath("b.xmp")), damaged);
    }

    void theCopyLosesNoStars()
    {
        const struct {
            int goes, stays;
        } cases[] = { { 5, 5 }, { 1, 3 } }; // given here, while both files say 3
        for (const auto &c : cases) {
            const CatalogFixture f;
            const SimilarFile stays = makeFile("b.jpg", 10), goes = makeFile("a.jpg", 10);
            FileMarks marks;
            marks.marks = 3;
            for (const SimilarFile &file : { stays, goes })
                f.db->takeFileMarks(f.rate(file->path, 0), marks);
            f.rate(goes->path, c.goes);
            QCOMPARE(questionsWhenDeletingBoth({ stays, goes }), 0);
            QCOMPARE(f.ratingOf(stays->path), c.stays);
            init();
        }
    }

    void fromTheSearchToTheResults()
    {
        makeFiles({ "a.txt", "b.txt" });
        QVERIFY(QFile::copy(folder->filePath("a.txt"), folder->filePath("c.txt")));
        QObject scope;
        QStringList seen;
        bool searched = false;
        whileShown<DlgSimilar>(&scope, [&](DlgSimilar *dialog) {
            auto *start = dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok);
            if (!start->isEnabled() || searched)
                return;
            // At first nothing is found by name.
            auto *byData = dialog->findChild<QRadioButton *>("rbSameData");
            searched = seen.size() == 1;
            byData->setChecked(searched);
            start->click();
        });
        whileShown<QMessageBox>(&scope, [&](QMessageBox *box) {
            seen.append(box->text());
            box->accept();
        });
        whenShown<DlgSimilarResult>(&scope, [&](DlgSimilarResult *dialog) {
            seen.append(dialog->findChild<QLineEdit *>("leRefName")->text());
            seen.append(dialog->findChild<QLineEdit *>("leCurName")->text());
            dialog->reject();
        });
        QVERIFY(DlgSimilar(nullptr).execFor(folder->path()));
        QCOMPARE(seen, (QStringList{ "No files found!", "c.txt", "a.txt" }));
    }
};

TEST_CLASS(SimilarResultTest)
#include "similarresult_test.moc"
