// Downloads one add-on and unpacks it. It ends with finished(), once. The destructor stops a download and waits for
// files that are being written. GUI thread.
#pragma once

#include "tools/share/addoncatalogue.h"

#include <QFuture>
#include <QNetworkAccessManager>
#include <QPointer>
#include <QTemporaryFile>

// Follows redirections only where the address may be trusted.
QNetworkReply *getTrusted(QNetworkAccessManager &network, const QUrl &url);

class AddOnInstall : public QObject {
    Q_OBJECT

public:
    AddOnInstall(const AddOnEntry &entry, const QString &folder);
    ~AddOnInstall() override;

    void abort();

signals:
    void progress(qint64 received, qint64 total);
    // The reason is empty after a success.
    void finished(bool downloaded, const QString &reason);

private:
    void saveReceived();
    void onReplyFinished();

    const AddOnEntry entry;
    const QString folder;
    QNetworkAccessManager network;
    QPointer<QNetworkReply> reply;
    QTemporaryFile archive;
    QFuture<QString> unpacking;
};
