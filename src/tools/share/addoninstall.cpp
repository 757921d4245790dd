#include "tools/share/addoninstall.h"

#include <QDir>
#include <QFutureWatcher>
#include <QNetworkReply>
#include <QTimer>
#include <QtConcurrent>

QNetworkReply *getTrusted(QNetworkAccessManager &network, const QUrl &url)
{
    QNetworkRequest request(url);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::UserVerifiedRedirectPolicy);
    request.setTransferTimeout();
    QNetworkReply *reply = network.get(request);
    QObject::connect(reply, &QNetworkReply::redirected, reply, [reply](const QUrl &target) {
        if (isTrustedAddress(target))
            emit reply->redirectAllowed();
        else
            reply->abort();
    });
    return reply;
}

AddOnInstall::AddOnInstall(const AddOnEntry &entry, const QString &folder)
    : entry(entry)
    , folder(folder)
    , archive(QDir::tempPath() + "/lumora_XXXXXX.tgz")
{
    if (!isTrustedAddress(entry.package) || !archive.open()) {
        const QString reason = archive.isOpen() || !isTrustedAddress(entry.package)
            ? "The address of the package is not secure."
            : "Unable to open the file for writing.";
        QTimer::singleShot(0, this, [this, reason] { emit finished(false, reason); });
        return;
    }
    reply = getTrusted(network, entry.package);
    connect(reply, &QNetworkReply::downloadProgress, this, &AddOnInstall::progress);
    connect(reply, &QNetworkReply::readyRead, this, &AddOnInstall::saveReceived);
    connect(reply, &QNetworkReply::finished, this, &AddOnInstall::onReplyFinished);
}

AddOnInstall::~AddOnInstall()
{
    if (reply)
        reply->disconnect(this);
    unpacking.waitForFinished();
}

void AddOnInstall::abort()
{
    if (reply)
        reply->abort();
}

void AddOnInstall::saveReceived()
{
    const QByteArray bytes = reply->readAll();
    if (archive.write(bytes) != bytes.size())
        reply->abort();
}

void AddOnInstall::onReplyFinished()
{
    QNetworkReply *ended = std::exchange(reply, nullptr);
    ended->deleteLater();
    const bool written = archive.flush() && archive.error() == QFile::NoError;
    if (!written || ended->error() != QNetworkReply::NoError) {
        emit finished(false, written ? ended->errorString() : archive.errorString());
        return;
    }
    unpacking = QtConcurrent::run(installPackage, entry, archive.fileName(), folder);
    auto *watcher = new QFutureWatcher<QString>(this);
    connect(watcher, &QFutureWatcher<QString>::finished, this, [this] { emit finished(true, unpacking.result()); });
    watcher->setFuture(unpacking);
}

#include "moc_addoninstall.cpp"
