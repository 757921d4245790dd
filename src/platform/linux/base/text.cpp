#include "platform/text.h"

#include <QTextCodec>

static bool isDigit(QChar character)
{
    return character >= '0' && character <= '9';
}

QString platform::textFromLocal(const QByteArray &bytes)
{
    static QTextCodec *const utf8 = QTextCodec::codecForName("UTF-8");
    QTextCodec::ConverterState state;
    const QString text = utf8->toUnicode(bytes.constData(), bytes.size(), &state);
    if (state.invalidChars == 0 && state.remainingChars == 0)
        return text;
    static QTextCodec *const western = QTextCodec::codecForName("Windows-1252");
    return western ? western->toUnicode(bytes) : QString::fromLatin1(bytes);
}

QByteArray platform::textToLocal(const QString &text)
{
    return text.toUtf8();
}

// Each character or run of digits begins with its rank; a run goes on with its length, so longer
// numbers are greater. The counts of leading zeros follow at the end, where they only break ties.
QString platform::nameSortKey(const QString &name)
{
    enum Rank : ushort { endOfName, punctuation, number, letter };
    QString key, zeros;
    key.reserve(2 * name.size() + 4);
    for (int i = 0; i < name.size();) {
        if (!isDigit(name[i])) {
            const QChar character = name[i++];
            key += QChar(character.isLetterOrNumber() || character.isSurrogate() ? letter : punctuation);
            key += character.toCaseFolded();
            continue;
        }
        const int start = i;
        while (i < name.size() && name[i] == '0')
            ++i;
        const int firstDigit = i;
        while (i < name.size() && isDigit(name[i]))
            ++i;
        key += QChar(number);
        key += QChar(i - firstDigit);
        key.append(name.constData() + firstDigit, i - firstDigit);
        zeros += QChar(firstDigit - start);
    }
    key += QChar(endOfName);
    key += zeros;
    return key;
}

int platform::compareNames(const QString &a, const QString &b)
{
    return nameSortKey(a).compare(nameSortKey(b));
}
