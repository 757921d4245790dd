/*
 * Posts a dump and its form fields as one multipart request and tells the outcome through
 * finished(). send() builds the whole body in memory, the reply's handler sorts the answer into
 * three results, and a success is counted in the checkpoint file before the signal goes out.
 */
#include "companions/crashreporter/reportsender.h"

#include "core/multipartbody.h"
#include "platform/wholefile.h"

#include <QDate>
#include <QDateTime>
#include <QFileInfo>
#include <QNetworkReply>
#include <QRandomGenerator>

// A server that says nothing for so long has gone.
constexpr int patienceMs = 60000;
static const char checkpointMark[] = "GBP1";

// The path is made absolute at once, so a later change of the current folder doesn't move the
// file.
ReportSender::ReportSender(const QString &checkpointFile, QObject *parent)
    : QObject(parent)
    , checkpointFile(QFileInfo(checkpointFile).absoluteFilePath())
{
}

void ReportSender::send(
    const QUrl &url, const QMap<QString, QString> &parameters, const QString &fileField, const QString &file)
{
    QFile dump(file);
    if (!url.isValid() || url.host().isEmpty() || !dump.open(QIODevice::ReadOnly)) {
        emit finished(Failed, QString());
        return;
    }
    const QByteArray number = QByteArray::number(QRandomGenerator::global()->generate64(), 16).toUpper();
    // The boundary is 27 hyphens and 16 hexadecimal digits, padded with zeros: AB becomes
    // 00000000000000AB. The random number makes it unlikely to turn up in the dump.
    MultipartBody body(QByteArray(27, '-') + number.rightJustified(16, '0'));
    for (auto parameter = parameters.begin(); parameter != parameters.end(); ++parameter)
        body.addField(parameter.key(), parameter.value());
    body.addFile(fileField, file, "application/octet-stream", dump.readAll());

    QNetworkRequest request(url);
    request.setHeader(QNetworkRequest::ContentTypeHeader, body.contentType());
    // The name by which servers know this form of report.
    request.setHeader(QNetworkRequest::UserAgentHeader, "Breakpad/1.0 (Windows)");
    request.setTransferTimeout(patienceMs);
    QNetworkReply *reply = network.post(request, body.bytes());
    connect(reply, &QNetworkReply::finished, this, [this, reply] {
        reply->deleteLater();
        // Without an HTTP answer the status is 0 and the result Failed. 404 / 100 is 4, so
        // Rejected; 500 gives Failed.
        const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        const bool succeeded = status == 200 && reply->error() == QNetworkReply::NoError;
        if (succeeded)
            countReport();
        emit finished(succeeded     ? Succeeded
                : status / 100 == 4 ? Rejected
                                    : Failed,
            succeeded ? QString::fromUtf8(reply->readAll()) : QString());
    });
}

// The file lies where the program was started. One of that name which isn't ours stays.
void ReportSender::countReport() const
{
    QByteArrayList lines;
    QFile file(checkpointFile);
    if (file.open(QIODevice::ReadOnly))
        lines = file.readAll().split('\n');
    else if (file.exists())
        return;
    // An existing empty file splits into one empty line, which isn't the mark, so it stays as
    // well. Only a missing file leaves the list empty and is begun anew.
    if (!lines.isEmpty() && lines[0].trimmed() != checkpointMark)
        return;
    const QByteArray today = QDateTime::currentDateTimeUtc().date().toString("yyyyMMdd").toLatin1();
    // A missing line reads as empty. A count of 4 becomes 5 on the same UTC day and 1 on another.
    const int sent = lines.value(1).trimmed() == today ? lines.value(2).toInt() : 0;
    platform::writeWholeFile(checkpointFile, platform::WriteAs::ownFile(),
        QByteArray(checkpointMark) + '\n' + today + '\n' + QByteArray::number(sent + 1) + '\n');
}

#include "moc_reportsender.cpp"
