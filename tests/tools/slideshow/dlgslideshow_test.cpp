/*
 * Works the slideshow settings dialog as a user would, by pressing its named controls, and checks
 * the options it gives back. Dialogs opened by a button hold up the press until they are closed,
 * so the function that answers one has to be registered before the button is pressed. The first
 * test checks the default options and therefore needs to run while none have been saved; it then
 * leaves changed ones behind.
 */
#include "core/filetypemanager.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"
#include "tools/slideshow/dlgslideshow.h"
#include "tools/slideshow/dlgtransitioneffects.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QFileDialog>
#include <QListWidget>
#include <QMessageBox>
#include <QPointer>

using namespace testing;

class DlgSlideshowTest : public QObject {
    Q_OBJECT

    const QTemporaryDir directory;
    // Must be declared after directory, since members are initialised in the order of their
    // declaration.
    const QString photo = directory.filePath("photo.png");

    template <class Widget>
    static Widget *control(const QDialog *dialog, const char *name)
    {
        // Finds nothing if the name or the type is wrong, and the callers expect a control.
        // Renaming one in the dialog shows up here when the tests run, not when they are compiled.
        return dialog->findChild<Widget *>(name);
    }

    static void press(const QDialog *dialog, const char *name) { control<QAbstractButton>(dialog, name)->click(); }

    // The dialog is still open when this returns. It deletes itself once closed, which the
    // QPointer shows; a test that leaves it open has to delete it.
    QPointer<DlgSlideshow> open()
    {
        QPointer<DlgSlideshow> dialog = new DlgSlideshow(nullptr);
        dialog->execForFiles({ photo });
        return dialog;
    }

    void choose(QObject *user, const QString &name) const
    {
        // name is copied because choose returns before the file dialog appears.
        whenShown<QFileDialog>(user, [this, name](QFileDialog *files) {
            files->setDirectory(directory.path());
            // This is the edit field inside Qt's own file dialog; a native dialog of the desktop
            // doesn't have it.
            files->findChild<QLineEdit *>("fileNameEdit")->setText(name);
            // accept is protected in QFileDialog but public in QDialog. The call is virtual, so
            // the file dialog's own version still runs.
            static_cast<QDialog *>(files)->accept();
        });
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        QVERIFY(quadrants(60, 40).save(photo));
    }

    void remembersOptions()
    {
        QPointer<DlgSlideshow> dialog = open();
        SlideshowOptions options = dialog->currentOptions();
        QVERIFY(options.fullScreen && options.useTimer && options.titleBar && options.showInfo && !options.useEffects);
        QCOMPARE(options.timer, 2.0);
        QCOMPARE(options.info, "{Filename}");
        QCOMPARE(options.effects, QList<int>{ 1 });
        QCOMPARE(options.files, QStringList(photo));
        QVERIFY(!control<QSpinBox>(dialog, "sbWidth")->isEnabled());

        for (const char *name : { "rbFixed", "rbUseKeyboard", "cbTransition", "cbLoop" })
            press(dialog, name);
        control<QSpinBox>(dialog, "sbWidth")->setValue(801);
        control<QComboBox>(dialog, "cbPosition")->setCurrentIndex(5);
        whenShown<DlgTransitionEffects>(dialog, [](DlgTransitionEffects *effects) {
            QCOMPARE(effects->findChild<QListWidget *>()->count(), 56);
            press(effects, "tbNone");
            // Effects are numbered from 1, so row 54 is effect 55 and row 2 is effect 3. They are
            // ticked in falling order but come back sorted, as 3 and 55.
            for (const int row : { 54, 2 })
                effects->findChild<QListWidget *>()->item(row)->setCheckState(Qt::Checked);
            control<QComboBox>(effects, "cbDuration")->setCurrentIndex(4);
            effects->accept();
        });
        press(dialog, "tbTransition");
        // Rejecting the dialog still stores its options, and the next one opens with them.
        dialog->reject();
        QTRY_VERIFY(!dialog);

        dialog = open();
        options = dialog->currentOptions();
        QVERIFY(!options.fullScreen && !options.useTimer && options.useEffects && options.loop);
        QCOMPARE(options.winWidth, 801);
        QCOMPARE(options.textPosition, 5);
        QCOMPARE(options.effects, QList<int>({ 3, 55 }));
        QCOMPARE(options.effectDuration, 2000);
        delete dialog;
    }

    void keepsItsMusicWhenNoOtherIsChosen()
    {
        const QPointer<DlgSlideshow> dialog = open();
        FileTypeManager::instance()->addExtensions(FileTypeManager::Audio, "flac ogg");
        const QString song = directory.filePath("song.OGG");
        // A copy of the picture will do, as its content isn't examined here. The ending is in
        // capitals although it was registered in small letters.
        QVERIFY(QFile::copy(photo, song));
        QObject user;
        QStringList filters;
        choose(&user, "song.OGG");
        press(dialog, "tbAudio");
        whenShown<QFileDialog>(&user, [&](QFileDialog *files) {
            filters = files->nameFilters();
            files->reject();
        });
        press(dialog, "tbAudio");
        // value(0) gives an empty string if no filters were collected, so the check fails and
        // doesn't crash.
        QVERIFY(filters.value(0).contains("*.flac *.ogg"));
        QCOMPARE(dialog->currentOptions().audioFile, song);
        delete dialog;
    }

    void exchangesFiles()
    {
        const QPointer<DlgSlideshow> dialog = open();
        control<QComboBox>(dialog, "cbPosition")->setCurrentIndex(7);
        QObject user;
        QString start;
        // This dialog is cancelled; it is there to show that saving starts in the folder of the
        // pictures.
        whenShown<QFileDialog>(&user, [&](QFileDialog *files) {
            start = files->directory().path();
            files->reject();
        });
        press(dialog, "pbSave");
        QCOMPARE(start, directory.path());
        // No ending is typed, and the file is expected as mine.sld.
        choose(&user, "mine");
        press(dialog, "pbSave");
        SlideshowOptions saved;
        QVERIFY(readSlideshowFile(directory.filePath("mine.sld"), saved));
        QCOMPARE(saved.textPosition, 7);
        QCOMPARE(saved.files, QStringList(photo));

        // What is no slideshow changes nothing.
        control<QComboBox>(dialog, "cbPosition")->setCurrentIndex(2);
        bool told = false;
        // Both answers are prepared now, because the file dialog and the message come up during
        // the same press.
        choose(&user, "photo.png");
        whenShown<QMessageBox>(&user, [&](QMessageBox *message) {
            told = true;
            message->accept();
        });
        press(dialog, "pbOpen");
        QVERIFY(told);
        QCOMPARE(dialog->currentOptions().files, QStringList(photo));
        QCOMPARE(dialog->currentOptions().textPosition, 2);

        // The saved file holds position 7 and the dialog stands at 2, so the change proves that
        // the file was read.
        choose(&user, "mine.sld");
        press(dialog, "pbOpen");
        QCOMPARE(dialog->currentOptions().textPosition, 7);
        delete dialog;
    }
};

TEST_CLASS(DlgSlideshowTest)
#include "dlgslideshow_test.moc"
