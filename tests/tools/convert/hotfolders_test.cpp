/*
 * Runs HotFolders on real files in a temporary folder and checks which paths it hands out, and
 * then that the dialog's list is saved only when the dialog is accepted. The settings have to be
 * written before a HotFolders is constructed; after that files are created, renamed or rewritten,
 * and reported() waits for the signal and takes what has gathered. The steps of the long test
 * share one HotFolders and one set of files, so none can be moved or dropped on its own.
 */
#include "core/appsettings.h"
#include "tests/support/dialogs.h"
#include "tests/support/testing.h"
#include "tools/convert/window/dlghotfolder.h"
#include "tools/convert/window/hotfolders.h"

#include <QPushButton>
#include <QSettings>
#include <QTreeWidget>

class HotFoldersTest : public QObject {
    Q_OBJECT

    const QTemporaryDir directory;
    const QString root = directory.path() + '/';

    void make(const QString &names) const
    {
        // Names are separated by spaces, so none may contain one.
        for (const QString &name : names.split(' '))
            QVERIFY(testing::writeFile(root + name, "x"));
    }

    QString reported(HotFolders &hot) const
    {
        // Only a signal that comes from here on ends the wait.
        QSignalSpy needed(&hot, &HotFolders::processNeeded);
        if (!needed.wait(testing::patienceMs))
            return "nothing";
        QStringList files = hot.takeNewFiles().replaceInStrings(root, "");
        files.sort();
        return files.join(' ');
    }

private slots:
    void reportsEachNewFileOnce()
    {
        make("in/old.jpg in/deep/old.jpg flat/old.jpg");
        QSettings &settings = AppSettings::instance()->settings();
        settings.setValue("HotFolder/folders", QStringList{ root + "in", root + "flat", root + "missing" });
        // One byte for each folder by position. The explicit length keeps the zero byte, at which
        // a plain C string would end.
        settings.setValue("HotFolder/recursive", QByteArray("\1\0", 2)); // one is missing: with subfolders
        settings.setValue("HotFolder/extensions", QStringList{ "JPG", "*.png" });
        HotFolders hot;
        QCoreApplication::processEvents(); // it starts by itself

        QFile copying(root + "in/copying.jpg");
        QVERIFY(copying.open(QIODevice::WriteOnly));
        // The text file fails the extensions, d.jpg lies below a folder watched without
        // subfolders, copying.jpg is still open, and the last two are noted as results.
        make("in/A.JPG in/notes.txt in/deep/b.png in/new/c.jpg flat/new/d.jpg in/result.jpg in/results/e.jpg");
        hot.noteResult(root + "in/result.jpg");
        hot.noteResult(root + "in/results/e.jpg");
        QCOMPARE(reported(hot), "in/A.JPG in/deep/b.png in/new/c.jpg");

        // The one that was being written comes when it is whole; a deleted file is new when it comes back.
        copying.close();
        QVERIFY(QFile::remove(root + "in/A.JPG"));
        QCOMPARE(reported(hot), "in/copying.jpg");
        // New files wait while the window is busy. A server doesn't tell that one is still being copied there.
        make("in/A.JPG in/new/f.jpg in/part.jpg in/slow.jpg");
        // Waits without taking the files, so that the rename and the rewrite hit files that are
        // already pending.
        QVERIFY(QSignalSpy(&hot, &HotFolders::processNeeded).wait(testing::patienceMs));
        QVERIFY(QFile::rename(root + "in/part.jpg", root + "in/whole.jpg"));
        QVERIFY(testing::writeFile(root + "in/slow.jpg", "more"));
        QCOMPARE(reported(hot), "in/A.JPG in/new/f.jpg in/whole.jpg");
        QCOMPARE(reported(hot), "in/slow.jpg");

        // Some scanner programs write the same name again, also that of a result. One that is rated here stays one.
        make("in/rated.jpg");
        hot.noteResult(root + "in/rated.jpg");
        {
            const MetadataWrite rating(root + "in/rated.jpg");
            QVERIFY(testing::writeFile(root + "in/rated.jpg", "rated"));
        }
        QVERIFY(testing::writeFile(root + "in/A.JPG", "another scan"));
        QVERIFY(testing::writeFile(root + "in/result.jpg", "another scan"));
        QCOMPARE(reported(hot), "in/A.JPG in/result.jpg");
    }

    void onlyOkChangesTheList()
    {
        QSettings &settings = AppSettings::instance()->settings();
        for (const bool accepts : { false, true }) {
            settings.setValue("HotFolder/folders", QStringList{ root + "in" });
            QObject user;
            // Registered before execSettings(), which returns only when this handler has closed
            // the dialog.
            testing::whenShown<DlgHotFolder>(&user, [accepts](DlgHotFolder *dialog) {
                dialog->findChild<QTreeWidget *>()->selectAll();
                dialog->findChild<QPushButton *>("pbRemoveHot")->click();
                dialog->done(accepts);
            });
            QCOMPARE(DlgHotFolder().execSettings(), accepts);
            QCOMPARE(settings.value("HotFolder/folders").toStringList().isEmpty(), accepts);
        }
    }
};

TEST_CLASS(HotFoldersTest)
#include "hotfolders_test.moc"
