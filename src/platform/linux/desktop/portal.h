// The desktop's portal, by which programs ask on Wayland for what they can't do there by themselves. The user may be
// asked first, so answers take their time. GUI thread.
#pragma once

#include <QObject>
#include <QVariantMap>

#include <functional>

namespace platform {

// False when the desktop surely doesn't have it. It may be starting yet.
bool mayHavePortal(const QString &interface);
// The same without waiting. Nobody gets the answer once the receiver has gone.
void askForPortal(QObject *receiver, const QString &interface, const std::function<void(bool mayHave)> &take);

// One request. It deletes itself after the answer, and with its parent; then nobody gets the answer any more.
class PortalRequest : public QObject {
    Q_OBJECT

public:
    // Null instead of results when the portal, or the user, refuses.
    using Take = std::function<void(const QVariantMap *results)>;

    // The last argument is the map of options.
    PortalRequest(
        QObject *parent, const QString &interface, const QString &method, QVariantList arguments, const Take &take);

    static QString newToken();

private slots:
    void onResponse(uint response, const QVariantMap &results);

private:
    const Take take;
    bool answered = false;
};

} // namespace platform
