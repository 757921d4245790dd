#include "core/textcodecs.h"

#include "platform/text.h"

#include <QTextCodec>

// Null for the locale's codec.
static QTextCodec *namedCodec(int index)
{
    if (index <= 0)
        return nullptr;
    constexpr int neverPublished = 12;
    if (index <= 16 && index != neverPublished)
        return QTextCodec::codecForName("ISO 8859-" + QByteArray::number(index));
    if (index >= 17 && index <= 25)
        return QTextCodec::codecForName("Windows-" + QByteArray::number(index + 1233));
    return QTextCodec::codecForName(index == 27 ? "Apple Roman" : "UTF-8");
}

QTextCodec *codecByIndex(int index)
{
    QTextCodec *codec = namedCodec(index);
    return codec ? codec : QTextCodec::codecForLocale();
}

QByteArray encodeWithCodec(const QString &text, int index)
{
    const QTextCodec *codec = namedCodec(index);
    return codec ? codec->fromUnicode(text) : platform::textToLocal(text);
}

QString decodeWithCodec(const QByteArray &bytes, int index)
{
    const QTextCodec *codec = namedCodec(index);
    return codec ? codec->toUnicode(bytes) : platform::textFromLocal(bytes);
}
