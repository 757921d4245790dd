// Sends one picture to a web image host and reports the addresses that the host gives back. One object serves
// one upload. The hosts and keys are settings; without them the upload fails and nothing is sent. GUI thread.
#pragma once

#include "core/product.h"

#include <QNetworkAccessManager>
#include <QPointer>

class MultipartBody;
class QNetworkReply;

// -1 while the total isn't known.
int progressPercent(qint64 done, qint64 total);

class WebUploader : public QObject {
    Q_OBJECT

public:
    // Both empty when none are found in the host's answer.
    struct Links {
        QString thumbnail, image;
    };

    ~WebUploader() override;

    // Nothing is reported afterwards.
    void abort();
    // Ends with done(), never before it returns.
    virtual void uploadImage(const QString &path, const QString &user, const QString &password) = 0;
    virtual Links parseReply(const QString &text) const = 0;

signals:
    // Without links when the upload has failed.
    void done(const QString &thumbnailLink, const QString &imageLink);
    void uploadProgress(int percent);

protected:
    using Fields = QVector<QPair<QString, QString>>;

    void upload(const QString &path, product::Address server, const QString &endpoint, const QString &fileField,
        const Fields &fields);
    void post(const QUrl &url, const MultipartBody &body, const QByteArray &authorization = QByteArray());
    void fail();

private:
    void replyFinished();

    QNetworkAccessManager network;
    QPointer<QNetworkReply> reply;
};

class GlowFotoUploader : public WebUploader {
public:
    void uploadImage(const QString &path, const QString &user, const QString &password) override;
    Links parseReply(const QString &text) const override;
};

class ImageShackUploader : public WebUploader {
public:
    void uploadImage(const QString &path, const QString &user, const QString &password) override;
    Links parseReply(const QString &text) const override;
};

class TwitPicUploader : public WebUploader {
public:
    void uploadImage(const QString &path, const QString &user, const QString &password) override;
    Links parseReply(const QString &text) const override;
};

class TwitgooUploader : public WebUploader {
public:
    void uploadImage(const QString &path, const QString &user, const QString &password) override;
    Links parseReply(const QString &text) const override;
};

// Uploads without an account.
class ImgurUploader : public WebUploader {
public:
    void uploadImage(const QString &path, const QString &user, const QString &password) override;
    Links parseReply(const QString &text) const override;
};
