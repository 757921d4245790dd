#include "items/operations/batchrename.h"

#include "core/appsettings.h"
#include "items/operations/renamejournal.h"
#include "platform/filecopy.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/items/model/modeltesting.h"

class BatchRenameTest : public ModelTestBase {
    Q_OBJECT

private slots:
    void namesThatOthersHave()
    {
        const struct {
            const char *files, *renames, *kept;
        } cases[] = {
            { "a.jpg b.jpg", "a.jpg>c.jpg b.jpg>a.jpg", "" },
            { "a.jpg b.jpg", "a.jpg>b.jpg b.jpg>a.jpg", "" },
            { "a.jpg b.jpg c.jpg d.jpg", "a.jpg>b.jpg b.jpg>c.jpg d.jpg>e.jpg", "a.jpg b.jpg" },
            { "a.dng a.jpg b.jpg c.jpg", "a.dng>b.dng a.jpg>b.jpg c.jpg>d.jpg", "a.dng a.jpg" },
            { "a.jpg b.jpg", "a.jpg>c.jpg b.jpg>c.jpg", "b.jpg" },
            { "a.jpg", "a.jpg>b.jpg gone.jpg>c.jpg", "gone.jpg" },
            { "a.jpg", "a.jpg>A.jpg", "" },
        };
        for (const auto &c : cases) {
            reset();
            make(c.files);
            QVector<BatchRenameEntry> entries;
            for (const QString &text : QString(c.renames).split(' '))
                entries.append({ folder, text.section('>', 0, 0), text.section('>', 1) });
            QStringList kept;
            for (int i : impossibleRenames(entries))
                kept.append(entries[i].oldName);
            kept.sort();
            QCOMPARE(kept.join(' '), QString(c.kept));
        }
    }

    // "a=b" is one file with two names. The old one, "a", is rated 4.
    void nextStartEndsABrokenRename()
    {
        const struct {
            RenameJournal::Step step;
            const char *files, *left, *unfinished, *rated;
        } cases[] = {
            { RenameJournal::Direct, "a=b", "b", "", "b" },
            { RenameJournal::Direct, "a", "a", "a", "a" },
            { RenameJournal::Direct, "b", "b", "", "b" },
            { RenameJournal::Direct, "a b", "a b", "a", "a" },
            { RenameJournal::FromTemporary, "a=b", "b", "", "b" },
            { RenameJournal::FromTemporary, "a", "b", "", "b" },
            { RenameJournal::BackFromTemporary, "a", "b", "b", "b" },
        };
        const CatalogFixture catalog;
        const QDir data(AppSettings::instance()->userDataFolder());
        QVERIFY(data.mkpath("."));
        for (const auto &c : cases) {
            reset();
            make(QString(c.files).section('=', 0, 0));
            if (QString(c.files).contains('='))
                QVERIFY(platform::addName(folder + "a", folder + "b", false));
            catalog.rate(folder + "a", 4);
            {
                RenameJournal journal;
                journal.write(c.step, { { folder, "a", "b", false } });
                QVERIFY(!finishBrokenRenames().found); // it is still at work
                QVERIFY(QFile::copy(
                    data.filePath(data.entryList({ "renames-*.dat" }).value(0)), data.filePath("renames-killed.dat")));
            }
            const BrokenRenames renames = finishBrokenRenames();
            QVERIFY(renames.found && !finishBrokenRenames().found);
            QCOMPARE(onDisk(), c.left);
            QCOMPARE(renames.leftFiles, *c.unfinished ? QStringList(folder + c.unfinished) : QStringList());
            QCOMPARE(catalog.ratingOf(folder + c.rated), 4);
        }
    }
};

TEST_CLASS(BatchRenameTest)
#include "batchrename_test.moc"
