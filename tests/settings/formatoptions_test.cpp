/*
 * Checks the dialogs and the widget that edit load and save options by comparing the option
 * records before and after. A dialog blocks in its exec call, so each test that opens one first
 * queues a zero timer, which fires in the dialog's own event loop, sets the controls and closes
 * it. Where a test tries several answers, the record outlives the loop, so a pass starts with what
 * the pass before left.
 */
#include "core/knownformats.h"
#include "image/loadoptions.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "views/files/options/dlgreadwritesettings.h"
#include "views/files/options/dlgwritesettings.h"
#include "views/files/options/readsettingswidget.h"

#include <QDialogButtonBox>

class FormatOptionsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { testing::startImageLibrary(); }

    void rawLayoutFollowsTheDepth()
    {
        const struct {
            int bits, type, storedBits, storedType;
            bool canInterleave, hasByteOrder;
        } cases[] = {
            { 12, 0, 8, 10, false, false },
            { 16, 7, 16, 7, false, true },
            { 24, 5, 24, 5, true, false },
            { 32, 10, 32, 10, false, true },
            { 32, 4, 32, 4, true, false },
            { 64, 0, 64, 2, true, true },
        };
        // One widget serves all cases, so each also starts from the state the previous one left.
        // The values must come back fitted to the depth: 12 bits with type 0 return as 8 bits with
        // type 10, while 16 bits with type 7 return unchanged.
        ReadSettingsWidget widget;
        widget.init(false);
        for (const auto &c : cases) {
            LoadOptions options;
            options.RAWBpp = c.bits;
            options.channelType = c.type;
            widget.setOptions(options);
            widget.getOptions(options);
            QCOMPARE(options.RAWBpp, c.storedBits);
            QCOMPARE(options.channelType, c.storedType);
            QCOMPARE(widget.findChild<QWidget *>("cbInterleaved")->isEnabled(), c.canInterleave);
            QCOMPARE(widget.findChild<QWidget *>("cbByte")->isEnabled(), c.hasByteOrder);
        }
    }

    void recordChangesOnlyWithOk()
    {
        SaveSettings settings;
        // Rejected comes first, while the record still has its initial 9. The timer sets 3 in both
        // passes, so 9 after the first shows that nothing was written.
        for (const auto &[answer, level] : { std::pair(QDialog::Rejected, 9), std::pair(QDialog::Accepted, 3) }) {
            DlgWriteSettings dialog(knownFormatIndex(KnownFormat::Png), nullptr);
            QTimer::singleShot(0, &dialog, [&dialog, answer = answer] {
                dialog.findChild<QSpinBox *>("sbPngComp")->setValue(3);
                dialog.done(answer);
            });
            QCOMPARE(dialog.exec(settings), answer == QDialog::Accepted);
            QCOMPARE(settings.PNGCompressionLevel, level);
        }
    }

    // Also where edited photos keep their own.
    void aChosenQualityCounts()
    {
        SaveSettings settings;
        settings.useOriginalJPEGQuality = true;
        // The first pass sets the value already there and the flag must stay true; the second sets
        // 60, which must clear it.
        for (const int quality : { settings.JPEGQuality, 60 }) {
            DlgWriteSettings dialog(knownFormatIndex(KnownFormat::Jpeg), nullptr);
            QTimer::singleShot(0, &dialog, [&dialog, quality] {
                dialog.findChild<QSpinBox *>("sbJpegQuality")->setValue(quality);
                dialog.accept();
            });
            QVERIFY(dialog.exec(settings));
            QCOMPARE(settings.JPEGQuality, quality);
            QCOMPARE(settings.useOriginalJPEGQuality, quality != 60);
        }
    }

    void formatSettingsChangeBothRecordsOnlyWithOk()
    {
        LoadOptions options;
        for (const bool accepted : { false, true }) {
            DlgReadWriteSettings dialog(nullptr);
            QTimer::singleShot(0, &dialog, [&] {
                // click() toggles, so the expected values hold only if both boxes start unchecked
                // in each new dialog.
                dialog.findChild<QCheckBox *>("cbIgnoreErrors")->click();
                dialog.findChild<QCheckBox *>("cbJpegProgressive")->click();
                dialog.findChild<QDialogButtonBox *>()
                    ->button(accepted ? QDialogButtonBox::Ok : QDialogButtonBox::Cancel)
                    ->click();
            });
            dialog.editOptions(options, options.saveSettings);
            QCOMPARE(options.noReadError, accepted);
            QCOMPARE(options.saveSettings.JPEGProgressive, accepted);
        }
    }

    void formatWithoutOptionsAsksNothing()
    {
        SaveSettings settings;
        QVERIFY(zovFormatExists("ppm"));
        // No timer is queued to close a dialog here: one that opened would block the test.
        QVERIFY(DlgWriteSettings::execForFormat(zovGetFormatIndexByName("ppm"), &settings, nullptr));
    }
};

TEST_CLASS(FormatOptionsTest)
#include "formatoptions_test.moc"
