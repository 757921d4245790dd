#include "tools/share/smtpaccount.h"

#include "core/settingshelper.h"
#include "tools/share/password.h"

#include <QNetworkProxy>

void SmtpAccount::load(const QString &group)
{
    const SettingsHelper helper(group);
    QSettings &store = helper.settings();
    address = store.value("address").toString();
    server = store.value("server").toString();
    port = store.value("port", 25).toInt();
    auth = store.value("auth").toInt();
    user = store.value("user").toString();
    password = decryptPassword(store.value("password").toString());
    secure = store.value("secure").toBool();
    proxy = store.value("proxy").toInt();
    proxyServer = store.value("proxyServer").toString();
    proxyUser = store.value("proxyUser").toString();
    proxyPassword = decryptPassword(store.value("proxyPassword").toString());
    proxyPort = store.value("proxyPort", 25).toInt();
}

void SmtpAccount::save(const QString &group) const
{
    const SettingsHelper helper(group);
    QSettings &store = helper.settings();
    store.setValue("address", address);
    store.setValue("server", server);
    store.setValue("port", port);
    store.setValue("auth", auth);
    store.setValue("user", user);
    store.setValue("password", encryptPassword(password));
    store.setValue("secure", secure);
    store.setValue("proxy", proxy);
    store.setValue("proxyServer", proxyServer);
    store.setValue("proxyUser", proxyUser);
    store.setValue("proxyPassword", encryptPassword(proxyPassword));
    store.setValue("proxyPort", proxyPort);
}

QNetworkProxy SmtpAccount::networkProxy() const
{
    if (proxy == NoProxy)
        return QNetworkProxy();
    return QNetworkProxy(proxy == Socks5Proxy ? QNetworkProxy::Socks5Proxy : QNetworkProxy::HttpProxy, proxyServer,
        quint16(proxyPort), proxyUser, proxyPassword);
}
