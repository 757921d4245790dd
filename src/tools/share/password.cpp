#include "tools/share/password.h"

#include "core/appsettings.h"
#include "tools/share/rijndael.h"

#include <QRandomGenerator>
#include <QSettings>

#include <string_view>

// Without I, O, 0 and 1, which are easily confused. Stored passwords depend on this order.
static constexpr std::string_view alphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
static constexpr int blockSize = 16;

int base32Encode(char *out, int outSize, const char *data, int length)
{
    const int symbolCount = std::min(outSize, length == 0 ? 8 : int((8LL * length + 4) / 5));
    const auto byteAt = [&](qint64 index) { return index < length ? uchar(data[index]) : 0; };
    for (int i = 0; i < symbolCount; ++i) {
        const qint64 bit = 5LL * i;
        const int window = byteAt(bit / 8) << 8 | byteAt(bit / 8 + 1);
        out[i] = alphabet[window >> (11 - bit % 8) & 31];
    }
    return symbolCount;
}

int base32Decode(char *out, int outSize, const char *text, int length)
{
    int written = 0;
    bool padded = false;
    for (int start = 0; start < length && !padded && written < outSize; start += 8) {
        quint64 group = 0;
        for (int i = start; i < start + 8; ++i) {
            padded = padded || i >= length || text[i] == '=';
            const size_t value = padded ? 0 : alphabet.find(QChar::fromLatin1(text[i]).toUpper().toLatin1());
            if (value == alphabet.npos)
                return -1;
            group = group << 5 | value;
        }
        for (int shift = 32; shift >= 0 && written < outSize; shift -= 8)
            out[written++] = char(group >> shift);
    }
    return written;
}

// Begins a text in UTF-8, which a zero byte ends. Without it comes Latin-1, padded with blanks.
static const QByteArray utf8Mark = "\xEF\xBB\xBF";

QString encryptPassword(CRijndael &cipher, const QString &password)
{
    QByteArray bytes = password.toLatin1();
    if (QString::fromLatin1(bytes) != password)
        bytes = utf8Mark + password.toUtf8() + '\0';
    bytes = bytes.leftJustified((bytes.size() + blockSize - 1) / blockSize * blockSize, ' ');
    cipher.encrypt(bytes.data(), bytes.data(), bytes.size());

    QByteArray text(2 * bytes.size() + 8, '\0');
    text.truncate(base32Encode(text.data(), text.size(), bytes.constData(), bytes.size()));
    return QString::fromLatin1(text);
}

QString decryptPassword(CRijndael &cipher, const QString &stored)
{
    const QByteArray text = stored.toLatin1();
    QByteArray bytes(text.size() + 5, '\0');
    const int decoded = base32Decode(bytes.data(), bytes.size(), text.constData(), text.size());
    bytes.truncate(std::max(decoded, 0) / blockSize * blockSize);
    cipher.decrypt(bytes.data(), bytes.data(), bytes.size());

    if (bytes.startsWith(utf8Mark))
        return QString::fromUtf8(bytes.constData() + utf8Mark.size());
    QString password = QString::fromLatin1(bytes.constData());
    while (password.endsWith(' '))
        password.chop(1);
    return password;
}

// Made at the first use.
static QByteArray passwordKey()
{
    const std::unique_ptr<QSettings> settings = AppSettings::instance()->openSettings();
    QByteArray key = settings->value("General/passwordKey").toString().toLatin1();
    if (key.size() < blockSize) {
        key.resize(blockSize);
        for (char &letter : key)
            letter = char(QRandomGenerator::system()->bounded(int('!'), '~' + 1));
        AppSettings::restrictToOwner(*settings);
        settings->setValue("General/passwordKey", QString::fromLatin1(key));
    }
    return key;
}

static CRijndael preparedCipher()
{
    const char chain[blockSize] = {};
    CRijndael cipher;
    cipher.makeKey(passwordKey().constData(), chain);
    return cipher;
}

QString encryptPassword(const QString &password)
{
    CRijndael cipher = preparedCipher();
    return encryptPassword(cipher, password);
}

QString decryptPassword(const QString &stored)
{
    if (stored.isEmpty())
        return QString();
    CRijndael cipher = preparedCipher();
    return decryptPassword(cipher, stored);
}
