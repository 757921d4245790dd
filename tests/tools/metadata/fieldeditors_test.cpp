#include "core/autocorrectmanager.h"
#include "metadata/iptc/iptcfields.h"
#include "tests/support/testing.h"
#include "tools/metadata/fields/iptceditors.h"
#include "tools/metadata/fields/xmpeditors.h"
#include "widgets/fields/autocorrectedits.h"

#include <QListWidget>
#include <QPlainTextEdit>
#include <QSettings>

static const QStringList several{ "Ann", "Bob", "Smith, John" };

class FieldEditorsTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

private slots:
    void initTestCase()
    {
        QSettings store(folder.filePath("values.ini"), QSettings::IniFormat);
        store.setValue("dc.title", QStringList{ "Oslo", "Bergen" });
        store.setValue("dc.rights_required", true);
        store.setValue("25_sort", true);
        store.setValue("25", QStringList{ "sea", "Beach", "Sea" });
    }

    void untouchedFieldsGiveTheirValueBack()
    {
        const QVariant values[]
            = { "Washington, D.C.", several, QStringList("Smith, John"), "two\r\nlines", QVariant() };
        QSettings store(folder.filePath("values.ini"), QSettings::IniFormat);
        XmpComboBox line;
        XmpMultiEditBox text;
        XmpListBox list;
        for (XmpEditBase *editor : { static_cast<XmpEditBase *>(&line), static_cast<XmpEditBase *>(&text),
                 static_cast<XmpEditBase *>(&list) }) {
            editor->init("dc.creator", "Author", store);
            editor->setHint("Use ;");
            for (const QVariant &value : values) {
                QSignalSpy changes(editor, &XmpEditBase::hasChanged);
                editor->setValue(value);
                QCOMPARE(editor->value().toStringList().join('|'), value.toStringList().join('|'));
                QCOMPARE(changes.size(), 0);
            }
        }
    }

    void typedTextBecomesAValue()
    {
        const struct {
            bool hint;
            QVariant loaded;
            const char *typed;
            QVariant value;
        } cases[] = {
            { false, {}, "Washington, D.C.", "Washington, D.C." },
            { false, {}, "a; b", "a; b" },
            { false, QStringList{ "x", "y" }, "x;  y, z ", QStringList{ "x", "y, z" } },
            { true, {}, "Ann, Bob", QStringList{ "Ann", "Bob" } },
            { true, {}, "Smith, John; Doe,  Jane", QStringList{ "Smith, John", "Doe, Jane" } },
            { true, {}, " Ann ", " Ann " },
            { true, "Ann", "", "" },
        };
        QSettings store(folder.filePath("values.ini"), QSettings::IniFormat);
        for (const auto &c : cases) {
            XmpComboBox editor;
            editor.init("dc.creator", "Author", store);
            editor.setHint(c.hint ? "Use ;" : "");
            editor.setValue(c.loaded);
            editor.setText(c.typed);
            QCOMPARE(editor.value(), c.value);
        }
    }

    void typingIsReportedAndMarked()
    {
        QSettings store(folder.filePath("values.ini"), QSettings::IniFormat);
        XmpComboBox line;
        XmpMultiEditBox text;
        line.init("dc.title", "Title", store);
        text.init("dc.rights", "Rights", store);
        QCOMPARE(text.labelText().left(8), "&Rights ");
        QVERIFY(text.isRequired() && !line.isRequired());
        for (XmpEditBase *editor : { static_cast<XmpEditBase *>(&line), static_cast<XmpEditBase *>(&text) }) {
            editor->setValue("a");
            editor->show();
            QWidget *input = editor->findChild<QPlainTextEdit *>();
            if (!input)
                input = editor->combo()->lineEdit();
            QSignalSpy changes(editor, &XmpEditBase::hasChanged);
            QTest::keyClick(input, Qt::Key_End);
            QTest::keyClicks(input, "bc");
            QCOMPARE(changes.size(), 2);
            QVERIFY(changes[0][0].toBool() && changes[1][0].toBool() && input->font().bold());
            QTest::keyClick(input, Qt::Key_Backspace);
            QTest::keyClick(input, Qt::Key_Backspace);
            QVERIFY(!changes.last()[0].toBool() && !input->font().bold());
        }
    }

    void returnAddsToAList()
    {
        QSettings store(folder.filePath("values.ini"), QSettings::IniFormat);
        IptcFields fields;
        fields.setList(25, { "sea" });
        IptcListBox editor;
        editor.init(&fields, 25, store);
        editor.load();
        editor.show();
        QCOMPARE(editor.combo()->values(), QStringList({ "Beach", "Sea" }));

        QSignalSpy changes(&editor, &IptcEditBase::hasChanged);
        QTest::keyClicks(editor.combo(), "Sand, sea;;Zoo|Lion");
        QCOMPARE(editor.text(), "sea;Sand;Zoo|Lion"); // what was typed counts as it stands there
        QVERIFY(changes.value(0).value(0).toBool());
        QTest::keyClick(editor.combo(), Qt::Key_Return);
        QCOMPARE(editor.text(), "sea;Sand;Zoo|Lion");
        QCOMPARE(editor.combo()->values(), QStringList({ "Beach", "Sand", "Sea", "Zoo|Lion" }));

        IptcFields stored;
        editor.store(stored);
        QCOMPARE(stored.fields[25].toStringList(), QStringList({ "sea", "Sand", "Zoo|Lion" }));

        auto *list = editor.findChild<QListWidget *>();
        QVERIFY(QTest::qWaitForWindowActive(&editor, testing::patienceMs));
        list->setFocus();
        list->selectAll();
        QTest::keyClick(list, Qt::Key_Delete);
        QCOMPARE(editor.text(), "");
        editor.setFocus();
        editor.combo()->lineEdit()->selectAll();
        QTest::keyClicks(editor.combo(), "Sand"); // a remembered one
        QCOMPARE(editor.text(), "Sand");
    }

    // A remembered "Oslo" must not take the place of an "oslo" that the file holds or the user has typed.
    void rememberedValuesReplaceNothing()
    {
        QSettings store(folder.filePath("values.ini"), QSettings::IniFormat);
        QWidget form;
        auto *layout = new QVBoxLayout(&form);
        auto *editor = new XmpComboBox, *next = new XmpComboBox;
        layout->addWidget(editor);
        layout->addWidget(next);
        editor->init("dc.title", "Title", store);
        next->init("dc.creator", "Author", store);
        editor->setValue("oslo");
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form, testing::patienceMs));
        editor->setFocus();
        QTest::keyClick(editor->combo(), Qt::Key_Tab);
        QVERIFY(next->combo()->hasFocus());
        QCOMPARE(editor->value(), "oslo");

        // A completion counts once it is accepted, and then as it was remembered.
        for (const char *word : { "be", "Bergen" }) {
            editor->setValue(QString());
            editor->setFocus();
            QTest::keyClicks(editor->combo(), "be");
            QCOMPARE(editor->combo()->currentText(), "bergen");
            if (*word == 'B')
                QTest::keyClick(editor->combo(), Qt::Key_End);
            QTest::keyClick(editor->combo(), Qt::Key_Return);
            QVERIFY(next->combo()->hasFocus());
            QCOMPARE(editor->value(), word);
        }
    }

    void theWheelScrollsThePage()
    {
        QSettings store(folder.filePath("values.ini"), QSettings::IniFormat);
        XmpComboBox editor;
        editor.init("dc.title", "Title", store);
        editor.setValue("Oslo");
        QWheelEvent turn({}, {}, {}, { 0, -120 }, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(editor.combo(), &turn);
        QVERIFY(!turn.isAccepted());
        QCOMPARE(editor.value(), "Oslo");
    }

    void autoCorrection()
    {
        const struct {
            QChar delimiter;
            const char *text, *corrected;
        } cases[] = {
            { QChar(), "NY, Boston", "New York, Boston" },
            { QChar(), "(ny) ny", "(New York) New York" },
            { QChar(), "in\nny\nin May", "in\nNew York\nin May" },
            { '#', "ny #ny, #Boston", "ny New York, #Boston" },
            { '#', "ny", "ny" },
            { '/', "/ny/ny", "New York/ny" },
        };
        AutoCorrectManager *manager = AutoCorrectManager::instance();
        manager->setEntries({ { "ny", "New York" } });
        for (const auto &c : cases)
            QCOMPARE(autoCorrectedText(c.text, c.delimiter), c.corrected);

        manager->setDelimiter(QChar());
        QSettings store(folder.filePath("values.ini"), QSettings::IniFormat);
        XmpMultiEditBox nextPhoto, editor;
        for (XmpEditBase *each : { &nextPhoto, &editor }) {
            each->init("dc.description", "Description", store);
            QTest::keyClicks(each->findChild<QPlainTextEdit *>(), "ny ");
        }
        nextPhoto.setValue("ny");
        QTRY_COMPARE(editor.value(), "New York ");
        QCOMPARE(nextPhoto.value(), "ny");
        auto *text = editor.findChild<QPlainTextEdit *>();
        QTest::keyClicks(text, "in May");
        QCOMPARE(editor.value(), "New York in May");

        // Who corrects the first line goes on there, and may take it back.
        text->setPlainText("Ann\nin May");
        text->moveCursor(QTextCursor::Start);
        QTest::keyClicks(text, "ny ");
        QTRY_COMPARE(editor.value(), "New York Ann\nin May");
        QTest::keyClicks(text, "+ ");
        QCOMPARE(editor.value(), "New York + Ann\nin May");
        text->undo();
        text->undo();
        QCOMPARE(editor.value(), "ny Ann\nin May");
        manager->clear();
    }
};

TEST_CLASS(FieldEditorsTest)
#include "fieldeditors_test.moc"
