#include "tools/metadata/fields/valuecombo.h"

#include "tools/metadata/fields/dlgiptchistoryedit.h"

#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <QSettings>
#include <QStringListModel>

ValueCombo::ValueCombo(QWidget *parent)
    : QComboBox(parent)
    , valueList(new QStringListModel(this))
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setModel(valueList);
    auto *completer = new QCompleter(valueList, this);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    completer->setCompletionMode(QCompleter::InlineCompletion);
    lineEdit()->setCompleter(completer);
    lineEdit()->setMaxLength(INT_MAX);
    // Left to itself, the box replaces a text by the remembered value that differs from it in case alone.
    disconnect(lineEdit(), &QLineEdit::editingFinished, this, nullptr);
    connect(lineEdit(), &QLineEdit::textEdited, this, [this](const QString &text) {
        typed = text; // the completion comes afterwards, and makes the line forget that it was modified
        isPending = true;
        emit edited();
    });
    connect(this, &QComboBox::textActivated, this, [this](const QString &text) {
        isPending = false;
        if (returnAddsValues)
            emit valuesEntered({ text });
        else
            emit edited();
    });
}

void ValueCombo::loadValues(QSettings &settings, const QString &key)
{
    sorted = settings.value(key + "_sort", false).toBool();
    setValues(settings.value(key).toStringList());
}

void ValueCombo::saveValues(QSettings &settings, const QString &key) const
{
    settings.setValue(key, values());
    settings.setValue(key + "_sort", sorted);
}

QStringList ValueCombo::values() const
{
    return valueList->stringList();
}

void ValueCombo::setValues(QStringList values)
{
    if (sorted)
        sortValueList(values);
    // A change of the list clears the text, and nobody is to hear of that.
    const QSignalBlocker silentBox(this), silentLine(lineEdit());
    const QString text = currentText();
    const int cursor = lineEdit()->cursorPosition();
    valueList->setStringList(values);
    setCurrentIndex(-1);
    lineEdit()->setText(text);
    lineEdit()->setCursorPosition(cursor);
}

void ValueCombo::setSorted(bool sort)
{
    sorted = sort;
    setValues(values());
}

void ValueCombo::editValueList()
{
    QStringList list = values();
    const QPointer<ValueCombo> alive = this;
    if (DlgIptcHistoryEdit::editHistory(window(), list) && alive)
        setValues(list);
}

void ValueCombo::addCurrentTextToList()
{
    settleCompletion();
    remember(currentText());
}

void ValueCombo::remember(const QString &text)
{
    if (!text.isEmpty() && !values().contains(text))
        setValues(QStringList(text) + values());
}

// What was typed counts until the user accepts the completion that stands selected behind it, by End, an arrow key or
// a click. Then the value is taken as it was remembered.
QString ValueCombo::settledText() const
{
    const QLineEdit *line = lineEdit();
    const QString completion = line->completer()->currentCompletion();
    if (typed.isNull() || completion.compare(line->text(), Qt::CaseInsensitive) != 0 || line->text() == typed)
        return line->text();
    const bool isOffer = line->selectionStart() == typed.size() && line->selectionEnd() == line->text().size();
    return isOffer ? typed : completion;
}

void ValueCombo::settleCompletion()
{
    const QString text = settledText();
    typed = QString();
    if (text == lineEdit()->text())
        return;
    lineEdit()->setText(text);
    emit edited();
}

static QStringList separateValues(const QString &text)
{
    static const QRegularExpression separators("\\s*[,;]\\s*");
    return text.trimmed().split(separators, Qt::SkipEmptyParts);
}

QStringList ValueCombo::pendingValues() const
{
    return isPending ? separateValues(settledText()) : QStringList();
}

void ValueCombo::dropPendingValues()
{
    typed = QString();
    if (isPending)
        lineEdit()->clear();
    isPending = false;
}

void ValueCombo::keyPressEvent(QKeyEvent *event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // The arrows would add each value that they pass.
    if (returnAddsValues && (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)) {
        showPopup();
    } else if (!isReturn) {
        QComboBox::keyPressEvent(event);
        if (!lineEdit()->hasSelectedText())
            settleCompletion();
    } else if (returnAddsValues) {
        enterValues();
    } else {
        focusNextChild();
    }
    if (isReturn)
        event->accept();
}

void ValueCombo::enterValues()
{
    settleCompletion();
    const QStringList entered = separateValues(currentText());
    for (const QString &value : entered)
        remember(value);
    emit valuesEntered(entered);
    lineEdit()->selectAll();
    isPending = false;
}

void ValueCombo::enterPendingValues()
{
    settleCompletion();
    if (isPending)
        enterValues();
}

void ValueCombo::focusOutEvent(QFocusEvent *event)
{
    settleCompletion();
    QComboBox::focusOutEvent(event);
}

// Turning the wheel over a page of fields is meant to scroll the page.
void ValueCombo::wheelEvent(QWheelEvent *event)
{
    event->ignore();
}

void leaveWheelToPage(QComboBox *box)
{
    struct Filter : QObject {
        using QObject::QObject;
        bool eventFilter(QObject *, QEvent *event) override
        {
            if (event->type() == QEvent::Wheel)
                event->ignore();
            return event->type() == QEvent::Wheel;
        }
    };
    box->installEventFilter(new Filter(box));
}

void sortValueList(QStringList &values)
{
    QMap<QString, QString> byLowerCase;
    for (const QString &value : qAsConst(values))
        byLowerCase.insert(value.toLower(), value);
    values = byLowerCase.values();
}

#include "moc_valuecombo.cpp"
