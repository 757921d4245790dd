#include "widgets/fields/autocorrectedits.h"

#include "core/autocorrectmanager.h"

static constexpr int correctionDelay = 500;

// With "smith" for "John Smith" the corrected text holds the word again.
static bool isPartOfReplacement(const QString &text, int start, int length, const QString &replacement)
{
    for (int from = qMax(0, start + length - replacement.size()); from <= start; ++from) {
        if (text.mid(from, replacement.size()) == replacement)
            return true;
    }
    return false;
}

// What the word at that place is to become; the word itself when it stays.
static QString corrected(const QString &text, int start, int length, const QString &key)
{
    const AutoCorrectManager::Table table = AutoCorrectManager::instance()->table();
    const auto entry = table.find(key);
    const bool applies = length > 0 && entry != table.end() && !isPartOfReplacement(text, start, length, *entry);
    return applies ? *entry : text.mid(start, length);
}

QString autoCorrectedText(const QString &text, QChar wordStart)
{
    const QLatin1String separators("/\\:.,() \n");
    QString result;
    for (int start = 0, end = 0; start <= text.size(); start = ++end) {
        if (!wordStart.isNull()) {
            const int mark = text.indexOf(wordStart, start);
            if (mark < 0)
                return result + text.mid(start);
            result += text.mid(start, mark - start);
            start = end = mark + 1;
        }
        while (end < text.size() && !separators.contains(text[end]))
            ++end;
        const QString word = text.mid(start, end - start),
                      replacement = corrected(text, start, end - start, word.toLower());
        if (!wordStart.isNull() && replacement == word)
            result += wordStart;
        result += replacement + text.mid(end, 1);
    }
    return result;
}

TextCorrection::TextCorrection(const QString &text, QChar wordStart)
    : length(text.size())
    , replacement(autoCorrectedText(text, wordStart))
{
    while (start < qMin(length, replacement.size()) && text[start] == replacement[start])
        ++start;
    int same = 0; // at the end
    while (start + same < qMin(length, replacement.size())
        && text[length - 1 - same] == replacement[replacement.size() - 1 - same])
        ++same;
    length -= start + same;
    replacement = replacement.mid(start, replacement.size() - start - same);
}

int TextCorrection::placeAfterwards(int cursor) const
{
    if (cursor >= start + length)
        return cursor + replacement.size() - length;
    return qMin(cursor, start + replacement.size());
}

void TextCorrection::applyTo(QLineEdit *line) const
{
    if (isEmpty())
        return;
    const int cursor = placeAfterwards(line->cursorPosition());
    line->setSelection(start, length);
    line->insert(replacement);
    line->setCursorPosition(cursor);
}

AutoCorrectLineEdit::AutoCorrectLineEdit(QWidget *parent)
    : QLineEdit(parent)
{
    timer.setSingleShot(true);
    connect(this, &QLineEdit::textChanged, this, &AutoCorrectLineEdit::onTextChanged);
    connect(&timer, &QTimer::timeout, this, &AutoCorrectLineEdit::onTimer);
}

void AutoCorrectLineEdit::onTextChanged()
{
    timer.start(correctionDelay);
}

void AutoCorrectLineEdit::onTimer()
{
    const QString old = text();
    const int cursor = cursorPosition();
    const int end = cursor < old.size() ? old.lastIndexOf(' ', cursor) : old.size();
    const bool wholeText = end < 0;
    const int start = wholeText ? 0 : old.left(end).lastIndexOf(' ') + 1;
    const QString word = wholeText ? old : old.mid(start, end - start);

    const QString replacement = corrected(old, start, word.size(), wholeText ? word : word.toLower());
    if (replacement == word)
        return;
    setText(QString(old).replace(start, word.size(), replacement));
    setCursorPosition(cursor + replacement.size() - word.size());
    emit textEdited(text());
}

AutoCorrectComboBox::AutoCorrectComboBox(QWidget *parent)
    : QComboBox(parent)
{
    setEditable(true);
    timer.setSingleShot(true);
    connect(this, &QComboBox::editTextChanged, this, &AutoCorrectComboBox::onTextChanged);
    connect(&timer, &QTimer::timeout, this, &AutoCorrectComboBox::onTimer);
}

void AutoCorrectComboBox::onTextChanged()
{
    timer.start(correctionDelay);
}

void AutoCorrectComboBox::onTimer()
{
    TextCorrection(currentText()).applyTo(lineEdit());
}

#include "moc_autocorrectedits.cpp"
