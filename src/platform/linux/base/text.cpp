/*
 * Decodes and encodes local text, and puts file names into the order that people expect.
 * compareNames() and NameSortKey follow the same two steps: first the collator of the current
 * language, on stem and ending apart, then a key that needs no language. NameSortKey works out
 * both in advance, which pays when many names are sorted.
 */
#include "platform/text.h"

#include <QLocale>
#include <QTextCodec>

#include <algorithm>
#include <memory>

static bool isDigit(QChar character)
{
    return character >= '0' && character <= '9';
}

QString platform::textFromLocal(const QByteArray &bytes)
{
    static QTextCodec *const utf8 = QTextCodec::codecForName("UTF-8");
    QTextCodec::ConverterState state;
    const QString text = utf8->toUnicode(bytes.constData(), bytes.size(), &state);
    // A sequence cut off at the end counts as remaining, not as invalid, so both are tested. A
    // lone 0xE9 is such a case and becomes "é" in the fallback.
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
static QString keyInAnyLanguage(const QString &name)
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
        // "a10" gives letter, a, number, 2, 1, 0, and "a2" gives letter, a, number, 1, 2, so "a2"
        // comes first at the length. "a02" has the same key as "a2" up to the end, where its one
        // leading zero puts it second.
        key += QChar(number);
        key += QChar(i - firstDigit);
        key.append(name.constData() + firstDigit, i - firstDigit);
        zeros += QChar(firstDigit - start);
    }
    key += QChar(endOfName);
    key += zeros;
    return key;
}

// Null where the system names no language.
static const QCollator *orderOfLanguage()
{
    static thread_local QLocale locale;
    static thread_local std::unique_ptr<QCollator> collator;
    // Each thread keeps its own collator and makes a new one when the default locale has changed.
    // The pointer returned is therefore for use at once and on this thread.
    if (!collator || locale != QLocale()) {
        locale = QLocale();
        collator = std::make_unique<QCollator>();
        collator->setNumericMode(true);
        collator->setCaseSensitivity(Qt::CaseInsensitive);
    }
    return collator->locale().language() == QLocale::C ? nullptr : collator.get();
}

// "DSC_1.jpg" stands before "DSC_1_edit.jpg", though "_" comes before "." The last dot of "1.1.1 Lake" or "2024.05" is
// none of an ending.
static std::pair<QString, QString> stemAndEnding(const QString &name)
{
    const auto isPart = [](QChar character) { return character.isLetterOrNumber(); };
    const auto isLetter = [](QChar character) { return character.isLetter(); };
    const int dot = name.lastIndexOf('.');
    const QString ending = name.mid(dot + 1);
    // The dot must not be the first character of the last part of a path, so ".profile" is all
    // stem: its dot is at 0, and 0 > -1 + 1 fails.
    const bool isEnding = dot > name.lastIndexOf('/') + 1 && std::all_of(ending.begin(), ending.end(), isPart)
        && std::any_of(ending.begin(), ending.end(), isLetter);
    return isEnding ? std::pair(name.left(dot), name.mid(dot)) : std::pair(name, QString());
}

int platform::compareNames(const QString &a, const QString &b)
{
    if (const QCollator *language = orderOfLanguage()) {
        const auto [stemOfA, endingOfA] = stemAndEnding(a);
        const auto [stemOfB, endingOfB] = stemAndEnding(b);
        const int stems = language->compare(stemOfA, stemOfB),
                  order = stems ? stems : language->compare(endingOfA, endingOfB);
        if (order)
            return order;
    }
    // Settles what the collator finds equal, such as "7" and "007". Names that differ only in case
    // still give 0, since the key folds case too.
    return keyInAnyLanguage(a).compare(keyInAnyLanguage(b));
}

platform::NameSortKey::NameSortKey(const QString &name)
    : inAnyLanguage(keyInAnyLanguage(name))
{
    if (const QCollator *language = orderOfLanguage()) {
        const auto [stem, ending] = stemAndEnding(name);
        inLanguage = { language->sortKey(stem), language->sortKey(ending) };
    }
}

bool platform::NameSortKey::operator<(const NameSortKey &other) const
{
    // A key made without a language has no collator keys, so the smaller size skips this step and
    // the common key decides.
    for (size_t i = 0; i < std::min(inLanguage.size(), other.inLanguage.size()); ++i) {
        if (const int order = inLanguage[i].compare(other.inLanguage[i]))
            return order < 0;
    }
    return inAnyLanguage < other.inAnyLanguage;
}
