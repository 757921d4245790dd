/*
 * Checks what a screen reader is told when the focus or the current item moves. One update
 * handler, installed in initTestCase(), puts the names from focus events into a single global
 * list, in the order they arrive. The tests share that list, so each clears it right before the
 * step it measures and compares it right after.
 */
#include "tests/support/screenreader.h"
#include "tests/support/testing.h"
#include "widgets/screenreader.h"

#include <QAccessible>
#include <QComboBox>
#include <QFormLayout>
#include <QListWidget>
#include <QTableWidget>
#include <QTreeWidget>

static QStringList heard;

static void hear(QAccessibleEvent *event)
{
    // Other kinds of events, such as selection changes, are left out, so an extra entry in the
    // list means that something was announced as focused twice.
    if (event->type() == QAccessible::Focus)
        heard << event->accessibleInterface()->text(QAccessible::Name);
}

class ScreenReaderTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        testing::startScreenReader();
        QAccessible::installUpdateHandler(hear);
        serveScreenReaders();
    }

    void onlyTheFocusedListTellsItsRow()
    {
        QWidget window;
        auto *list = new QListWidget;
        list->addItems({ "a", "b" });
        auto *tree = new QTreeWidget;
        tree->addTopLevelItems({ new QTreeWidgetItem({ "c" }), new QTreeWidgetItem({ "d" }) });
        auto *table = new QTableWidget(2, 1);
        table->setItem(0, 0, new QTableWidgetItem("e"));
        table->setItem(1, 0, new QTableWidgetItem("f"));
        const QList<QAbstractItemView *> views{ list, tree, table };
        auto *layout = new QVBoxLayout(&window);
        for (QAbstractItemView *view : views)
            layout->addWidget(view);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));

        const auto choose
            = [](QAbstractItemView *view, int row) { view->setCurrentIndex(view->model()->index(row, 0)); };
        for (QAbstractItemView *focused : views) {
            focused->setFocus();
            heard.clear();
            // Each round leaves the views on row 0, so row 1 has to come first for both steps to
            // be real changes. All three views move, but only the focused one may speak: for the
            // list that gives "b", then "a".
            for (int row : { 1, 0 }) {
                for (QAbstractItemView *view : views)
                    choose(view, row);
            }
            const QStringList names{ focused->model()->index(1, 0).data().toString(),
                focused->model()->index(0, 0).data().toString() };
            QCOMPARE(heard, names);
        }
        // The list is still on row 0 from the loops above, so coming back to it must tell "a" and
        // nothing else.
        heard.clear();
        list->setFocus();
        QCOMPARE(heard, QStringList("a"));
    }

    void aComboBoxTellsItsLabelAndWhatIsChosen()
    {
        QWidget window;
        auto *method = new QComboBox;
        method->addItems({ "a", "b", "c" });
        auto *other = new QLineEdit;
        auto *form = new QFormLayout(&window);
        form->addRow("&Method", method);
        form->addRow("Other", other);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        other->setFocus();
        heard.clear();
        method->setFocus();
        QTest::keyClick(method, Qt::Key_Down);
        // The label loses its ampersand and is put before the value, both when the focus arrives
        // and when a key changes the choice.
        QCOMPARE(heard, QStringList({ "Method a", "Method b" }));

        method->showPopup();
        QTRY_VERIFY(method->view()->hasFocus());
        // The Down key above left "b" chosen, so the next Down in the open list reaches "c", which
        // is read without the label.
        heard.clear();
        QTest::keyClick(method->view(), Qt::Key_Down);
        QCOMPARE(heard, QStringList("c"));
    }

    void aNewNameIsReadOut()
    {
        QWidget picture;
        picture.setFocusPolicy(Qt::StrongFocus);
        picture.show();
        QVERIFY(QTest::qWaitForWindowActive(&picture));
        picture.setFocus();
        heard.clear();
        // Readers are silent when the focus comes to what they take for the same thing.
        QSet<QAccessible::Id> things;
        // Four calls with one repeated name: the second "2.jpg" must neither be announced nor get
        // a new id, which leaves three entries and three ids.
        for (const char *name : { "1.jpg", "2.jpg", "2.jpg", "3.jpg" }) {
            setSpokenName(&picture, name);
            things << QAccessible::uniqueId(QAccessible::queryAccessibleInterface(&picture));
        }
        QCOMPARE(heard, QStringList({ "1.jpg", "2.jpg", "3.jpg" }));
        QCOMPARE(things.size(), 3);
    }
};

TEST_CLASS(ScreenReaderTest)
#include "screenreader_test.moc"
