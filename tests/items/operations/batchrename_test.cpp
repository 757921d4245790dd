#include "items/operations/batchrename.h"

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
};

TEST_CLASS(BatchRenameTest)
#include "batchrename_test.moc"
