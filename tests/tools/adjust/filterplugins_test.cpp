// Filter modules from elsewhere, played by those of tests/support/testfilters.cpp.
#include "core/appsettings.h"
#include "tests/support/testing.h"
#include "tests/tools/adjust/editrun.h"
#include "tools/adjust/filterplugins/dlgadobeplugin.h"

#include <QTreeWidget>

using namespace testing;

// Starts filter modules through DlgAdobePlugin and compares pixels, undo steps and stored
// settings. The folder is filled once in initTestCase() and shared by the tests, so a file that
// one of them adds stays there for the next.
class FilterPluginsTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    // Filters sit below their category in the tree, hence the recursive search. The answer is null
    // if no row has exactly this text.
    static QTreeWidgetItem *rowOf(DlgAdobePlugin *dialog, const QString &filter)
    {
        return dialog->findChild<QTreeWidget *>("twList")
            ->findItems(filter, Qt::MatchExactly | Qt::MatchRecursive)
            .value(0);
    }

    // Starts the filters one after the other, and closes the dialog.
    static bool use(EditRun &run, const QStringList &filters, bool keep = true)
    {
        auto *dialog = new DlgAdobePlugin(nullptr);
        const auto start = [=] {
            for (const QString &filter : filters) {
                dialog->findChild<QTreeWidget *>("twList")->setCurrentItem(rowOf(dialog, filter));
                dialog->findChild<QPushButton *>("pbStart")->click();
            }
        };
        // Cancel comes after the filters have run, so keep = false tests that a finished result is
        // thrown away.
        return run.run(dialog, start, keep ? QDialogButtonBox::Ok : QDialogButtonBox::Cancel);
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        QVERIFY(QDir(folder.path()).mkpath("deeper"));
        // The subfolder and the capital ending make the scan descend and ignore case, or no filter
        // would be found.
        QVERIFY(QFile::copy(programPath("TestFilters.8bf"), folder.filePath("deeper/Filters.8BF")));
        QVERIFY(writeFile(folder.filePath("old.8bf"), "MZ, for another system"));
        // A link back to the top makes the folders a loop. A scan that followed it blindly would
        // go round or list filters twice.
        QVERIFY(QFile::link(folder.path(), folder.filePath("deeper/up")));
        AppSettings::instance()->settings().setValue("Adobe/Path", QStringList{ folder.path() + '/', "/missing/" });
    }

    void onlyUsableFiltersAreListed()
    {
        const QString open = folder.filePath("open.8bf");
        QVERIFY(QFile::copy(programPath("TestFilters.8bf"), open));
        // A module that other users may write to has to be reported in the second list and not
        // offered, so its three filters do not show up twice below.
        QVERIFY(QFile::setPermissions(open, QFile::permissions(open) | QFile::WriteOther));
        QStringList names, unsafe;
        for (const FilterPluginEntry &filter : scanFilterPlugins({ folder.path() }, &unsafe))
            names.append(filter.category + '/' + filter.name);
        QCOMPARE(unsafe, QStringList(open));
        QCOMPARE(names, (QStringList{ "Light:Dark/Negative", "Light:Dark/Brighter", "Others/Cancelled" }));
    }

    void everyKindOfPictureCanBeFiltered()
    {
        for (const auto &[kind, picture] : everyKindOfPicture()) {
            EditRun run(picture);
            // One common format lets the images be compared directly, and InvertRgb leaves the
            // alpha channel as it was.
            const QImage before = run.shown().convertToFormat(QImage::Format_ARGB32);
            QVERIFY2(use(run, { "Negative" }), kind);
            QImage expected = before;
            expected.invertPixels(QImage::InvertRgb);
            const QImage after = run.shown().convertToFormat(QImage::Format_ARGB32);
            // For print colours only the run itself and the undo are checked, since inverted inks
            // need not match inverted RGB.
            if (picture.type() != ZOV_CMYK)
                QVERIFY2(after == expected, kind);
            run.stack.undo();
            QVERIFY2(run.shown().convertToFormat(QImage::Format_ARGB32) == before, kind);
        }
    }

    void eachStartBeginsWithTheOpeningPicture()
    {
        Bitmap picture(30, 25, ZOV_RGB, 72, QColor(100, 100, 100));
        EditRun run(picture);
        QVERIFY(use(run, { "Negative", "Brighter" }));
        // Brighter adds 10 to the opening 100. Had it continued from the negative, 155, the result
        // would be 165. The last pixel of the 30 x 25 picture shows that the filter reached the
        // end.
        QCOMPARE(run.shown().pixelColor(29, 24), QColor(110, 110, 110));
        // The filter finds its amount again.
        run.stack.undo();
        QVERIFY(use(run, { "Brighter" }));
        // Undo went back to 100, and this time 20 is added: the amount has grown from the one kept
        // by the first run, and the new one is stored.
        QCOMPARE(run.shown().pixelColor(29, 24), QColor(120, 120, 120));
        QCOMPARE(QSettings("Lumora", "8bf").value("416d6e74").toString(), "20");
        QCOMPARE(AppSettings::instance()->settings().value("Adobe/current").toString(), "Light:Dark");
    }

    void whatIsCancelledLeavesNothing()
    {
        Bitmap picture(30, 25, ZOV_RGB, 72, QColor(100, 100, 100));
        EditRun run(picture);
        const QImage before = run.shown();
        const int steps = run.stack.count();
        use(run, { "Cancelled" });
        QCOMPARE(run.shown(), before);
        // Three ways to end without an edit: the filter itself cancels, the user cancels after a
        // filter has finished, or Ok is pressed with none started. The step count must stay the
        // same through all of them.
        QVERIFY(!use(run, { "Negative" }, false));
        QVERIFY(!use(run, {}));
        QCOMPARE(run.shown(), before);
        QCOMPARE(run.stack.count(), steps);
    }
};

TEST_CLASS(FilterPluginsTest)
#include "filterplugins_test.moc"
