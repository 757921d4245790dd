/*
 * Tests the startup wizard and the style sheet editor by what they leave in the settings, the
 * files and the running application. The wizard is filled in before it opens, and a zero timer
 * only answers it; the style editor is created inside the call under test, so its timer finds it
 * through the parent widget. The wizard test needs a store without keys at its start, as nothing
 * here clears it.
 */
#include "settings/dlgedit.h"
#include "settings/dlgstartupwizard.h"
#include "settings/shellintegration.h"
#include "tests/settings/settingsrun.h"
#include "tests/support/testing.h"
#include "widgets/theme/theme.h"

#include <QRadioButton>
#include <QTextEdit>

static void runWizard(QDialog::DialogCode answer)
{
    DlgStartupWizard wizard;
    wizard.findChild<QComboBox *>("cbTheme")->setCurrentText("Black");
    wizard.findChild<QRadioButton *>("rbRegistry")->setChecked(true);
    wizard.findChild<QComboBox *>("cbThumbDb")->setCurrentText("User (System)");
    wizard.findChild<QCheckBox *>("cbBrowseMenu")->setChecked(true);
    QTimer::singleShot(0, &wizard, answer == QDialog::Accepted ? &QDialog::accept : &QDialog::reject);
    wizard.execAndApply();
    // Takes the running application back to the default look for what follows; the stored choice
    // must stay Black.
    applyTheme(Theme::Default);
}

class StartupDialogsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(1); }

    void wizardWritesOnlyAfterOk()
    {
        // Cancel has to go first: after OK the store would no longer be empty.
        runWizard(QDialog::Rejected);
        QCOMPARE(AppSettings::instance()->settings().allKeys(), QStringList());
        QVERIFY(!hasBrowseWithVerbs());

        runWizard(QDialog::Accepted);
        restart();
        QCOMPARE(AppSettings::instance()->settingsMode(), AppOptions::NativeStore);
        QCOMPARE(AppSettings::instance()->dbThumbFlag, AppOptions::UserFolder);
        QCOMPARE(AppSettings::instance()->settings().value("Start/style").toInt(), Theme::Black);
        applyStoredTheme();
        QCOMPARE(QColor(MyThumbSettings::instance()->appearance.thumbBackColor), QColor(25, 25, 25));
        applyTheme(Theme::Default);
        QVERIFY(!AppSettings::instance()->useAnonymousLogs); // no such question was asked
        QVERIFY(hasBrowseWithVerbs());
    }

    void emptiedSecondSheetStaysEmpty()
    {
        const QString folder = AppSettings::instance()->userDataFolder();
        QVERIFY(testing::writeFile(folder + "style_sheet.qss", "QLabel {}"));
        QVERIFY(testing::writeFile(folder + "style_sheet_win.qss", "QMenu {}"));
        QWidget parent;
        QTimer::singleShot(0, &parent, [&] {
            parent.findChild<QTextEdit *>("textEdit_2")->clear();
            parent.findChild<DlgEdit *>()->accept();
        });
        editCustomStyle(&parent);
        // The emptied sheet must add nothing to the application's style, and its file must not
        // keep the old QMenu rule.
        QCOMPARE(qApp->styleSheet(), "QLabel {}");
        QCOMPARE(testing::readFile(folder + "style_sheet_win.qss"), "");
    }
};

TEST_CLASS(StartupDialogsTest)
#include "startupdialogs_test.moc"
