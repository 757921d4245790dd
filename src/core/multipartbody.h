// The body of a web form with files, as browsers send it. The parts keep their order.
#pragma once

#include <QByteArrayList>
#include <QString>

class MultipartBody {
public:
    // The boundary grows while any part contains it.
    explicit MultipartBody(const QByteArray &boundary);

    void addField(const QString &name, const QString &value);
    void addFile(
        const QString &name, const QString &fileName, const QByteArray &contentType, const QByteArray &content);

    // To be asked once all parts are in.
    QByteArray contentType() const { return "multipart/form-data; boundary=" + boundary; }
    QByteArray bytes() const;

private:
    void addPart(const QByteArray &header, const QByteArray &content);

    QByteArray boundary;
    QByteArrayList headers, contents;
};
