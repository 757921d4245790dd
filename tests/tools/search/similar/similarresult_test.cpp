// Clearing duplicates: a button must hit the file that is shown, and the last copy must stay.
#include "core/appsettings.h"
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

    void deletingHitsWhatIsShown()
    {
        const SimilarFiles f = makeFiles({ "a", "b", "c", "d", "e" });
        QStringList deleted;
        QObject scope;
        whenShown<DlgSimilarResult>(&scope, [&](DlgSimilarResult *dialog) {
            auto *list = dialog->findChild<SimilarResultView *>("twList");
            const auto press = [&](const char *button, const char *shown) {
                deleted.append(dialog->findChild<QLineEdit *>(shown)->text());
                dialog->findChild<QToolButton *>(button)->click();
                QVERIFY(!left().contains(deleted.last()));
            };
            // Another order puts other files where the selection is.
            list->setCurrentIndex(list->model()->index(0, 2));
            dialog->findChild<QComboBox *>("cbSort")->setCurrentIndex(2);
            press("tbCurDel", "leCurName");
            press("tbRefDel", "leRefName");
            press("tbCurDel", "leCurName");
        });
        QVERIFY(DlgSimilarResult(nullptr).execFor({ { f[0], f[1], f[2] }, { f[3], f[4] } }, SameFileData));
        QCOMPARE(deleted, (QStringList{ "b", "a", "d" }));
        QCOMPARE(left(), (QStringList{ "c", "e" }));
    }

    void theLastCopyIsAskedFor()
    {
        const SimilarFiles f = makeFiles({ "a", "b" });
        QVERIFY(writeFile(f[0]->path, "something new"));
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
        QVERIFY(!DlgSimilarResult(nullptr).execFor({ { f[0], f[1] } }, SameFileData));
        QCOMPARE(questions, 2);
        QCOMPARE(left(), (QStringList{ "a", "b" }));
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
