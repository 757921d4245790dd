#include "widgets/fields/typeddate.h"

#include "widgets/notice.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QLineEdit>
#include <QLocale>
#include <QMessageBox>
#include <QRegularExpression>

QString xmpDateOf(const QString &typed)
{
    static const QRegularExpression ready(
        R"(^(\d{4})(?:-(\d\d)(?:-(\d\d)(?:T\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:\d\d)?)?)?)?$)");
    const QString text = typed.trimmed();
    const QRegularExpressionMatch match = ready.match(text);
    const auto part = [&](int group) { return match.captured(group).isEmpty() ? 1 : match.captured(group).toInt(); };
    if (text.isEmpty() || text.contains('{') || (match.hasMatch() && QDate::isValid(part(1), part(2), part(3))))
        return text.isNull() ? QString("") : text;

    const QLocale locale;
    QString shortForm = locale.dateFormat(QLocale::ShortFormat);
    shortForm.replace(QRegularExpression("d+"), "d").replace(QRegularExpression("M+"), "M");
    shortForm.replace(QRegularExpression("y+"), "yyyy");
    QStringList forms{ shortForm, "d.M.yyyy", "yyyy-M-d", "yyyy:M:d", locale.dateFormat(QLocale::LongFormat) };
    for (const char *sign : { "-", "/", " " })
        forms << QString(shortForm).replace(QRegularExpression("[^dMy]+"), sign);
    for (const char *month : { "MMM", "MMMM" }) {
        for (const char *form : { "d %1 yyyy", "d. %1 yyyy", "%1 d, yyyy", "%1 d yyyy" })
            forms << QString(form).arg(month);
    }
    for (const QString &form : qAsConst(forms)) {
        for (const char *time : { "", " H:mm", " H:mm:ss" }) {
            // English names of months are understood everywhere.
            for (const QLocale &language : { locale, QLocale::c() }) {
                const QDateTime date = language.toDateTime(text, form + time);
                if (date.isValid())
                    return *time ? date.toString(Qt::ISODate) : date.date().toString(Qt::ISODate);
            }
        }
    }
    return QString();
}

QTime timeOf(const QString &typed)
{
    const QString text = typed.simplified().replace('.', ':');
    for (const char *form : { "H:mm", "H:mm:ss", "h:mm AP", "h:mm:ss AP", "h AP" }) {
        for (const QLocale &language : { QLocale(), QLocale::c() }) {
            if (const QTime time = language.toTime(text, form); time.isValid())
                return time;
        }
    }
    return QTime();
}

QString iptcDateOf(const QString &typed)
{
    static const QRegularExpression ready(R"(^(\d{4})(\d\d)(\d\d)$)");
    const QRegularExpressionMatch match = ready.match(typed.trimmed());
    const auto part = [&](int group) { return qMax(1, match.captured(group).toInt()); };
    if (match.hasMatch())
        return QDate::isValid(part(1), part(2), part(3)) ? match.captured() : QString();
    const QString date = xmpDateOf(typed);
    return date.isEmpty() || date.contains('{') ? date : date.left(10).remove('-').leftJustified(8, '0');
}

QString noDateText()
{
    return QCoreApplication::translate("EditXMPWidget", "\"%1\" is no date. Please write it like %2.");
}

QString noTimeText()
{
    return QCoreApplication::translate("EditXMPWidget", "\"%1\" is no time. Please write it like %2.");
}

static QString noDateText(const QString &typed, DateReader reader)
{
    return noDateText().arg(typed, reader(QDate::currentDate().toString(Qt::ISODate)));
}

void markUnreadable(QLineEdit *field, const QString &reason)
{
    QPalette colors;
    if (!reason.isEmpty())
        colors.setColor(QPalette::Text, Qt::red);
    field->setPalette(colors);
    field->setToolTip(reason);
}

void setDateReader(QLineEdit *field, DateReader reader)
{
    QObject::connect(field, &QLineEdit::textChanged, field, [=](const QString &text) {
        markUnreadable(field, reader(text).isNull() ? noDateText(text, reader) : QString());
    });
    QObject::connect(field, &QLineEdit::editingFinished, field, [=] {
        const QString text = field->text(), date = reader(text);
        if (field->isModified() && !date.isNull() && date != text)
            field->setText(date);
    });
}

void reportNoDate(QWidget *parent, const QString &typed, DateReader reader)
{
    const QString title = QCoreApplication::translate("EditXMPWidget", "Date created");
    showMessage(parent, title, noDateText(typed, reader), QMessageBox::Critical);
}
