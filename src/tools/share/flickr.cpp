/*
 * Talks to the photo service over HTTP and turns its XML answers into signals. A log-in takes two
 * calls: the first fetches a frob, the user then grants access in the browser, and the second
 * exchanges the frob for a token, which later requests carry. Calls and uploads share one path for
 * the reply, where the map of expected elements travels along and tells the last step what was
 * asked. Failures end in the error signal, with code -1 where the service gave none.
 */
#include "tools/share/flickr.h"

#include "core/multipartbody.h"
#include "tools/share/webuploader.h"
#include "widgets/notice.h"

#include <QCryptographicHash>
#include <QDesktopServices>
#include <QMessageBox>
#include <QNetworkReply>
#include <QRandomGenerator>
#include <QTimer>
#include <QUrlQuery>
#include <QXmlStreamReader>

Flickr::Flickr(const QUrl &server, const QString &key, const QString &secret, QObject *parent)
    : QObject(parent)
    , server(server)
    , key(key)
    , secret(secret)
{
}

// ---- Requests ----

// The secret, then all keys with their values in the order of the keys.
QByteArray Flickr::signature(const Arguments &arguments) const
{
    // With the secret "s" and the arguments frob=f and api_key=k, the text to hash is
    // "sapi_keykfrobf". The map keeps its keys sorted, so the order of insertion doesn't matter.
    QString text = secret;
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument)
        text += argument.key() + argument.value();
    return QCryptographicHash::hash(text.toLatin1(), QCryptographicHash::Md5).toHex();
}

QUrl Flickr::signedUrl(const QString &path, const Arguments &arguments) const
{
    QUrlQuery query;
    // Encoded here so that a character such as "&" can't split the query: "a&b" is sent as
    // "a%26b". The signature is computed from the plain values.
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument)
        query.addQueryItem(argument.key(), QString::fromLatin1(QUrl::toPercentEncoding(argument.value())));
    query.addQueryItem("api_sig", QString::fromLatin1(signature(arguments)));
    QUrl url = server;
    url.setPath(path);
    url.setQuery(query);
    return url;
}

QUrl Flickr::authUrl(const QString &frob, const QString &permission) const
{
    return signedUrl("/services/auth/", { { "api_key", key }, { "frob", frob }, { "perms", permission } });
}

void Flickr::call(const QString &method, Arguments arguments, const Arguments &expected)
{
    if (server.isEmpty())
        return fail();
    arguments["method"] = method;
    arguments["api_key"] = key;
    // All arguments must be in the map before the URL is built, because the signature covers each
    // of them.
    if (!token.isEmpty())
        arguments["auth_token"] = token;
    QNetworkRequest request(signedUrl("/services/rest/", arguments));
    request.setTransferTimeout();
    awaitReply(network.get(request), expected);
}

void Flickr::upload(const QString &fileName, const QString &path)
{
    QFile file(path);
    // An unreadable file is reported through the same signal as a failed request, so callers need
    // no second check.
    if (server.isEmpty() || !file.open(QIODevice::ReadOnly))
        return fail();
    Arguments arguments = { { "api_key", key } };
    if (!token.isEmpty())
        arguments["auth_token"] = token;
    // The boundary must not occur in the picture's data, hence a hash of a random number.
    const QByteArray number = QByteArray::number(QRandomGenerator::global()->generate());
    MultipartBody body("-----=" + QCryptographicHash::hash(number, QCryptographicHash::Md5).toHex() + "--");
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument)
        body.addField(argument.key(), argument.value());
    // The signature covers the text fields alone, not the photo.
    body.addField("api_sig", QString::fromLatin1(signature(arguments)));
    body.addFile("photo", fileName.isEmpty() ? QFileInfo(path).fileName() : fileName, "image/jpeg", file.readAll());

    QUrl url = server;
    url.setPath("/services/upload/");
    QNetworkRequest request(url);
    request.setHeader(QNetworkRequest::ContentTypeHeader, body.contentType());
    request.setTransferTimeout(60000);
    QNetworkReply *reply = network.post(request, body.bytes());
    connect(reply, &QNetworkReply::uploadProgress, this,
        [this](qint64 sent, qint64 total) { emit uploadProgress(progressPercent(sent, total)); });
    // The key "post" marks the reply as that to an upload; the answer need not contain such an
    // element.
    awaitReply(reply, { { "post", "" } });
}

void Flickr::fail()
{
    // Emitted from the event loop, so the caller has returned before the error arrives. If this
    // object is destroyed first, the call is dropped.
    QTimer::singleShot(0, this, [this] { emit error(-1, tr("An error has occurred!!")); });
}

void Flickr::awaitReply(QNetworkReply *reply, const Arguments &expected)
{
    connect(reply, &QNetworkReply::finished, this, [this, reply, expected] {
        // The reply is still emitting its signal here, so it must not be deleted at once.
        reply->deleteLater();
        if (reply->error() != QNetworkReply::NoError)
            return fail();
        const Response response = checkResponse(reply->readAll(), expected);
        if (response.code != 0)
            emit error(response.code, response.message);
        else
            handle(expected, response.elements);
    });
}

// ---- Answers ----

static FlickrElement readElement(QXmlStreamReader &reader, const QString &attributes)
{
    FlickrElement element;
    // An empty list yields no attributes, and one that the element lacks is stored as an empty
    // string.
    for (const QString &name : attributes.split(',', Qt::SkipEmptyParts))
        element.attributes[name] = reader.attributes().value(name).toString();
    return element;
}

Flickr::Response Flickr::checkResponse(const QByteArray &answer, const Arguments &expected)
{
    Response response;
    QXmlStreamReader reader(answer);
    bool succeeded = false;
    QString current; // its text comes next
    if (reader.readNextStartElement()) {
        succeeded = reader.attributes().value("stat") == QLatin1String("ok");
        // The raised error ends the loop below before it reads anything, and its text becomes the
        // message.
        if (reader.name() != QLatin1String("rsp"))
            reader.raiseError("Sent data are not RSP!");
    }
    while (!reader.atEnd()) {
        const QXmlStreamReader::TokenType token = reader.readNext();
        // Only text directly after the start tag of an expected element is taken. The name is
        // cleared at the next token, so line breaks between elements don't overwrite it.
        if (token == QXmlStreamReader::Characters && !current.isEmpty())
            response.elements[current].text = reader.text().toString();
        current.clear();
        if (token != QXmlStreamReader::StartElement)
            continue;
        const QString name = reader.name().toString();
        if (succeeded && expected.contains(name)) {
            response.elements[name] = readElement(reader, expected[name]);
            current = name;
        } else if (!succeeded && name == "err") {
            response.code = reader.attributes().value("code").toInt();
            response.message = reader.attributes().value("msg").toString();
        }
    }
    // XML that breaks off or is malformed discards the elements read so far, even if the status
    // was "ok".
    if (reader.hasError())
        return { -1, reader.errorString(), {} };
    // A refusal stays one, also without a reason.
    if (!succeeded && response.code == 0)
        response = { -1, response.message.isEmpty() ? tr("An error has occurred!!") : response.message, {} };
    return response;
}

// What was asked decides; an upload is answered by an element that nobody needs.
void Flickr::handle(const Arguments &expected, const Elements &elements)
{
    // An element missing from the answer gives an empty text, so an answer with neither of the two
    // ends in the failure below.
    const QString frob = elements["frob"].text, newToken = elements["token"].text;
    if (expected.contains("post")) {
        emit uploaded();
    } else if (!frob.isEmpty()) {
        authorize(frob);
    } else if (!newToken.isEmpty()) {
        token = newToken;
        const QMap<QString, QString> user = elements["user"].attributes;
        emit logged(user["username"], user["fullname"], token);
    } else {
        fail();
    }
}

// ---- Log-in ----

void Flickr::getFrob()
{
    // The log-in starts without the former token, which would otherwise be sent along and signed.
    // If the log-in fails, the client stays without one.
    token.clear();
    call("flickr.auth.getFrob", {}, { { "frob", "" } });
}

void Flickr::authorize(const QString &frob)
{
    QDesktopServices::openUrl(authUrl(frob, "write"));
    // Events are handled while the message is open, and this object may be destroyed meanwhile.
    const QPointer<Flickr> alive = this;
    showMessage(qobject_cast<QWidget *>(parent()), tr("Authorization"),
        tr("Press OK button when the autorization is done through web browser"), QMessageBox::Information);
    // The frob becomes a token only after the user has granted access in the browser, so this call
    // has to wait for the message to close.
    if (alive)
        call("flickr.auth.getToken", { { "frob", frob } }, { { "token", "" }, { "user", "username,fullname" } });
}

#include "moc_flickr.cpp"
