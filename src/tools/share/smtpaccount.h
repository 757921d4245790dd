// The user's mail server and the way to it. A plain value; the passwords are stored encrypted.
#pragma once

#include <QString>

class QNetworkProxy;

struct SmtpAccount {
    enum Authentication { NoLogin, UserAndPassword };
    enum Proxy { NoProxy, Socks5Proxy, HttpProxy }; // any other value is HTTP too

    void load(const QString &group);
    void save(const QString &group) const;
    QNetworkProxy networkProxy() const;

    QString address;
    QString server;
    int port = 25;
    int auth = NoLogin;
    QString user;
    QString password;
    bool secure = false; // TLS from the first byte; otherwise STARTTLS when the server offers it
    int proxy = NoProxy;
    QString proxyServer;
    QString proxyUser;
    QString proxyPassword;
    int proxyPort = 25;
};
