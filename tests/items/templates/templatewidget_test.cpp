#include "items/templates/templatefieldtable.h"
#include "items/templates/templatemodel.h"
#include "items/templates/templatewidget.h"
#include "tests/support/testing.h"

#include <QTextEdit>

class TemplateWidgetTest : public QObject {
    Q_OBJECT

private slots:
    // "|" stands for the cursor.
    void insertion()
    {
        const struct {
            QString before;
            int id;
            QString after;
        } cases[]
            = { { "IMG_|", FieldFilename, "IMG_{Filename}|" }, { "{Si|ze}x", FieldFilename, "{Size}{Filename}|x" },
                  { "a|b", FieldCounter, "a#|b" }, { "|", FieldExifDate, "{EXIF:Date [Y-m-d_H-M-S]}|" },
                  { "{Creation| Date}", FieldDateYear, "{Creation Date [Y|]}" },
                  { "{Creation Date [Y|]}", FieldDateMonth, "{Creation Date [Ym|]}" }, { "a|", 0, "a|" } };
        for (const auto &c : cases) {
            QLineEdit line(QString(c.before).remove('|'));
            line.setCursorPosition(c.before.indexOf('|'));
            insertTemplateField(&line, c.id);
            QCOMPARE(line.text().insert(line.cursorPosition(), '|'), c.after);
        }
    }

    void menuFillsTheBox()
    {
        TemplateWidget editor;
        editor.setInsertButton(nullptr);
        editor.setZoomEnabled(true);
        editor.show();
        editor.onInsert();
        QMap<QString, QAction *> entries;
        for (QAction *action : editor.findChildren<QAction *>())
            entries.insert(action->text(), action);
        QVERIFY(!entries.contains("File index") && !entries.contains("XMP") && !entries.contains("Saved Image"));
        entries.value("Zoom")->trigger();
        QCOMPARE(editor.text(), "{Zoom}");
    }

    void presetsAreShared()
    {
        TemplateWidget first, second;
        auto *choice = second.findChild<QComboBox *>();
        second.setText("mine", "standard");
        first.setText("{Width}", "");
        first.savePreset("Default");
        first.savePreset("Wide");
        QVERIFY(first.findChild<QToolButton *>("tbPresetDel")->isEnabled());
        QCOMPARE(TemplateModel().rowCount(), 2);
        QCOMPARE(second.text(), "mine");

        QTest::keyClick(choice, Qt::Key_Down);
        QCOMPARE(second.text(), "standard");
        QTest::keyClick(choice, Qt::Key_Down);
        first.onDel();
        QCOMPARE(second.text(), "{Width}");
        QCOMPARE(choice->currentIndex(), -1);
        QCOMPARE(TemplateModel().rowCount(), 1);
    }
};

TEST_CLASS(TemplateWidgetTest)
#include "templatewidget_test.moc"
