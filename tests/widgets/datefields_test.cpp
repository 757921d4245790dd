#include "tests/support/dialogs.h"
#include "tests/support/testing.h"
#include "widgets/fields/datefields.h"

#include <QApplication>
#include <QClipboard>
#include <QDateTimeEdit>
#include <QMessageBox>
#include <QVBoxLayout>

class DateFieldsTest : public QObject {
    Q_OBJECT

    // Where the keys go is the program's affair.
    static void type(const QString &text)
    {
        for (QChar sign : text)
            QTest::keyClick(QApplication::focusWidget(), sign.toLatin1());
    }

private slots:
    void cleanup() { QLocale::setDefault(QLocale::c()); }

    void wholeDatesAreReadOrRefused_data()
    {
        QTest::addColumn<QString>("language");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("value"); // empty when the text is refused
        const struct {
            const char *language, *typed, *value;
        } cases[] = {
            { "en_US", "12 Jun 1893", "1893-06-12" },
            { "en_US", "12 June 1893", "1893-06-12" },
            { "en_US", "June 12, 1893", "1893-06-12" },
            { "en_US", "6/12/1893", "1893-06-12" },
            { "en_US", "6-12-1893", "1893-06-12" },
            { "en_US", "1893-06-12", "1893-06-12" },
            { "en_US", "12.06.1893", "1893-06-12" },
            { "en_GB", "12 Jun 1893", "1893-06-12" },
            { "en_GB", "12/06/1893", "1893-06-12" },
            { "de_DE", "12 Jun 1893", "1893-06-12" },
            { "de_DE", "12. Juni 1893", "1893-06-12" },
            { "de_DE", "12.06.1893", "1893-06-12" },
            { "de_DE", "12.6.1893", "1893-06-12" },
            { "de_DE", "1893-06-12", "1893-06-12" },
            { "en_GB", "32 Jun 1893", "" },
            { "en_GB", "Jun 1893", "" },
            { "en_GB", "1893", "" },
            { "en_GB", "12.06.93", "" },
            { "en_GB", "12 Jun 1893 10:30", "" },
            { "en_GB", "12 Jun 1493", "" },
            { "de_DE", "gestern", "" },
        };
        for (const auto &c : cases)
            QTest::addRow("%s: %s", c.language, c.typed) << c.language << c.typed << c.value;
    }

    void wholeDatesAreReadOrRefused()
    {
        QFETCH(QString, language);
        QFETCH(QString, typed);
        QFETCH(QString, value);
        QLocale::setDefault(QLocale(language));
        for (const bool pasted : { false, true }) {
            QWidget form;
            auto *layout = new QVBoxLayout(&form);
            auto *field = new QDateEdit(QDate(2026, 12, 27));
            auto *next = new QLineEdit;
            layout->addWidget(field);
            layout->addWidget(next);
            readWholeDates(&form);
            form.show();
            QVERIFY(QTest::qWaitForWindowActive(&form, testing::patienceMs));
            field->setFocus();
            QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
            QApplication::clipboard()->setText(typed);
            if (pasted)
                QTest::keyClick(field, Qt::Key_V, Qt::ControlModifier);
            else
                type(typed);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            QCOMPARE(QApplication::focusWidget(), next);

            QString told;
            QObject user;
            testing::whenShown<QMessageBox>(&user, [&](QMessageBox *box) {
                told = box->text();
                box->accept();
            });
            QCOMPARE(datesAreReadable(&form), !value.isEmpty());
            QCOMPARE(told.contains(typed), value.isEmpty());
            QCOMPARE(field->date(), value.isEmpty() ? QDate(2026, 12, 27) : QDate::fromString(value, Qt::ISODate));
        }
    }

    // The first part is selected when the Tab key leads to a field.
    void anotherFormIsNoticedInTheFirstPart()
    {
        const struct {
            const char *language, *typed;
        } cases[] = {
            { "en_US", "12.06.1893" },
            { "en_US", "06/12/1893" },
            { "en_US", "1893-06-12" },
            { "en_GB", "12 Jun 1893" },
            { "de_DE", "1893-06-12" },
            { "de_DE", "12.06.1893" },
        };
        for (const auto &c : cases) {
            QLocale::setDefault(QLocale(c.language));
            QDateEdit field(QDate(2026, 12, 27));
            readWholeDates(&field);
            field.show();
            QVERIFY(QTest::qWaitForWindowActive(&field, testing::patienceMs));
            field.setFocus(Qt::TabFocusReason);
            field.setSelectedSection(field.sectionAt(0));
            type(c.typed);
            QCOMPARE(
                QString(c.typed) + field.date().toString(" yyyy-MM-dd"), QString(c.typed) + QString(" 1893-06-12"));
        }
    }

    void timesAndBoth()
    {
        QLocale::setDefault(QLocale("en_GB"));
        const struct {
            const char *form, *typed, *value;
        } cases[] = {
            { "HH:mm:ss", "14.30", "2026-12-27T14:30:00" },
            { "HH:mm:ss", "2:05 pm", "2026-12-27T14:05:00" },
            { "dd/MM/yyyy HH:mm", "12 Jun 1893 14:30", "1893-06-12T14:30:00" },
            { "dd/MM/yyyy HH:mm", "12 Jun 1893", "1893-06-12T00:00:00" },
        };
        for (const auto &c : cases) {
            QDateTimeEdit field(QDateTime({ 2026, 12, 27 }, { 9, 8, 7 }));
            field.setDisplayFormat(c.form);
            readWholeDates(&field);
            field.show();
            QVERIFY(QTest::qWaitForWindowActive(&field, testing::patienceMs));
            field.setFocus();
            field.selectAll();
            type(c.typed);
            QCOMPARE(field.dateTime().toString(Qt::ISODate), c.value);
        }
    }
};

TEST_CLASS(DateFieldsTest)
#include "datefields_test.moc"
