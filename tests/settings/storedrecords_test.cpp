/*
 * Checks that a save leaves alone what this instance has not changed since it last remembered its
 * records. One value is changed in memory and another directly in the store, and both must survive
 * the save and a reload.
 */
#include "settings/storedrecords.h"
#include "tests/settings/settingsrun.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"

class StoredRecordsTest : public QObject {
    Q_OBJECT

private slots:
    void twoInstancesKeepWhatTheOtherHasSet()
    {
        testing::startImageLibrary();
        startWithDefaults();
        QSettings &store = AppSettings::instance()->settings();
        QVERIFY(saveSettingsRecords(store));
        rememberSettingsRecords();

        AppSettings::instance()->maxRecent = 7;
        store.setValue("General/tabWidthMax", 33); // the other one
        // Memory still holds the old tabWidthMax here; writing it would undo the 33.
        QVERIFY(saveSettingsRecords(store));
        restart();
        QCOMPARE(AppSettings::instance()->maxRecent, 7);
        QCOMPARE(AppSettings::instance()->tabWidthMax, 33);
    }
};

TEST_CLASS(StoredRecordsTest)
#include "storedrecords_test.moc"
