// The photo service's client: signed requests, the log-in through the web browser, and uploads. It serves one
// request at a time and answers by its signals. GUI thread.
#pragma once

#include <QMap>
#include <QNetworkAccessManager>
#include <QUrl>

struct FlickrElement {
    QString text;
    QMap<QString, QString> attributes;
};

class Flickr : public QObject {
    Q_OBJECT

public:
    using Arguments = QMap<QString, QString>;
    using Elements = QMap<QString, FlickrElement>;

    struct Response {
        int code = 0; // 0: success
        QString message;
        Elements elements;
    };

    // Without a server every request fails.
    Flickr(const QUrl &server, const QString &key, const QString &secret, QObject *parent);

    void setToken(const QString &text) { token = text; }
    // Begins a log-in.
    void getFrob();
    void upload(const QString &fileName, const QString &path);

    QUrl authUrl(const QString &frob, const QString &permission) const;
    QUrl signedUrl(const QString &path, const Arguments &arguments) const;
    // `expected` names the elements to read, each with its attributes, separated by commas.
    static Response checkResponse(const QByteArray &answer, const Arguments &expected);

signals:
    void logged(const QString &userName, const QString &fullName, const QString &token);
    void uploadProgress(int percent);
    void error(int code, const QString &message);
    void uploaded();

private:
    QByteArray signature(const Arguments &arguments) const;
    void call(const QString &method, Arguments arguments, const Arguments &expected);
    void awaitReply(QNetworkReply *reply, const Arguments &expected);
    void handle(const Arguments &expected, const Elements &elements);
    void authorize(const QString &frob);
    void fail();

    QNetworkAccessManager network;
    const QUrl server;
    const QString key, secret;
    QString token;
};
