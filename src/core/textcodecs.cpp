/*
 * Maps an encoding's number to one of Qt's codecs, or to the platform's own conversion for the
 * local encoding. namedCodec makes the choice for all three functions. They fall back to the local
 * encoding when it returns null, which also happens if Qt lacks the codec.
 */
#include "core/textcodecs.h"

#include "platform/text.h"

#include <QTextCodec>

// Null for the local encoding.
static QTextCodec *namedCodec(int index)
{
    if (index <= 0)
        return nullptr;
    constexpr int neverPublished = 12;
    // 12 passes both ranges and ends as UTF-8, like 26 and numbers above 27.
    if (index <= 16 && index != neverPublished)
        return QTextCodec::codecForName("ISO 8859-" + QByteArray::number(index));
    // 17 + 1233 is 1250, and 25 gives 1258.
    if (index >= 17 && index <= 25)
        return QTextCodec::codecForName("Windows-" + QByteArray::number(index + 1233));
    return QTextCodec::codecForName(index == 27 ? "Apple Roman" : "UTF-8");
}

namespace {

// The locale's codec is UTF-8 and would destroy all texts from before its time.
class LocalCodec : public QTextCodec {
public:
    QByteArray name() const override { return "Vistoria-local"; }
    int mibEnum() const override { return -27; }

protected:
    QString convertToUnicode(const char *bytes, int length, ConverterState *) const override
    {
        return platform::textFromLocal({ bytes, length });
    }
    QByteArray convertFromUnicode(const QChar *text, int length, ConverterState *) const override
    {
        return platform::textToLocal(QString(text, length));
    }
};

} // namespace

QTextCodec *codecByIndex(int index)
{
    // Created once, on first use, even if several threads ask together. The QTextCodec constructor
    // registers it with Qt, so it must not be deleted here.
    static QTextCodec *const local = new LocalCodec; // Qt owns it
    QTextCodec *codec = namedCodec(index);
    return codec ? codec : local;
}

QByteArray encodeWithCodec(const QString &text, int index)
{
    // Calls the platform directly for the local encoding, with the same result as LocalCodec but
    // without creating it.
    const QTextCodec *codec = namedCodec(index);
    return codec ? codec->fromUnicode(text) : platform::textToLocal(text);
}

QString decodeWithCodec(const QByteArray &bytes, int index)
{
    const QTextCodec *codec = namedCodec(index);
    return codec ? codec->toUnicode(bytes) : platform::textFromLocal(bytes);
}
