#include "tests/support/testing.h"
#include "tools/metadata/dlgclean.h"

static int answer(bool browserMode, const char *boxToToggle, bool accept)
{
    DlgClean dialog;
    QTimer::singleShot(0, &dialog, [&] {
        if (boxToToggle)
            dialog.findChild<QCheckBox *>(boxToToggle)->toggle();
        dialog.done(accept);
    });
    return dialog.exec(browserMode);
}

class DlgCleanTest : public QObject {
    Q_OBJECT

private slots:
    void choiceIsKeptEvenAfterCancel()
    {
        // The position and the thumbnail go with the EXIF data.
        QCOMPARE(answer(true, nullptr, true), 0x94F);
        QCOMPARE(answer(true, "cbXmp", false), 0);
        // Without them, each is the user's choice again.
        QCOMPARE(answer(false, "cbExif", true), 0x80E);
        QCOMPARE(answer(true, "cbGPS", true), 0x90E);
        QCOMPARE(answer(true, "cbExif", true), 0x90F);
        QCOMPARE(answer(true, "cbExif", true), 0x90E);
    }
};

TEST_CLASS(DlgCleanTest)
#include "dlgclean_test.moc"
