#include "tools/share/webuploader.h"

#include "core/multipartbody.h"

#include <QFile>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkReply>
#include <QTimer>

int progressPercent(qint64 done, qint64 total)
{
    return total > 0 ? qRound(double(done) / double(total) * 100) : -1;
}

WebUploader::~WebUploader()
{
    abort();
}

void WebUploader::abort()
{
    if (!reply)
        return;
    // Aborting finishes it, and that would look like a failure.
    reply->disconnect(this);
    reply->abort();
    reply->deleteLater();
    reply = nullptr;
}

void WebUploader::fail()
{
    QTimer::singleShot(0, this, [this] { emit done({}, {}); });
}

// All of them say "image/jpeg" of any picture, and the hosts look for themselves.
void WebUploader::upload(const QString &path, product::Address server, const QString &endpoint,
    const QString &fileField, const Fields &fields)
{
    QFile file(path);
    QUrl url = product::address(server);
    if (url.isEmpty() || !file.open(QIODevice::ReadOnly))
        return fail();
    url.setPath(endpoint);
    MultipartBody body("__________________");
    body.addFile(fileField, QFileInfo(path).fileName(), "image/jpeg", file.readAll());
    for (const auto &[name, value] : fields)
        body.addField(name, value);
    post(url, body);
}

void WebUploader::post(const QUrl &url, const MultipartBody &body, const QByteArray &authorization)
{
    QNetworkRequest request(url);
    request.setHeader(QNetworkRequest::ContentTypeHeader, body.contentType());
    if (!authorization.isEmpty())
        request.setRawHeader("Authorization", authorization);
    request.setTransferTimeout(60000);
    reply = network.post(request, body.bytes());
    connect(reply, &QNetworkReply::uploadProgress, this,
        [this](qint64 sent, qint64 total) { emit uploadProgress(progressPercent(sent, total)); });
    connect(reply, &QNetworkReply::finished, this, &WebUploader::replyFinished);
}

void WebUploader::replyFinished()
{
    reply->deleteLater();
    const Links links = parseReply(QString::fromUtf8(std::exchange(reply, nullptr)->readAll()));
    emit done(links.thumbnail, links.image);
}

// ---- The hosts ----

static QString textBetween(const QString &text, const QString &element)
{
    const QString opening = '<' + element + '>';
    const int start = text.indexOf(opening), end = text.indexOf("</" + element + '>');
    return start < 0 || end < start ? QString() : text.mid(start + opening.size(), end - start - opening.size());
}

// A thumbnail alone doesn't count.
static WebUploader::Links linksIn(const QString &text, const QString &imageElement, const QString &thumbnailElement)
{
    const QString image = textBetween(text, imageElement);
    if (image.isEmpty() || thumbnailElement.isEmpty())
        return { QString(), image };
    return { textBetween(text, thumbnailElement), image };
}

void GlowFotoUploader::uploadImage(const QString &path, const QString &, const QString &)
{
    upload(path, product::GlowFotoServer, "/uploadxml.php", "image", { { "type", "file" } });
}

WebUploader::Links GlowFotoUploader::parseReply(const QString &text) const
{
    return linksIn(text, "imageurl", "thumburl");
}

void ImageShackUploader::uploadImage(const QString &path, const QString &, const QString &)
{
    upload(path, product::ImageShackServer, "/upload_api.php", "fileupload",
        { { "key", product::serverKey("imageShackKey") } });
}

WebUploader::Links ImageShackUploader::parseReply(const QString &text) const
{
    return linksIn(text, "image_link", "thumb_link");
}

void TwitPicUploader::uploadImage(const QString &path, const QString &, const QString &)
{
    upload(path, product::TwitPicServer, "/1/upload.xml", "media",
        { { "consumer_token", product::serverKey("twitPicConsumerToken") },
            { "consumer_secret", product::serverKey("twitPicConsumerSecret") },
            { "oauth_token", product::serverKey("twitPicAccessToken") },
            { "oauth_secret", product::serverKey("twitPicAccessSecret") }, { "message", "Made by Oldglow" },
            { "key", product::serverKey("twitPicKey") } });
}

WebUploader::Links TwitPicUploader::parseReply(const QString &text) const
{
    return linksIn(text, "url", QString());
}

void TwitgooUploader::uploadImage(const QString &path, const QString &user, const QString &password)
{
    upload(path, product::TwitgooServer, "/api/upload", "media", { { "username", user }, { "password", password } });
}

WebUploader::Links TwitgooUploader::parseReply(const QString &text) const
{
    return linksIn(text, "mediaurl", "thumburl");
}

void ImgurUploader::uploadImage(const QString &path, const QString &, const QString &)
{
    QFile file(path);
    QUrl url = product::address(product::ImgurServer);
    if (url.isEmpty() || !file.open(QIODevice::ReadOnly))
        return fail();
    url.setPath("/3/image");
    MultipartBody body("__________________");
    body.addField("title", QString());
    body.addField("description", QString());
    body.addFile("image", QFileInfo(path).fileName(), "application/octet-stream", file.readAll());
    post(url, body, "Client-ID " + product::serverKey("imgurClientId").toLatin1());
}

WebUploader::Links ImgurUploader::parseReply(const QString &text) const
{
    const QJsonObject answer = QJsonDocument::fromJson(text.toUtf8()).object();
    return { QString(), answer["success"].toBool() ? answer["data"].toObject()["link"].toString() : QString() };
}

#include "moc_webuploader.cpp"
