/*
 * Collects the parts of a form and joins them into one body. Headers and contents lie in two lists
 * under the same index, and the boundary is put between the parts only in bytes(), so it can still
 * grow while parts are added.
 */
#include "core/multipartbody.h"

MultipartBody::MultipartBody(const QByteArray &boundary)
    : boundary(boundary)
{
}

// A quote or a line break in a name would end the header.
static QByteArray quoted(const QString &text)
{
    return '"' + text.toUtf8().replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A") + '"';
}

void MultipartBody::addPart(const QByteArray &header, const QByteArray &content)
{
    // Earlier parts needn't be searched again: the longer boundary begins with the old one, so
    // what lacks "abc" lacks "abc_" too.
    while (content.contains(boundary) || header.contains(boundary))
        boundary += '_';
    headers.append("Content-Disposition: form-data; " + header + "\r\n\r\n");
    contents.append(content);
}

void MultipartBody::addField(const QString &name, const QString &value)
{
    addPart("name=" + quoted(name), value.toUtf8());
}

void MultipartBody::addFile(
    const QString &name, const QString &fileName, const QByteArray &contentType, const QByteArray &content)
{
    addPart("name=" + quoted(name) + "; filename=" + quoted(fileName) + "\r\nContent-Type: " + contentType, content);
}

QByteArray MultipartBody::bytes() const
{
    QByteArray body;
    // Only for the reservation: dashes and line ends take 6 bytes for each part and for the
    // closing line, so 8 is enough.
    int size = 0;
    for (int i = 0; i < headers.size(); ++i)
        size += headers[i].size() + contents[i].size() + boundary.size() + 8;
    body.reserve(size + boundary.size() + 8);
    for (int i = 0; i < headers.size(); ++i)
        body += "--" + boundary + "\r\n" + headers[i] + contents[i] + "\r\n";
    return body + "--" + boundary + "--\r\n";
}
