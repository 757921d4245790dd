// Sends one crash report and remembers in a small file how many went out that day. GUI thread.
#pragma once

#include <QMap>
#include <QNetworkAccessManager>

class ReportSender : public QObject {
    Q_OBJECT

public:
    enum Result { Failed, Rejected, Succeeded };

    explicit ReportSender(const QString &checkpointFile, QObject *parent = nullptr);

    // Answers by finished(), and before it returns when there is nothing to send.
    void send(const QUrl &url, const QMap<QString, QString> &parameters, const QString &fileField, const QString &file);

signals:
    void finished(ReportSender::Result result, const QString &response);

private:
    void countReport() const;

    QNetworkAccessManager network;
    const QString checkpointFile;
};
