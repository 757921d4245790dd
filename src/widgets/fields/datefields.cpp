#include "widgets/fields/datefields.h"

#include "widgets/fields/typeddate.h"
#include "widgets/notice.h"

#include <QAction>
#include <QApplication>
#include <QClipboard>
#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QScopedValueRollback>
#include <QTimer>

static const QLatin1String typedName("typedDate");

static bool hasDate(const QDateTimeEdit *field)
{
    return field->displayedSections() & QDateTimeEdit::DateSections_Mask;
}

static bool hasTime(const QDateTimeEdit *field)
{
    return field->displayedSections() & QDateTimeEdit::TimeSections_Mask;
}

// Invalid for a text that says less than the field holds, or more.
static QDateTime valueOf(const QDateTimeEdit *field, const QString &typed, const QTime &otherwise = QTime(0, 0))
{
    QDateTime value;
    if (!hasDate(field)) {
        value = QDateTime(field->date(), timeOf(typed));
        return timeOf(typed).isValid() ? value : QDateTime();
    }
    const QString date = xmpDateOf(typed);
    if (date.size() == 10)
        value = QDateTime(QDate::fromString(date, Qt::ISODate), hasTime(field) ? otherwise : field->time());
    else if (date.size() > 10 && hasTime(field))
        value = QDateTime::fromString(date, Qt::ISODate);
    const bool fits = value.isValid() && value.timeSpec() == Qt::LocalTime && value >= field->minimumDateTime()
        && value <= field->maximumDateTime();
    return fits ? value : QDateTime();
}

static QString unreadText(const QDateTimeEdit *field, const QString &typed)
{
    const QString example = field->locale().toString(QDateTime::currentDateTime(), field->displayFormat());
    return (hasDate(field) ? noDateText() : noTimeText()).arg(typed, example);
}

namespace {

// Lays a plain text field over the date while the user writes a whole one.
class WholeDate : public QObject {
public:
    explicit WholeDate(QDateTimeEdit *field)
        : QObject(field)
        , field(field)
        , shown(field->findChild<QLineEdit *>())
    {
        field->installEventFilter(this);
        // From the calendar, by the arrows or from a preset
        connect(field, &QDateTimeEdit::dateTimeChanged, this, [this] {
            if (!taking)
                close();
        });
    }

private:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (watched != field)
            return event->type() == QEvent::KeyPress && leavesByKey(static_cast<QKeyEvent *>(event));
        if (event->type() == QEvent::FocusIn && typed && !leaving)
            QTimer::singleShot(0, typed, [this] { typed->setFocus(); });
        if (event->type() == QEvent::Resize && typed)
            typed->setGeometry(shown->geometry());
        if (event->type() == QEvent::ContextMenu && !typed && !field->isReadOnly())
            QTimer::singleShot(0, this, &WholeDate::takeMenu);
        if (event->type() == QEvent::FocusIn || event->type() == QEvent::MouseButtonPress)
            begun.clear();
        return event->type() == QEvent::KeyPress && !typed && !field->isReadOnly()
            && takesKey(static_cast<QKeyEvent *>(event));
    }

    // The Tab key leads to what comes after the date.
    bool leavesByKey(QKeyEvent *key)
    {
        if (key->key() != Qt::Key_Tab && key->key() != Qt::Key_Backtab)
            return false;
        const QScopedValueRollback<bool> noReturn(leaving, true);
        field->setFocus();
        // Qt goes through the parts first.
        field->setCurrentSectionIndex(key->key() == Qt::Key_Tab ? field->sectionCount() - 1 : 0);
        QApplication::sendEvent(field, key);
        return true;
    }

    bool replacesAll() const { return shown->hasSelectedText() && shown->selectedText() == shown->text(); }

    bool pastes()
    {
        const QString text = QApplication::clipboard()->text().simplified();
        return (replacesAll() || valueOf(field, text).isValid()) && open(text);
    }

    // Qt's menu is open now, and pastes past the field's keys.
    void takeMenu()
    {
        const QWidget *menu = QApplication::activePopupWidget();
        auto *paste = menu ? menu->findChild<QAction *>("edit-paste") : nullptr;
        if (!paste)
            return;
        paste->disconnect(shown);
        connect(paste, &QAction::triggered, this, [this] {
            if (!pastes())
                shown->paste();
        });
    }

    bool takesKey(const QKeyEvent *key)
    {
        if (key->matches(QKeySequence::Paste))
            return pastes();
        const bool removes = key->key() == Qt::Key_Delete || key->key() == Qt::Key_Backspace;
        const bool writes = !key->text().isEmpty() && key->text().at(0).isPrint()
            && !(key->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
        if (replacesAll() && (writes || removes))
            return open(writes ? key->text() : QString());
        if (!writes) {
            if (!key->text().isEmpty() || key->key() < Qt::Key_Shift || key->key() > Qt::Key_ScrollLock)
                begun.clear();
            return false;
        }
        if (begun.isEmpty() && (field->currentSectionIndex() != 0 || !key->text().at(0).isLetterOrNumber()))
            return false;
        if (begun.isEmpty())
            before = field->dateTime();
        begun += key->text();
        return endsPart(key->text().at(0)) && open(QString(begun), before.time());
    }

    // Qt goes on to the next part after two digits, and once more at the sign behind them. So it would leave out a day.
    bool endsPart(QChar sign) const
    {
        const QString form = field->displayFormat();
        const bool hasWords = form.contains("MMM") || form.contains("ddd") || form.contains("ap", Qt::CaseInsensitive);
        return !sign.isDigit() && !(sign.isLetter() && hasWords);
    }

    // `time` holds for a date without one.
    bool open(const QString &text, const QTime &time = QTime(0, 0))
    {
        keptTime = time;
        if (begun.isEmpty())
            before = field->dateTime();
        begun.clear();
        typed = new QLineEdit(field);
        typed->setObjectName(typedName);
        typed->setFrame(false);
        typed->setGeometry(shown->geometry());
        connect(typed, &QLineEdit::textChanged, this, &WholeDate::take);
        connect(typed, &QLineEdit::editingFinished, this, [this] {
            if (typed && (typed->text().trimmed().isEmpty() || valueOf(field, typed->text()).isValid()))
                close();
        });
        typed->setFocusPolicy(Qt::ClickFocus);
        typed->installEventFilter(this);
        typed->show();
        typed->setFocus();
        typed->setText(text);
        return true;
    }

    void take(const QString &text)
    {
        const bool isEmpty = text.trimmed().isEmpty();
        const QDateTime value = isEmpty ? before : valueOf(field, text, keptTime);
        QPalette colors;
        if (!value.isValid())
            colors.setColor(QPalette::Text, Qt::red);
        typed->setPalette(colors);
        typed->setToolTip(value.isValid() ? QString() : unreadText(field, text));
        const QScopedValueRollback<bool> ours(taking, true);
        field->setDateTime(value.isValid() ? value : before);
    }

    void close()
    {
        if (!typed)
            return;
        QLineEdit *const old = typed;
        typed = nullptr;
        if (old->hasFocus())
            field->setFocus();
        old->hide();
        old->setObjectName(QString());
        old->deleteLater();
    }

    QDateTimeEdit *const field;
    QLineEdit *const shown;
    QPointer<QLineEdit> typed;
    QString begun; // since the cursor came to the first part
    QDateTime before;
    QTime keptTime;
    bool taking = false, leaving = false;
};

} // namespace

void readWholeDates(QWidget *form)
{
    QList<QDateTimeEdit *> fields = form->findChildren<QDateTimeEdit *>();
    if (auto *field = qobject_cast<QDateTimeEdit *>(form))
        fields.append(field);
    for (QDateTimeEdit *field : qAsConst(fields)) {
        // Two digits would mean the last century.
        if (const QString format = field->displayFormat(); format.count('y') == 2)
            field->setDisplayFormat(QString(format).replace("yy", "yyyy"));
        new WholeDate(field);
    }
}

bool datesAreReadable(QWidget *form)
{
    for (QLineEdit *typed : form->findChildren<QLineEdit *>(typedName)) {
        const auto *field = static_cast<QDateTimeEdit *>(typed->parentWidget());
        const QString text = typed->text();
        if (!typed->isVisibleTo(form) || !typed->isEnabled() || text.trimmed().isEmpty()
            || valueOf(field, text).isValid())
            continue;
        const QPointer<QLineEdit> wrong = typed;
        showMessage(form, form->window()->windowTitle(), unreadText(field, text));
        if (wrong)
            wrong->setFocus();
        return false;
    }
    return true;
}
