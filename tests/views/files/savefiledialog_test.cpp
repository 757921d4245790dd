/*
 * Plays the user of the save dialog: it types names, picks formats and folders, accepts, and
 * compares what the dialog proposes, returns or asks. The question about an existing file goes
 * through chooseExportTarget() instead, with handlers that answer from inside its modal loop. The
 * temporary folder and AppSettings outlive a single test, so files, classicSaveDialog and the
 * stored formats stay behind. A test that depends on classicSaveDialog therefore sets it before
 * the dialog is built.
 */
#include "core/appsettings.h"
#include "core/pathparts.h"
#include "tests/support/dialogs.h"
#include "tests/support/testing.h"
#include "views/files/savefiledialog.h"

#include <QHeaderView>
#include <QStandardPaths>

class SaveFileDialogTest : public QObject {
    Q_OBJECT

    QTemporaryDir dir;

    // The object name is the one Qt gives the line edit of its own widget dialog. A native dialog
    // has no such child, and findChild() would then return null.
    static QLineEdit *nameField(QWidget &dialog) { return dialog.findChild<QLineEdit *>("fileNameEdit"); }

private slots:
    void initTestCase() { zovInit(1); }

    void completesTheName()
    {
        // Without the classic setting a suffix of the chosen format stays as typed, and one of
        // another format changes the format: "photo.png" is saved as png although jpeg was chosen.
        // ".2020" is no format's suffix, so ".jpg" is added. In classic mode "photo.jpeg" ends as
        // "photo.jpg", while "photo.JPG" passes because only its case differs.
        const struct {
            bool classic;
            const char *typed, *saved, *format;
        } cases[] = {
            { false, "photo", "photo.jpg", "jpeg" },
            { false, "photo.jpeg", "photo.jpeg", "jpeg" },
            { false, "photo.png", "photo.png", "png" },
            { false, "may.2020", "may.2020.jpg", "jpeg" },
            { true, "photo.jpeg", "photo.jpg", "jpeg" },
            { true, "photo.JPG", "photo.JPG", "jpeg" },
        };
        // The dot in the folder's name must not be taken for the start of a suffix when the path
        // is split.
        QVERIFY(QDir(dir.path()).mkdir("my.photos"));
        for (const auto &c : cases) {
            AppSettings::instance()->classicSaveDialog = c.classic;
            SaveFileDialog dialog(nullptr, dir.filePath("my.photos/scan"), zovGetFormatIndexByName("jpeg"));
            QCOMPARE(nameField(dialog)->text(), "scan");
            nameField(dialog)->setText(c.typed);
            dialog.accept();
            QCOMPARE(dialog.result(), int(QDialog::Accepted));
            QCOMPARE(dialog.selectedFiles(), QStringList(dir.filePath("my.photos/") + c.saved));
            QCOMPARE(zovGetFormatName(dialog.selectedFormat()), c.format);
        }
    }

    void proposesNoNameOfAnotherFile()
    {
        const QString folder = dir.filePath("card/");
        const QTemporaryDir elsewhere;
        for (const char *name : { "a.dng", "a.JPG", "b.dng", "b.JPG", "b - Copy.Jpg", "c.1.dng", "c.1.jpg", "d.jpeg" })
            QVERIFY(testing::writeFile(folder + name, name) && testing::writeFile(elsewhere.filePath(name), name));
        // a.dng as jpeg would become a.jpg, which a.JPG occupies whatever its case, so " - Copy"
        // is added; b.dng finds that name taken too and gets "(2)". a.JPG as jpeg meets only
        // itself and keeps its name.
        const struct {
            const char *source, *format, *proposed, *otherFormat, *thenProposed;
        } cases[] = {
            { "a.dng", "jpeg", "a - Copy", "png", "a" },
            { "a.JPG", "png", "a", "jpeg", "a" },
            { "b.dng", "png", "b", "jpeg", "b - Copy (2)" },
            { "c.1.dng", "jpeg", "c.1 - Copy.jpg", "png", "c.1.png" },
            { "d.jpeg", "jpeg", "d", "png", "d" },
        };
        for (const auto &c : cases) {
            for (const bool classic : { false, true }) {
                AppSettings::instance()->classicSaveDialog = classic;
                const QString source = folder + c.source;
                SaveFileDialog dialog(nullptr, source, zovGetFormatIndexByName(c.format), source);
                QCOMPARE(nameField(dialog)->text(), c.proposed);
                const auto enter = [&](const QString &place) {
                    // setDirectory() doesn't emit directoryEntered, which Qt keeps for the user's
                    // own steps, so it's sent by hand.
                    dialog.setDirectory(place);
                    emit dialog.directoryEntered(place);
                };
                enter(elsewhere.path());
                // The other folder holds a.JPG and c.1.jpg as well, yet the plain name is
                // expected: the addition belongs to the source's own folder.
                QCOMPARE(nameField(dialog)->text(), QString(c.proposed).remove(" - Copy"));
                enter(folder);
                QCOMPARE(nameField(dialog)->text(), c.proposed);
                const QString typed = PathParts(source).baseName + ".webp";
                nameField(dialog)->setText(typed);
                enter(elsewhere.path());
                QCOMPARE(nameField(dialog)->text(), typed);
                enter(folder);
                // Text equal to the proposal counts as untouched, so the next change of format may
                // replace it.
                nameField(dialog)->setText(c.proposed);
                auto *formats = dialog.findChild<QComboBox *>("fileTypeCombo");
                const auto choose = [&](const char *format) {
                    const int index = zovGetFormatIndexByName(format);
                    for (int i = 0; i < formats->count() && dialog.selectedFormat() != index; ++i)
                        dialog.selectNameFilter(formats->itemText(i));
                    QCOMPARE(dialog.selectedFormat(), index);
                    emit dialog.filterSelected(dialog.selectedNameFilter());
                };
                choose(c.otherFormat);
                QCOMPARE(nameField(dialog)->text(), c.thenProposed);
                nameField(dialog)->setText("mine");
                choose(c.format);
                QCOMPARE(nameField(dialog)->text(), "mine");
                nameField(dialog)->setText("sub/a");
                choose(c.otherFormat);
                QCOMPARE(nameField(dialog)->text(), "sub/a");
            }
        }
    }

    void optionsAreThoseOfTheTypedFormat()
    {
        AppSettings::instance()->classicSaveDialog = false;
        SaveFileDialog dialog(nullptr, dir.filePath("logo"), zovGetFormatIndexByName("ico"));
        const QList<QPushButton *> buttons = dialog.findChildren<QPushButton *>();
        const auto options = std::find_if(
            buttons.begin(), buttons.end(), [](QPushButton *button) { return button->text() == "Options"; });
        QVERIFY(options != buttons.end() && !(*options)->isEnabled());
        // The typed suffix decides over the chosen ico, for which the button is disabled.
        nameField(dialog)->setText("logo.webp");
        QVERIFY((*options)->isEnabled());
        nameField(dialog)->setText("logo.ico");
        QVERIFY(!(*options)->isEnabled());
    }

    void sizesAndDatesAreNotCut()
    {
        QVERIFY(testing::writeFile(dir.filePath("listed/photo.jpg"), QByteArray(999000, 'x')));
        SaveFileDialog dialog(nullptr, dir.filePath("listed/x"), zovGetFormatIndexByName("jpeg"));
        dialog.setViewMode(QFileDialog::Detail);
        dialog.show();
        const auto *details = dialog.findChild<QTreeView *>("treeView");
        // sizeHintForColumn() is protected in QTreeView but public in its base class.
        const QAbstractItemView *view = details;
        // The file system model fills in the background; widths mean nothing before the row is
        // there.
        QTRY_COMPARE(details->model()->rowCount(details->rootIndex()), 1);
        for (int column : { 1, 3 })
            QTRY_VERIFY(details->columnWidth(column) >= view->sizeHintForColumn(column));
        // Wide columns alone would pass if the view scrolled sideways, so together they must also
        // fit.
        QTRY_VERIFY(details->header()->length() <= details->viewport()->width());
    }

    // Qt stores what stands at the side, and its next dialog would wait for a disk that has died since.
    void usualPlacesAreNotStored()
    {
        const QString folder = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
        QVERIFY(QDir().mkpath(folder));
        const QUrl pictures = QUrl::fromLocalFile(folder);
        {
            // Qt writes its dialog settings in the destructor, so the dialog has to be gone before
            // they are read.
            SaveFileDialog dialog(nullptr, dir.filePath("scan"), zovGetFormatIndexByName("jpeg"));
            QVERIFY(dialog.sidebarUrls().contains(pictures));
        }
        const QSettings qt(QSettings::UserScope, "QtProject");
        const QStringList stored = qt.value("FileDialog/shortcuts").toStringList();
        // An empty list would also lack the folder, so it must first be shown that Qt stored
        // something.
        QVERIFY(!stored.isEmpty() && !stored.contains(pictures.toString()));
    }

    void asksAboutTheFileThatWouldBeReplaced()
    {
        AppSettings::instance()->classicSaveDialog = true;
        // Where case is ignored, "photo.jpg" is this one.
        QVERIFY(testing::writeFile(dir.filePath("PHOTO.JPG"), "precious"));
        // Classic mode turns "photo.jpeg" into photo.jpg, which meets PHOTO.JPG and is refused
        // with No; the missing folder is then reported; the third try is answered Yes.
        QStringList typed = { "photo.jpeg", "missing/photo", "photo.jpeg" }, told;
        const QList<QMessageBox::StandardButton> answers = { QMessageBox::No, QMessageBox::Ok, QMessageBox::Yes };
        QObject user;
        testing::whileShown<SaveFileDialog>(&user, [&](SaveFileDialog *dialog) {
            // A further showing, after the three tries, is rejected so that the modal call returns
            // and the test fails instead of hanging.
            if (typed.isEmpty())
                return dialog->reject();
            nameField(*dialog)->setText(typed.takeFirst());
            dialog->accept();
        });
        testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            told.append(box->text().section('\n', 0, 0));
            box->button(answers.value(told.size() - 1))->click();
        });
        const ZOV_BITMAP picture = {};
        int format = zovGetFormatIndexByName("jpeg");
        const auto target = chooseExportTarget(nullptr, { {}, &picture }, dir.filePath("x"), format);
        const QString question = "PHOTO.JPG already exists.";
        QCOMPARE(told, QStringList({ question, "This folder doesn't exist!", question }));
        QVERIFY(target && target->exists);
        // The path comes back in the spelling on the disk, not as typed.
        QCOMPARE(target->path, dir.filePath("PHOTO.JPG"));
    }

    void listsKeepToTheChosenFormats()
    {
        const auto names = [](const QVector<FormatEntry> &entries) {
            QStringList list;
            for (const FormatEntry &entry : entries)
                list.append(zovGetFormatName(entry.formatIndex));
            return list.join(' ');
        };
        QSettings &settings = AppSettings::instance()->settings();
        settings.setValue("General/formats", QStringList{ "png", "jpeg", "gif" });
        QCOMPARE(names(formatFilterList(true)), "gif jpeg png");
        // Three formats stay alphabetical; with five, jpeg, png and tiff come first and bmp and
        // gif follow. The stored order counts in neither case.
        settings.setValue("General/formats", QStringList{ "png", "jpeg", "gif", "bmp", "tiff" });
        QCOMPARE(names(formatFilterList(true)), "jpeg png tiff bmp gif");
        QCOMPARE(names(buildFormatList()), "bmp gif jpeg png tiff");
        QMap<QString, int> indexes;
        QCOMPARE(writeFormatsFilter(indexes, true).split(";;").size(), 9);
        QCOMPARE(indexes.size(), 5);
    }
};

TEST_CLASS(SaveFileDialogTest)
#include "savefiledialog_test.moc"
