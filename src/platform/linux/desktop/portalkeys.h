// Hot keys on desktops that hand them out themselves. GUI thread.
#pragma once

#include <QObject>
#include <QVariantMap>

#include <functional>

class QDBusObjectPath;

namespace platform {

extern const char portalKeyEvent[]; // a native event of our own, whose message is the PortalKey that was pressed

// Gives its key back when it goes.
class PortalKey : public QObject {
    Q_OBJECT

public:
    // "CTRL+SHIFT+F9" is what the user is offered.
    PortalKey(const QString &combination, const std::function<void()> &refused);
    ~PortalKey() override;

private slots:
    void onActivated(const QDBusObjectPath &session, const QString &key, qulonglong time, const QVariantMap &options);

private:
    void bind(const QVariant &key, const std::function<void()> &refused);

    QString session;
};

} // namespace platform
