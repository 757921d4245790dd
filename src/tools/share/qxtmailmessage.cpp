#include "tools/share/qxtmailmessage.h"

#include <QDateTime>
#include <QRegularExpression>
#include <QUrl>
#include <QUuid>

QStringList splitMailAddresses(const QString &typed)
{
    QStringList addresses;
    for (auto matches = QRegularExpression(R"((?:"[^"]*"|[^,;])+)").globalMatch(typed); matches.hasNext();)
        addresses << matches.next().captured().trimmed();
    addresses.removeAll(QString());
    return addresses;
}

QByteArray bareMailAddress(const QString &address)
{
    QString bare = address.section('<', -1).section('>', 0, 0).remove(QRegularExpression(R"([\x00-\x20\x7f])"));
    if (const int domain = bare.lastIndexOf('@') + 1; domain > 0) {
        if (const QByteArray ace = QUrl::toAce(bare.mid(domain)); !ace.isEmpty())
            bare = bare.left(domain) + ace;
    }
    return bare.toUtf8();
}

static bool isPlain(const QString &text)
{
    static const QRegularExpression plain(R"(\A[A-Za-z0-9 _.()+!-]{0,60}\z)");
    return plain.match(text).hasMatch();
}

// Encoded words, each of whole characters and short enough for a line.
static QByteArray headerText(const QString &text)
{
    if (isPlain(text))
        return text.toLatin1();
    const QVector<uint> characters = text.simplified().toUcs4();
    const int perWord = 10;
    QByteArrayList words;
    for (int i = 0; i < characters.size(); i += perWord) {
        const QString part = QString::fromUcs4(characters.constData() + i, qMin(perWord, characters.size() - i));
        words << "=?UTF-8?B?" + part.toUtf8().toBase64() + "?=";
    }
    return words.join("\r\n ");
}

static QByteArray mailbox(const QString &address)
{
    const QString name = address.section('<', 0, -2).remove('"').trimmed();
    if (name.isEmpty())
        return bareMailAddress(address);
    return (isPlain(name) ? '"' + name.toLatin1() + '"' : headerText(name)) + " <" + bareMailAddress(address) + '>';
}

static QByteArray fileNameParameter(const QString &name)
{
    return isPlain(name) ? "filename=\"" + name.toLatin1() + '"' : "filename*=UTF-8''" + QUrl::toPercentEncoding(name);
}

static void appendBase64Part(QByteArray &out, const QByteArray &headers, const QByteArray &content)
{
    out += headers + "\r\nContent-Transfer-Encoding: base64\r\n\r\n";
    const int bytesPerLine = 57;
    for (int i = 0; i < content.size(); i += bytesPerLine)
        out.append(content.mid(i, bytesPerLine).toBase64()).append("\r\n");
}

QByteArray QxtMailMessage::rfc2822() const
{
    const QByteArray id = QUuid::createUuid().toByteArray(QUuid::Id128);
    const QByteArray boundary = "=_" + id;
    QByteArrayList to;
    for (const QString &recipient : recipients)
        to << mailbox(recipient);

    QByteArray out = "From: " + mailbox(sender) + "\r\nTo: " + to.join(",\r\n ") + "\r\n";
    out += "Subject: " + headerText(subject) + "\r\n";
    out += "Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1() + "\r\n";
    out += "Message-ID: <" + id + '@' + bareMailAddress(sender).split('@').last() + ">\r\n";
    out += "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=\"" + boundary + "\"\r\n\r\n";

    const QByteArray opening = "--" + boundary + "\r\nContent-Type: ";
    appendBase64Part(out, opening + "text/plain; charset=UTF-8", body.toUtf8().replace('\n', "\r\n"));
    for (const QxtMailAttachment &file : attachments) {
        appendBase64Part(out,
            opening + file.contentType + "\r\nContent-Disposition: attachment;\r\n " + fileNameParameter(file.name),
            file.content);
    }
    out += "--" + boundary + "--\r\n";
    return out;
}
