/*
 * Checks the texts that explain why a file can't be loaded: its format is switched off, or a
 * library that it needs is not installed. The tests share the global state of zovInit and run in
 * the order written. The first one leaves all formats switched on, and the second doesn't call
 * zovInit itself.
 */
#include "image/loadfailure.h"
#include "libzov/core/formatrow.h"
#include "libzov/core/zov.h"
#include "tests/support/testing.h"

// The loader accepts anything, so the ZOV_NOT_THIS_FORMAT expected below means that it was not
// asked.
static const ZOV_FORMAT lockedFormat[] = { { "locked", "Needs its library", "locked", 0,
    [](ZOV_STREAM *, ZOV_LOAD_CONTEXT *) -> int { return ZOV_OK; } } };
static const ZovFormatFamily lockedFamily(lockedFormat, "vanished");

class LoadFailureTest : public QObject {
    Q_OBJECT

private slots:
    void aFormatThatIsSwitchedOffIsNamed()
    {
        zovInit(false, "");
        // The second one has the extension of a common format, too.
        for (const char *rare : { "/faxes/page.g3", "/films/scene.iff" }) {
            QVERIFY2(rareFormatText(rare, ZOV_NOT_THIS_FORMAT).contains("Show all graphic formats"), rare);
            QVERIFY2(rareFormatText(rare, ZOV_READ_ERROR).isEmpty(), rare);
        }
        // A common extension, an unknown one, and one that belongs to the folder and not to the
        // file.
        for (const char *other : { "/faxes/page.png", "/faxes/page.unknown", "/faxes.g3/page" })
            QVERIFY2(rareFormatText(other, ZOV_NOT_THIS_FORMAT).isEmpty(), other);
        zovExit();
        zovInit(true, "");
        QVERIFY(rareFormatText("/faxes/page.g3", ZOV_NOT_THIS_FORMAT).isEmpty());
    }

    void aMissingLibraryIsNamed()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("photo.locked");
        QVERIFY(testing::writeFile(path, "no other format begins like this"));
        ZOV_FILEINFO info;
        const int status = zovGetFileInformation(QFile::encodeName(path), -1, 0, &info);
        QCOMPARE(status, ZOV_NOT_THIS_FORMAT);
        QCOMPARE(loadFailureText(path, status), "vanished is not installed");
    }
};

TEST_CLASS(LoadFailureTest)
#include "loadfailure_test.moc"
