/*
 * Checks that dialogs remember the contents of their widgets and that they fit on the screen. Form
 * ties one widget of each kind to a key, restoring in its constructor, so a second Form shows what
 * saveDialogState() stored for the first. The size tests use real windows and wait for the window
 * manager, whose frame and placement come with a delay.
 */
#include "core/appsettings.h"
#include "core/settingshelper.h"
#include "tests/support/testing.h"
#include "views/fields/myfoldercomboedit.h"
#include "views/fields/myfolderedit.h"
#include "widgets/colors/mycolorbutton.h"

#include <QRadioButton>
#include <QScreen>

namespace {

// The widgets are declared before the helper, whose pairs point to them. As members they are
// destroyed before the QDialog base, which therefore finds no children left to delete.
struct Form : QDialog {
    QRadioButton no{ this }, yes{ this };
    QCheckBox check{ this };
    QDoubleSpinBox number{ this };
    QLineEdit text{ this };
    MyColorButton color{ this };
    MyFolderEdit folder{ this };
    MyFolderComboEdit folders{ this };
    SettingsHelper helper{ "Form" };

    Form()
    {
        // An entry consists of widget, key and default. The two radio buttons share one key that
        // says whether the second is checked; without a default, a box starts unchecked.
        helper.pairs
            = { { &no, &yes, "choice", true }, { &check, "check" }, { &number, "number", 2 }, { &text, "text", "a" },
                  { &color, "color", QColor(Qt::red) }, { &folder, "folder" }, { &folders, "folders" } };
        restoreDialogState(helper, nullptr);
    }
};

} // namespace

class DialogStateTest : public QObject {
    Q_OBJECT

private slots:
    void widgetsGetTheirDefaultsThenTheirValues()
    {
        Form first;
        QVERIFY(first.yes.isChecked() && !first.check.isChecked());
        QCOMPARE(first.number.value(), 2.0);
        QCOMPARE(first.color.currentColor(), QColor(Qt::red));

        first.no.setChecked(true);
        first.check.setChecked(true);
        first.number.setValue(1.5);
        first.text.clear();
        first.color.setCurrentColor(Qt::blue);
        first.folder.setFolder("/");
        // The latest folder comes first, and "/a/" and "/a" count as one, which leaves "/a", "/b".
        for (const char *folder : { "/a/", "/b", "/a" })
            first.folders.setFolder(folder);
        saveDialogState(first.helper);

        Form second;
        QVERIFY(second.no.isChecked() && second.check.isChecked());
        QCOMPARE(second.number.value(), 1.5);
        // Empty is a value too: the default "a" must not come back.
        QCOMPARE(second.text.text(), "");
        QCOMPARE(second.color.currentColor(), QColor(Qt::blue));
        QCOMPARE(second.folder.folder(), "/");
        QCOMPARE(second.folders.history(), QStringList({ "/a", "/b" }));
        QVERIFY(!second.helper.settings().contains("geometry"));
    }

    void aTallDialogIsOnTheScreenWithTitleBarAndButtons()
    {
        QWidget window;
        window.setGeometry(900, 100, 400, 300);
        window.show();
        QVERIFY(QTest::qWaitForWindowExposed(&window, testing::patienceMs));
        // y() includes the frame and geometry() doesn't, so they differ once the title bar is
        // there. Its height is needed below.
        QTRY_VERIFY(window.y() < window.geometry().y());

        QDialog dialog(&window);
        // Deliberately 200 pixels taller than the screen has room for.
        dialog.resize(300, window.screen()->availableGeometry().height() + 200);
        restoreDialogSize(&dialog, {});
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog, testing::patienceMs));
        const int titleBar = window.geometry().y() - window.y();
        QTRY_VERIFY(dialog.geometry().y() >= titleBar);
        QVERIFY(dialog.geometry().bottom() <= window.screen()->availableGeometry().bottom());
        QCOMPARE(dialog.geometry().center().x(), window.geometry().center().x());
    }

    void aDialogThatGrowsKeepsItsButtonsOnTheScreen()
    {
        QWidget window;
        window.setGeometry(100, 100, 400, 300);
        window.show();
        QVERIFY(QTest::qWaitForWindowExposed(&window, testing::patienceMs));
        QDialog dialog(&window);
        restoreDialogSize(&dialog, {});
        dialog.resize(300, 200);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowExposed(&dialog, testing::patienceMs));
        const QRect screen = window.screen()->availableGeometry();
        // The dialog grows while it is already on show, so fitting it once before show() wouldn't
        // be enough.
        dialog.setMinimumHeight(screen.height() - 100);
        QTRY_VERIFY(screen.contains(dialog.geometry()));
        QCOMPARE(dialog.height(), screen.height() - 100);
    }

    void dialogsMayNest()
    {
        SettingsHelper outer("Outer"), inner("Inner");
        // With both helpers alive, the key must land in "Inner" and not in "Outer/Inner", as it
        // would if groups were nested on a shared QSettings.
        inner.settings().setValue("key", 1);
        QCOMPARE(AppSettings::instance()->settings().value("Inner/key").toInt(), 1);
    }
};

TEST_CLASS(DialogStateTest)
#include "dialogstate_test.moc"
