#include "widgets/fields/decimalspinbox.h"

static bool isSign(QChar character)
{
    return character == '.' || character == ',';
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

// Those of the prefix and the suffix, as in "in.", are no decimal signs.
void DecimalSpinBox::readSigns(QString &text, int *cursor) const
{
    if (!specialValueText().isEmpty() && text == specialValueText())
        return;
    const int start = text.startsWith(prefix()) ? prefix().size() : 0;
    const int end = text.size() - (text.endsWith(suffix()) ? suffix().size() : 0);
    if (end <= start)
        return;
    const auto read = [&](int from, int count) { return withDecimalPoint(text.mid(from, count)); };
    QString number = read(start, end - start);
    if (cursor && *cursor > start && *cursor <= end) // digits keep their places from the end
        *cursor = start + number.size() - read(*cursor, end - *cursor).size();
    number.replace('.', locale().decimalPoint());
    text.replace(start, end - start, number);
}

double DecimalSpinBox::valueFromText(const QString &text) const
{
    QString read = text;
    readSigns(read);
    return QDoubleSpinBox::valueFromText(read);
}

QValidator::State DecimalSpinBox::validate(QString &text, int &cursor) const
{
    readSigns(text, &cursor);
    return QDoubleSpinBox::validate(text, cursor);
}

void DecimalSpinBox::fixup(QString &text) const
{
    readSigns(text);
    QDoubleSpinBox::fixup(text);
}

#include "moc_decimalspinbox.cpp"
