#include "tests/catalog/catalogfixture.h"
#include "tests/support/dialogs.h"
#include "tests/support/imagelibrary.h"

#include "tools/search/window/dlgsearch.h"

#include <QComboBox>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>

using namespace testing;

class DlgSearchTest : public QObject {
    Q_OBJECT

    const QTemporaryDir folder;

    template <class Widget>
    static Widget *child(const DlgSearch *dialog, const char *name)
    {
        return dialog->findChild<Widget *>(name);
    }

    static void click(const DlgSearch *dialog, const char *button) { child<QAbstractButton>(dialog, button)->click(); }

    QPointer<DlgSearch> open(const QString &path) const
    {
        auto *dialog = new DlgSearch;
        dialog->execSearch(path);
        return dialog;
    }

    static void close(const QPointer<DlgSearch> &dialog)
    {
        dialog->close();
        QTRY_VERIFY(!dialog);
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        for (const char *name : { "sea 1.txt", "sea 2.txt", "lake.txt" })
            QVERIFY(writeFile(folder.filePath(name), name));
    }

    void showsWhatItFinds()
    {
        const QPointer<DlgSearch> dialog = open(folder.path());
        QSignalSpy results(dialog, &DlgSearch::resultChanged);
        child<QLineEdit>(dialog, "leFilename")->setText("SEA");
        click(dialog, "pbSearch");
        const auto *browse = child<QPushButton>(dialog, "pbBrowse");
        QTRY_VERIFY(browse->isVisible() && browse->hasFocus());
        QCOMPARE(child<QLabel>(dialog, "lInfo")->text(), QString("Finished: 2 file(s) found."));
        click(dialog, "pbBrowse");
        QCOMPARE(
            results[0][0].toStringList(), (QStringList{ folder.filePath("sea 1.txt"), folder.filePath("sea 2.txt") }));

        click(dialog, "pbBack");
        child<QLineEdit>(dialog, "leFilename")->setText("(");
        click(dialog, "cbRegExp");
        bool told = false;
        whenShown<QMessageBox>(dialog, [&](QMessageBox *box) {
            told = true;
            box->close();
        });
        click(dialog, "pbSearch");
        QVERIFY(told && child<QPushButton>(dialog, "pbSearch")->isVisible());
        close(dialog);
    }

    // Closing in the middle of a search ends it.
    void closesWhileItSearches()
    {
        const QPointer<DlgSearch> dialog = open("/");
        click(dialog, "cbRecurse");
        child<QLineEdit>(dialog, "leFilename")->clear();
        click(dialog, "pbSearch");
        QTRY_VERIFY(child<QListWidget>(dialog, "lwList")->count() > 20);
        QElapsedTimer clock;
        clock.start();
        close(dialog);
        QVERIFY(clock.elapsed() < 20000);
    }

    void remembersSearches()
    {
        const char criteria[] = "filename a=b\npathname /photos\nrecurse 1\nregexp 0\nall 1\ndb 0\n"
                                "pathname2 contains [x=1]\nrating equal_to 4\n"
                                "category contains [999 ]\n"; // deleted since
        SearchList list;
        list.load();
        QVERIFY(list.set("1 = one", criteria));

        QPointer<DlgSearch> dialog = open("/tmp");
        auto *presets = child<QComboBox>(dialog, "cbHistory");
        QCOMPARE(presets->currentIndex(), -1);
        for (int i = 0; i < 2; ++i) { // the second time it is the choice already
            child<QLineEdit>(dialog, "leFilename")->clear();
            presets->setCurrentIndex(presets->findText("1 = one"));
            emit presets->activated(presets->currentIndex());
            QCOMPARE(child<QLineEdit>(dialog, "leFilename")->text(), QString("a=b"));
        }
        whenShown<QInputDialog>(dialog, [](QInputDialog *input) {
            input->setTextValue("copy");
            input->accept();
        });
        click(dialog, "pbSaveAs");
        QCOMPARE(presets->currentText(), QString("copy"));
        QVERIFY(list.set("of another tab", criteria) && list.remove("of another tab"));
        SearchList stored;
        stored.load();
        QCOMPARE(stored.entries().value(1).criteria, QString(criteria));
        child<QLineEdit>(dialog, "leFilename")->clear();
        click(dialog, "pbRemove"); // the other one takes its place
        QCOMPARE(child<QLineEdit>(dialog, "leFilename")->text(), QString("a=b"));
        close(dialog);

        // The conditions come back without a preset.
        dialog = open("/tmp");
        QVERIFY(child<QPushButton>(dialog, "pbClear")->isEnabled());
        QCOMPARE(child<QComboBox>(dialog, "cbHistory")->count(), 1);
        click(dialog, "pbClear");
        close(dialog);
    }

    void readsEveryListThatWasWritten()
    {
        const QVector<SearchList::Entry> entries = SearchList::parse("plain=recurse 0\r\nall 1\r\n\r\n"
                                                                     "a=b=filename x=y\nrating is 3\nnull is [=]\n\n"
                                                                     "odd=rating is 3\n\nno entry\n\n");
        QCOMPARE(entries.size(), 3);
        QCOMPARE(entries[0].criteria, QString("recurse 0\nall 1\n"));
        QCOMPARE(entries[1].name, QString("a=b"));
        QCOMPARE(entries[1].criteria, QString("filename x=y\nrating is 3\nnull is [=]\n"));
        QCOMPARE(entries[2].criteria, QString("rating is 3\n"));
        QCOMPARE(SearchList::text(SearchList::parse(SearchList::text(entries))), SearchList::text(entries));
    }

    // Searches were kept in the catalog once.
    void takesOverOldSearches()
    {
        const QString path = AppSettings::instance()->userDataFolder() + "search.ini";
        QFile::remove(path);
        const CatalogFixture catalog;
        QVERIFY(
            !catalog.db->exec("INSERT INTO Search (Label, Value) VALUES('old', 'recurse 0' || char(10) || 'all 1')"));
        SearchList list;
        list.load();
        QCOMPARE(list.entries().value(0).criteria, QString("recurse 0\nall 1\n"));
        QVERIFY(catalog.db->getSavedSearches().isEmpty() && readFile(path).contains("old=recurse 0"));
    }
};

TEST_CLASS(DlgSearchTest)
#include "dlgsearch_test.moc"
