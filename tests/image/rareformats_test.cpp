/*
 * Asks rareFormatText about one path with the library started by zovInit(false) and again, after
 * zovExit, by zovInit(true); only the first start yields the hint.
 */
#include "image/rareformats.h"
#include "libzov/core/zov.h"
#include "tests/support/testing.h"

class RareFormatsTest : public QObject {
    Q_OBJECT

private slots:
    void aFormatThatIsSwitchedOffIsNamed()
    {
        zovInit(false, "");
        QVERIFY(rareFormatText("/faxes/page.g3").contains("Show all graphic formats"));
        // The last path has g3 in its folder's name only.
        for (const char *other : { "/faxes/page.png", "/faxes/page.unknown", "/faxes.g3/page" })
            QVERIFY2(rareFormatText(other).isEmpty(), other);
        zovExit();
        zovInit(true, "");
        QVERIFY(rareFormatText("/faxes/page.g3").isEmpty());
    }
};

TEST_CLASS(RareFormatsTest)
#include "rareformats_test.moc"
