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
        QCOMPARE(answer(true, nullptr, true), 0x84F);
        QCOMPARE(answer(true, "cbGPS", false), 0);
        QCOMPARE(answer(false, "cbExif", true), 0x94E);
    }
};

TEST_CLASS(DlgCleanTest)
#include "dlgclean_test.moc"
