// What the option panels do while the user works with them.
#include "tests/support/testing.h"
#include "tests/tools/actions/actionsettings.h"
#include "tools/actions/actionregistry.h"
#include "tools/actions/dlgconvertpanel.h"

#include <QRadioButton>
#include <QScrollArea>
#include <QSlider>

using namespace testing;

// Opens the option panel of one action after another, works its controls as a user would, and
// compares the parameters that the action reads back from it. open() comes first in each test,
// because value(), set() and choose() use the process and panel that it leaves behind. Parameters
// are compared as text, in the form in which the action reports them. Controls are found by type,
// object name or a list entry, so the tests depend on the order of controls where they take the
// first one.
class ActionPanelsTest : public QObject {
    Q_OBJECT

    ActionRegistry registry;
    // Declared after the registry, so the last panel is destroyed before it.
    std::unique_ptr<QWidget> panel;
    ProcessBase *process = nullptr;

    // Deletes the former panel, so pointers to its controls must not be used after another call.
    void open(const QString &scriptName)
    {
        process = registry.findByScriptName(scriptName);
        panel.reset(process->createWidget());
        process->setupWidget(panel.get());
    }

    QString value(const QString &name) { return process->params(panel.get()).value(name).toString(); }
    void set(const QString &settings) { process->setParams(panel.get(), settingsOf(process, settings)); }

    // Gives the first list that has the entry, or null. choose() uses the result directly, so its
    // entry must exist in the open panel.
    QComboBox *listWith(const QString &item)
    {
        for (QComboBox *combo : panel->findChildren<QComboBox *>()) {
            if (combo->findText(item) >= 0)
                return combo;
        }
        return nullptr;
    }

    void choose(const QString &item) { listWith(item)->setCurrentText(item); }

private slots:
    void sizePresets()
    {
        for (const char *name : { "Resize", "Canvas_resize" }) {
            open(name);
            choose("1920x1200");
            QCOMPARE(value("width") + 'x' + value("height") + ' ' + value("unit"), QString("1920x1200 0"));
            QCOMPARE(listWith("1920x1200")->currentText(), QString("1920x1200"));
            // Stepping from 1920 to 1921 by hand must turn the preset into "Custom", while
            // choosing a preset itself must not.
            for (QSpinBox *box : panel->findChildren<QSpinBox *>()) {
                if (box->value() == 1920)
                    box->stepUp();
            }
            QCOMPARE(listWith("1920x1200")->currentText(), QString("Custom"));
            choose("Photo 8x10 inches (20x25 cm)");
            QCOMPARE(value("unit"), QString("2"));
        }
    }

    void valuesBeyondASliderStay()
    {
        open("Unsharp_Mask");
        set("amount=20 threshold=15");
        // Both numbers have to come back as they were set, not cut to the range of a slider.
        QCOMPARE(value("amount") + ' ' + value("threshold"), QString("20 15"));
    }

    // With a kept ratio there is one percentage, whatever the height still says.
    void percentWithKeptRatio()
    {
        open("Resize");
        set("unit=1 width=50 height=100 ratio=false");
        QCOMPARE(value("height"), QString("100"));
        panel->findChild<QCheckBox *>()->setChecked(true);
        QCOMPARE(value("height"), QString("50"));
    }

    void relativeCanvasKeepsBothSizes()
    {
        open("Canvas_resize");
        set("width=640 height=480");
        auto *relative = panel->findChild<QCheckBox *>("relative");
        // Switching to relative turns the unchanged 640 into a difference of 0. Each way keeps its
        // own number: the -20 entered here neither makes 620 of the 640 nor gets lost when the box
        // is cleared and checked again.
        relative->setChecked(true);
        QCOMPARE(value("width"), QString("0"));
        panel->findChild<QSpinBox *>("width")->setValue(-20);
        relative->setChecked(false);
        QCOMPARE(value("width"), QString("640"));
        relative->setChecked(true);
        QCOMPARE(value("width"), QString("-20"));
    }

    void slidersAndBoxesAgree()
    {
        open("Gammasat");
        auto *slider = panel->findChild<QSlider *>();
        auto *box = panel->findChild<QDoubleSpinBox *>();
        // Numbers such as 0.29 are slightly off in binary: times 100 it is just below 29, and
        // cutting would give 28. The box must also keep its number when the slider follows it.
        for (const double number : { 1.15, 2.3, 0.29, 4.99 }) {
            box->setValue(number);
            QCOMPARE(slider->value(), qRound(number * 100));
            QCOMPARE(box->value(), number);
        }
        slider->setValue(137);
        QCOMPARE(box->value(), 1.37);
        panel->findChild<QToolButton *>()->click();
        QCOMPARE(box->value(), 0.0);

        open("Add_noise");
        set("type=1 value=50");
        QCOMPARE(value("value"), QString("50"));
        // Another type brings a value of its own, so the 50 doesn't carry over.
        choose("Poisson");
        QCOMPARE(value("value"), QString("1"));
    }

    void levelsBelongToTheirChannel()
    {
        open("Levels");
        choose("Red");
        panel->findChildren<QSpinBox *>().first()->setValue(40);
        choose("Blue");
        // The list has one entry for each channel and ends with a comma. Red is the second, so its
        // 40 stays there while Blue is shown.
        QCOMPARE(value("in_low"), QString("0,40,0,0,"));
        choose("Red");
        QCOMPARE(panel->findChildren<QSpinBox *>().first()->value(), 40);
        set("in_low=1,2,3,4, mode=4");
        // Mode 4 shows the third entry, so setting the parameters has to switch the channel as
        // well as the numbers.
        QCOMPARE(panel->findChildren<QSpinBox *>().first()->value(), 3);
    }

    // The list of actions is scrolled by the wheel, with the pointer over their controls.
    void wheelChangesNothingInPassing()
    {
        open("Resize");
        QScrollArea area;
        // The scroll area takes over the panel, so it is released here to avoid deleting it twice.
        // From now on it is reached through area.widget(), as the member is null.
        area.setWidget(panel.release());
        area.resize(300, 100);
        area.show();
        QVERIFY(QTest::qWaitForWindowExposed(&area, patienceMs));
        // Hidden controls are left out, since the pointer can't be over them.
        for (QWidget *control : area.widget()->findChildren<QWidget *>()) {
            if (!control->isVisible()
                || (!qobject_cast<QAbstractSpinBox *>(control) && !qobject_cast<QComboBox *>(control)))
                continue;
            const QString before = process->params(area.widget()).value("width").toString();
            const QPoint middle = control->rect().center();
            control->clearFocus();
            // One notch downwards, with the pointer in the middle of a control that has no focus.
            QWheelEvent wheel(
                middle, control->mapToGlobal(middle), {}, QPoint(0, -120), Qt::NoButton, {}, Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(control, &wheel);
            // Only an event that the control leaves unaccepted goes on to the scroll area, so an
            // unchanged value alone would not be enough.
            QVERIFY(!wheel.isAccepted());
            QCOMPARE(process->params(area.widget()).value("width").toString(), before);
        }
    }
};

TEST_CLASS(ActionPanelsTest)
#include "actionpanels_test.moc"
