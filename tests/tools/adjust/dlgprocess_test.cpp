/*
 * Opens the adjustment and effect dialogs on an edit run, works their controls from a callback,
 * closes them with OK or Cancel, and checks the picture shown, the selection and the undo stack.
 * The callback gets its turn inside the run, so a picture it records is kept outside it and
 * compared afterwards. A run starts at step 4 of its undo stack, the count from which the expected
 * indexes are reckoned. Some tests do without a run and use a dialog's panel or the process alone.
 */
#include "tools/adjust/dlgprocess.h"

#include "core/appsettings.h"
#include "libzov/core/guarded.h"
#include "libzov/ops/zovops.h"
#include "tests/tools/adjust/editrun.h"
#include "tools/adjust/adjustpanels.h"
#include "tools/adjust/dlgfilterpanel.h"
#include "tools/adjust/dlgprocesspanel.h"
#include "tools/adjust/latestprocess.h"
#include "views/picture/mybitmapwidget.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QSpinBox>
#include <QToolButton>
#include <QTreeWidget>

using namespace testing;

class DlgProcessTest : public QObject {
    Q_OBJECT

    template <class Widget>
    static Widget *part(const QDialog *dialog, const char *name)
    {
        // A null name matches any child of the type; that is how the effects tree is found.
        return dialog->findChild<Widget *>(name);
    }

    // Gives the first spin box of the panel's group, or null if the panel has none; the group
    // itself must exist.
    static QSpinBox *number(const QDialog *dialog)
    {
        return part<QGroupBox>(dialog, "gbProcess")->findChild<QSpinBox *>();
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    void okGivesWhatThePictureShowed()
    {
        EditRun run(Bitmap::fromImage(quadrants(64, 48)));
        run.view.setSelection({ 0, 0, 20, 48 });
        const QImage before = run.shown();
        QImage preview;
        DlgProcess *dialog = createAdjustmentDialog(nullptr, Adjustment::Solarize);
        const auto use = [&] {
            part<QCheckBox>(dialog, "cbApply")->setChecked(true);
            // Two values in quick succession: the preview and the result of OK must both be those
            // of the last one.
            number(dialog)->setValue(200);
            number(dialog)->setValue(100);
            // Ends at the first change, which may still be the preview of 200.
            QTRY_VERIFY(run.shown() != before);
            QTest::qWait(50); // for the preview of the last value
            preview = run.shown();
        };
        QVERIFY(run.run(dialog, use, QDialogButtonBox::Ok));
        QCOMPARE(run.shown(), preview);
        // The selection covers columns 0 to 19, so the remaining 44 must be as they were. The
        // whole edit is one step, from 4 to 5.
        QCOMPARE(run.shown().copy(20, 0, 44, 48), before.copy(20, 0, 44, 48));
        QCOMPARE(run.stack.index(), 5);
        run.stack.undo();
        QCOMPARE(run.shown(), before);
    }

    // Saved again, such a picture would lose quality or grow for nothing.
    void okWithoutAChangeIsNoEdit()
    {
        // OK with untouched values must leave the same bitmap and no new step. The message count
        // tells a silent case from one that speaks: an automatic crop without a border to cut says
        // so once.
        const auto isNoEdit = [](const Bitmap &picture, Adjustment adjustment, int messages) {
            EditRun run(picture);
            const Bitmap before = run.view.bitmap();
            return run.run(
                       createAdjustmentDialog(nullptr, adjustment), [] {}, QDialogButtonBox::Ok)
                && run.view.bitmap() == before && run.stack.index() == 4 && run.messages == messages;
        };
        for (const auto &[kind, picture] : everyKindOfPicture())
            QVERIFY2(isNoEdit(picture, Adjustment::Levels, 0), kind);
        QVERIFY(isNoEdit(Bitmap::fromImage(quadrants(64, 48)), Adjustment::AutoCrop, 1)); // it has no border
    }

    void cancelLeavesPictureSelectionAndUndoStack()
    {
        // Three steps pass the limit of five: 4 + 3 is 7, the two oldest go, and taking back three
        // leaves 5 - 3 = 2. One step just fits, so all four older ones remain.
        for (const int steps : { 0, 1, 3 }) {
            EditRun run(Bitmap::fromImage(quadrants(64, 48)));
            run.view.setSelection({ 5, 6, 20, 10 });
            const Bitmap before = run.view.bitmap();
            DlgProcess *dialog = createFilterDialog(nullptr);
            const auto use = [&] {
                part<QTreeWidget>(dialog, nullptr)
                    ->setCurrentItem(part<QTreeWidget>(dialog, nullptr)
                                         ->findItems("Blur", Qt::MatchExactly | Qt::MatchRecursive)[0]);
                for (int i = 0; i < steps; ++i)
                    part<QPushButton>(dialog, "pbApply")->click();
            };
            QVERIFY(!run.run(dialog, use, QDialogButtonBox::Cancel));
            QVERIFY(run.view.bitmap() == before);
            QCOMPARE(run.view.selectionRect(), QRect(5, 6, 20, 10));
            QCOMPARE(run.stack.index(), steps > 1 ? 5 - steps : 4); // the limit has dropped the oldest
            QVERIFY(!run.stack.canRedo());
        }
    }

    // What Apply has already done, OK must not do again. Four older steps and two applied ones
    // exceed the limit of five, which drops one; undoing stops at the three older ones left, and
    // the last Apply makes it 4.
    void applyAndOkChangeThePictureOnce()
    {
        EditRun run(Bitmap::fromImage(quadrants(64, 48)));
        DlgProcess *dialog = createFilterDialog(nullptr);
        QImage applied;
        const auto use = [&] {
            auto *effects = part<QTreeWidget>(dialog, nullptr);
            effects->setCurrentItem(effects->findItems("Blur", Qt::MatchExactly | Qt::MatchRecursive)[0]);
            number(dialog)->setValue(80);
            part<QPushButton>(dialog, "pbApply")->click();
            part<QPushButton>(dialog, "pbApply")->click();
            part<QPushButton>(dialog, "pbUndo")->click();
            // One effect is in place here, as after the final Apply, so both pictures must agree.
            applied = run.shown();
            part<QPushButton>(dialog, "pbUndo")->click();
            part<QPushButton>(dialog, "pbUndo")->click(); // stops at the dialog's own steps
            part<QPushButton>(dialog, "pbApply")->click();
        };
        QVERIFY(run.run(dialog, use, QDialogButtonBox::Ok));
        QCOMPARE(run.shown(), applied);
        QCOMPARE(run.stack.index(), 4); // of the first four, the limit has dropped one
    }

    void effectsLeaveTheRestOfThePictureAlone()
    {
        for (const auto &[kind, picture] : everyKindOfPicture()) {
            EditRun run(picture);
            run.view.setSelection({ 20, 12, 24, 24 });
            // Brought to one format, since the kinds of picture may differ in theirs and the
            // comparison is by pixels.
            const QImage before = run.shown().convertToFormat(QImage::Format_ARGB32);
            DlgProcess *dialog = createFilterDialog(nullptr);
            const auto use = [&] {
                auto *effects = part<QTreeWidget>(dialog, nullptr);
                effects->setCurrentItem(effects->findItems("Blur more", Qt::MatchExactly | Qt::MatchRecursive)[0]);
                number(dialog)->setValue(10);
            };
            QVERIFY2(run.run(dialog, use, QDialogButtonBox::Ok), kind);
            const QImage after = run.shown().convertToFormat(QImage::Format_ARGB32);
            QVERIFY2(after != before, kind);
            // The selection spans columns 20 to 43 and starts at row 12; these are the strip above
            // it and those to its left and right.
            for (const QRect &outside : { QRect(0, 0, 64, 12), QRect(0, 12, 20, 36), QRect(44, 12, 20, 36) })
                QVERIFY2(after.copy(outside) == before.copy(outside), kind);
        }
    }

    void effectsKeepHalfTransparentColours()
    {
        QImage glass(40, 30, QImage::Format_ARGB32);
        glass.fill(QColor(255, 0, 0, 128));
        EditRun run(Bitmap::fromImage(glass));
        run.view.setSelection({ 5, 5, 20, 20 });
        DlgProcess *dialog = createFilterDialog(nullptr);
        const auto use = [&] {
            auto *effects = part<QTreeWidget>(dialog, nullptr);
            effects->setCurrentItem(effects->findItems("Mosaic", Qt::MatchExactly | Qt::MatchRecursive)[0]);
        };
        QVERIFY(run.run(dialog, use, QDialogButtonBox::Ok));
        // A block of one colour must average to that same colour. Red multiplied by alpha and not
        // divided back would show 128 instead of 255.
        QCOMPARE(run.view.bitmap().toImage().pixelColor(10, 10), QColor(255, 0, 0, 128));
    }

    void presetsAreKept()
    {
        EditRun run(Bitmap::fromImage(quadrants(64, 48)));
        DlgProcess *dialog = createAdjustmentDialog(nullptr, Adjustment::Sepia);
        const auto save = [&] {
            number(dialog)->setValue(33);
            QObject user;
            // Set up before the click, which doesn't return until the question is answered.
            whileShown<QDialog>(&user, [](QDialog *question) {
                if (auto *name = question->findChild<QComboBox *>("cbList")) {
                    name->setEditText("Old");
                    question->accept();
                }
            });
            part<QToolButton>(dialog, "tbPresetSave")->click();
            QCOMPARE(part<QComboBox>(dialog, "cbPreset")->currentText(), "Old");
            number(dialog)->setValue(44);
            // Values that match no preset leave none chosen.
            QCOMPARE(part<QComboBox>(dialog, "cbPreset")->currentIndex(), -1);
        };
        run.run(dialog, save, QDialogButtonBox::Cancel);

        dialog = createAdjustmentDialog(nullptr, Adjustment::Sepia);
        const auto choose = [&] {
            auto *presets = part<QComboBox>(dialog, "cbPreset");
            // Index 0 holds the last values, 44, kept although the dialog was cancelled; 2 is the
            // preset saved above, and 1 is an entry that never reaches the settings.
            const std::pair<int, int> values[] = { { 0, 44 }, { 2, 33 }, { 1, 50 } };
            for (const auto &[index, value] : values) {
                presets->setCurrentIndex(index);
                QCOMPARE(number(dialog)->value(), value);
            }
            presets->setCurrentIndex(2);
            part<QToolButton>(dialog, "tbPresetDel")->click();
            QCOMPARE(presets->count(), 2);
        };
        run.run(dialog, choose, QDialogButtonBox::Cancel);
        const auto settings = AppSettings::instance()->openSettings();
        QCOMPARE(settings->value("SepiaDlg/presets").toMap().keys(), QStringList("<Last Used>"));
    }

    void aSlowEffectGivesWayToNewerValues()
    {
        // The loop has no other way out than an exception from zovThrowIfStopped, so this effect
        // ends only if it is stopped.
        const auto endless = [](ZOV_BITMAP *, ZOV_BITMAP *, const ZOV_RECT *) {
            return zovGuarded([]() -> int {
                for (;;)
                    zovThrowIfStopped();
            });
        };
        const Bitmap picture = Bitmap::fromImage(quadrants(64, 48));
        LatestProcess process;
        QList<Bitmap> results;
        connect(&process, &LatestProcess::finished, this, [&](const Bitmap &result) { results << result; });
        process.start(std::make_unique<ZovBitmapProcess>(endless), picture, QRect());
        // The second start replaces the first: one result arrives, and it is the negated picture,
        // where a red of v has become 255 - v.
        process.start(std::make_unique<ZovBitmapProcess>(zovNegate), picture, QRect());
        QVERIFY(process.result().isNull()); // of the newer one, which has not begun
        QTRY_COMPARE(results.size(), 1);
        QVERIFY(process.result() == results[0]);
        QCOMPARE(results[0].toImage().pixelColor(0, 0).red(), 255 - picture.toImage().pixelColor(0, 0).red());
        process.cancel();
        QVERIFY(process.result().isNull());
    }

    void previewsFitBesideEachOther()
    {
        EditRun run(Bitmap::fromImage(quadrants(640, 480)));
        DlgProcess *dialog = createAdjustmentDialog(nullptr, Adjustment::Sepia);
        const auto use = [&] {
            part<QCheckBox>(dialog, "cbPreview")->setChecked(true);
            // Neighbouring widths, even and odd, because halving an odd one leaves a pixel over.
            // Events are processed after each resize so that the layout has taken the new size
            // before it is measured.
            for (const int width : { 600, 601, 602 }) {
                dialog->resize(width, 500);
                QCoreApplication::processEvents();
                for (const MyBitmapWidget *preview : dialog->findChildren<MyBitmapWidget *>())
                    QCOMPARE(preview->view()->size(), preview->size()); // no scroll bars
            }
        };
        run.run(dialog, use, QDialogButtonBox::Cancel);
    }

    void everyAdjustmentTakesEveryPicture()
    {
        // Film has to be the last adjustment; one added after it would not be tested.
        for (int adjustment = 0; adjustment <= int(Adjustment::Film); ++adjustment) {
            const std::unique_ptr<DlgProcess> dialog(createAdjustmentDialog(nullptr, Adjustment(adjustment)));
            auto *panel = dialog->findChild<DlgProcessPanel *>();
            // Moves the value off its default; a spin box stops at its maximum if 20 more is too
            // much.
            if (QSpinBox *box = number(dialog.get()))
                box->setValue(box->value() + 20);
            for (const auto &[kind, picture] : everyKindOfPicture()) {
                for (const QRect &selection : { QRect(), QRect(8, 8, 20, 20) }) {
                    Bitmap result;
                    panel->createProcess()->process(result, picture, selection);
                    QVERIFY2(!result.isNull(), qPrintable(QString("%1: %2").arg(adjustment).arg(kind)));
                }
            }
        }
    }

    void aDamagedPresetIsPassedOver()
    {
        const Bitmap picture = Bitmap::fromImage(quadrants(64, 48));
        for (int adjustment = 0; adjustment <= int(Adjustment::Film); ++adjustment) {
            const std::unique_ptr<DlgProcess> dialog(createAdjustmentDialog(nullptr, Adjustment(adjustment)));
            auto *panel = dialog->findChild<DlgProcessPanel *>();
            // The spaces are skipped by fromHex. The same panel takes one damaged state after
            // another, so none may leave it in a condition in which its process gives no picture.
            for (const char *state : { "", "00", "00000001", "00000002 7fffffff 7fffffff", "00000063 00000001" }) {
                panel->restoreState(QByteArray::fromHex(state));
                Bitmap result;
                QVERIFY(!panel->createProcess()->process(result, picture, QRect()).isNull());
            }
        }
    }
};

TEST_CLASS(DlgProcessTest)
#include "dlgprocess_test.moc"
