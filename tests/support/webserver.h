// A real web server on this machine, with a folder to be filled. It ends with the object.
#pragma once

#include "tests/support/testing.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QUrl>

namespace testing {

// Starts a Python script as the server and talks to it through files in a temporary folder: the
// answer and status are written for it, its record of requests and the last form are read back.
// The port comes from the first line that the script prints, which the constructor waits for. Each
// query reads its file anew and so shows the state at that moment.
class WebServer {
public:
    WebServer()
    {
        process.start("/usr/bin/python3", { dataPath("support/webserver.py"), folder.path() });
        process.waitForReadyRead();
        port = process.readLine().trimmed().toInt();
    }
    ~WebServer()
    {
        process.kill();
        process.waitForFinished();
    }

    QString filePath(const QString &name) const { return folder.filePath(name); }
    QString address(const QString &path = QString()) const { return QString("http://127.0.0.1:%1").arg(port) + path; }
    void setAnswer(const QByteArray &content, int status = 200)
    {
        // Content and status are separate files, so both should be written before the request that
        // they are meant for.
        writeFile(filePath("answer"), content);
        writeFile(filePath("status"), QByteArray::number(status));
    }

    QStringList requests() const
    {
        // A missing file reads as empty, so the list is empty before the first request.
        return QString::fromUtf8(readFile(filePath("requests.txt"))).split('\n', Qt::SkipEmptyParts);
    }
    // "name=content" for each part of the last form, with "name[file name]" for a file.
    QStringList lastForm() const
    {
        QStringList parts;
        for (const QJsonValue &value : formObject()["parts"].toArray()) {
            const QJsonObject part = value.toObject();
            const QString file = part["file"].toString();
            // The content is in hex, which lets bytes pass through JSON that aren't text. Name
            // "pic", file "a.png" and content "6869" give "pic[a.png]=hi".
            parts.append(part["name"].toString() + (file.isEmpty() ? "" : '[' + file + ']') + '='
                + QString::fromUtf8(QByteArray::fromHex(part["content"].toString().toLatin1())));
        }
        return parts;
    }
    QString lastAuthorization() const { return formObject()["authorization"].toString(); }

private:
    // A missing or unreadable form gives an empty object, and so an empty list and an empty
    // authorization.
    QJsonObject formObject() const { return QJsonDocument::fromJson(readFile(filePath("form.json"))).object(); }

    QTemporaryDir folder;
    QProcess process;
    int port = 0;
};

} // namespace testing
