#include "widgets/fields/decimalspinbox.h"

// Arabic has its own two, and a text may hold them beside the others.
static bool isSign(QChar character)
{
    return QStringView(u".,\u066b\u066c").contains(character);
}

QString withDecimalPoint(const QString &number)
{
    QString text;
    bool hasSign = false;
    for (int i = number.size() - 1; i >= 0; --i) {
        if (!isSign(number[i]))
            text.prepend(number[i]);
        else if (!std::exchange(hasSign, true))
            text.prepend('.');
    }
    return text;
}

// The number's place and length. Points in the prefix and the suffix, as in "in.", are no decimal signs.
static std::pair<int, int> numberIn(const QString &text, const QDoubleSpinBox *box)
{
    if (!box->specialValueText().isEmpty() && text == box->specialValueText())
        return {};
    const int start = text.startsWith(box->prefix()) ? box->prefix().size() : 0;
    const int end = text.size() - (text.endsWith(box->suffix()) ? box->suffix().size() : 0);
    return { start, qMax(0, end - start) };
}

void DecimalSpinBox::readSigns(QString &text, int *cursor) const
{
    const auto [start, length] = numberIn(text, this);
    if (length == 0)
        return;
    QString number = withDecimalPoint(text.mid(start, length));
    if (cursor && *cursor > start && *cursor <= start + length) // digits keep their places from the end
        *cursor = start + number.size() - withDecimalPoint(text.mid(*cursor, start + length - *cursor)).size();
    text.replace(start, length, number.replace('.', locale().decimalPoint()));
}

double DecimalSpinBox::valueFromText(const QString &text) const
{
    QString read = text;
    readSigns(read);
    return QDoubleSpinBox::valueFromText(read);
}

// Copied numbers have more digits than a field keeps, and "1.234" may go on as "1.234,5".
QValidator::State DecimalSpinBox::validate(QString &text, int &cursor) const
{
    readSigns(text, &cursor);
    const QValidator::State state = QDoubleSpinBox::validate(text, cursor);
    if (state != QValidator::Invalid || decimals() == 0)
        return state;
    QString rounded = text;
    fixup(rounded);
    int end = rounded.size();
    return rounded != text && QDoubleSpinBox::validate(rounded, end) != QValidator::Invalid ? QValidator::Intermediate
                                                                                            : QValidator::Invalid;
}

void DecimalSpinBox::fixup(QString &text) const
{
    readSigns(text);
    const auto [start, length] = numberIn(text, this);
    bool isNumber = false;
    const double value = withDecimalPoint(text.mid(start, length)).toDouble(&isNumber);
    if (isNumber)
        text.replace(start, length, textFromValue(value));
}

#include "moc_decimalspinbox.cpp"
