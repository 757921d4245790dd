// A key combination that is seen even while another program has the focus. It stays taken from
// setShortcut() until the object goes, also while it is disabled. GUI thread.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QKeySequence>
#include <QObject>

class QxtGlobalShortcut : public QObject, private QAbstractNativeEventFilter {
    Q_OBJECT
    Q_PROPERTY(bool enabled READ isEnabled WRITE setEnabled)
    Q_PROPERTY(QKeySequence shortcut READ shortcut WRITE setShortcut)

public:
    explicit QxtGlobalShortcut(const QKeySequence &shortcut, QObject *parent = nullptr);
    ~QxtGlobalShortcut() override;

    // Only the first key of the sequence counts. False when the system refuses it.
    bool setShortcut(const QKeySequence &shortcut);
    QKeySequence shortcut() const { return combination; }
    bool isRegistered() const { return registered; }
    bool isEnabled() const { return enabled; }

public slots:
    void setEnabled(bool on = true) { enabled = on; }
    void setDisabled(bool off = true) { enabled = !off; }

signals:
    void activated();
    // On desktops that ask the user, who may want no such key. It is registered until then.
    void refused();

private:
    bool nativeEventFilter(const QByteArray &eventType, void *message, long *result) override;
    void unregister();

    int combination = 0;
    bool registered = false;
    bool enabled = true;
};
