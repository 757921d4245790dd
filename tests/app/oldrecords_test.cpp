/*
 * Checks that binary records which users already have are still read and written byte for byte.
 * Each case pairs a record, kept as base64, with a function that reads it into the program's own
 * type and writes it out again; the result must equal the record. Types that need more than one
 * call for this, such as a dialog's panel or profiles in a settings file, have a small function
 * before the class. A reader and a writer that were changed together would still fail here,
 * because the records do not change with them.
 */
#include "items/categories/catalogrequest.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/adjust/adjustpanels.h"
#include "tools/adjust/dlgfilterpanel.h"
#include "tools/adjust/dlgprocess.h"
#include "tools/adjust/resizepresets.h"
#include "tools/share/ftpprofile.h"
#include "views/edit/gridsettings.h"
#include "views/filelist/myhistogram.h"

#include <QSettings>

// The state starts with its defaults, so a value that read() left out would come back as its
// default.
static QByteArray canvasSize(const QByteArray &record)
{
    ResizeState state;
    state.read(record, true);
    return state.toByteArray(true);
}

static QByteArray histogram(const QByteArray &record)
{
    MyHistogram restored;
    restored.restoreState(record);
    return restored.saveState();
}

// Takes ownership of the dialog, which must contain a panel, and deletes it on return. The panel
// goes with it, so only the bytes may leave this function.
static QByteArray preset(DlgProcess *dialog, const QByteArray &record)
{
    const std::unique_ptr<DlgProcess> owner(dialog);
    auto *panel = dialog->findChild<DlgProcessPanel *>();
    panel->restoreState(record);
    return panel->saveState();
}

static QByteArray ftpServer(const QByteArray &record)
{
    // Declared before the settings and so destroyed after them, since they may still write their
    // file when they are destroyed.
    const QTemporaryDir folder;
    QSettings settings(folder.filePath("ftp.ini"), QSettings::IniFormat);
    settings.setValue("1", record);
    // The profiles are all read before the writing starts. The single one has to come back under
    // the key "1".
    writeFtpProfiles(settings, readFtpProfiles(settings));
    return settings.value("1").toByteArray();
}

class OldRecordsTest : public QObject {
    Q_OBJECT

private slots:
    // As users have them, written with Qt 5.15. Another Qt must read and write the same bytes.
    void areReadAndWrittenAsEver()
    {
        testing::startImageLibrary();
        const struct {
            const char *name, *record;
            std::function<QByteArray(const QByteArray &)> readAndWrite;
        } cases[] = {
            { "what the catalog was asked",
                "AAAABf////8AAAAGAFoAbwDrAAAAAgAAAAQAAAAFAAAAAQAAAAEAAAABAAAADAAAAAEAAAAHAQAAAAEAAAAYAC8AcABoAG8AdABvAHMALwDJ"
                "AHQA6QAvAQ==",
                [](const QByteArray &record) { return CatalogRequest::fromBytes(record).toBytes(); } },
            { "grid",
                "AAAAAgAAAAwAVABoAGkAcgBkAHMAAAAAAgAAACgAAAAKAAAAAQAAACgAAAAKAAAAAQEoKAoKFBQeHgAAAAAAAAAAAAAAAAAJAQAAAAU=",
                [](const QByteArray &record) { return GridSettings::fromByteArray(record).toByteArray(); } },
            { "histogram", "AAAAAgAAAAAEAAAAYwAB//////////8AAEApAAAAAAAAQDkAAAAAAAAAAAABAAAAAQ==", histogram },
            { "canvas size",
                "AAAAAwAAAAFAQMAAAAAAAEBJAAAAAAAAAUASAAAAAAAAQBgAAAAAAAAAAAAAAAAAAP//////////AAAABwH//wEBAgIDAwAA",
                canvasSize },
            { "vignetting", "AAAAAUAMAAAAAAAAP/QAAAAAAAD////8AAAABgH//wEBAgIDAwAA",
                [](const QByteArray &record) {
                    return preset(createAdjustmentDialog(nullptr, Adjustment::Vignetting), record);
                } },
            { "film", "AAAAAQAAACgAAAAFAAAAHgBHAG8AbABkAGUAbgAgAGgAbwB1AHIALgBwAG4AZw==",
                [](const QByteArray &record) {
                    return preset(createAdjustmentDialog(nullptr, Adjustment::Film), record);
                } },
            { "effect",
                "AAAAAQAAAAtJbm5lciBGcmFtZQAAAAQAAAAFY29sb3IAAABDAAH//wEBAgIDAwAAAAAABXdpZHRoAAAAAgAAAAAJAAAACmZpbGxfY29sb3IA"
                "AABDAAGAgAAAAAAAAAAAAAAABm9mZnNldAAAAAIAAAAAFA==",
                [](const QByteArray &record) { return preset(createFilterDialog(nullptr), record); } },
            { "FTP server",
                "AAAAAQAAAAgAQwBhAGYA6QAAACQAZgB0AHAAcwA6AC8ALwBlAHgAYQBtAHAAbABlAC4AbwByAGcAAAAGAGEAbgBuAAAAEABBAEEAQQBBAEEA"
                "QQBBAEEAAAhJAAAABgAvAGkAbgABAAAAAyAAAAAA",
                ftpServer },
        };
        for (const auto &c : cases) {
            const QByteArray record = QByteArray::fromBase64(c.record);
            // Leaves the function at the first difference, so later cases are not run; the name
            // tells which one failed.
            QVERIFY2(c.readAndWrite(record) == record, c.name);
        }
    }
};

TEST_CLASS(OldRecordsTest)
#include "oldrecords_test.moc"
