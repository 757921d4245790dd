// The disks, cards and network shares that paths lie on. volumes() touches none of them,
// so it answers at once even when a server has gone.
#pragma once

#include <QObject>
#include <QStringList>
#include <QVector>

namespace platform {

enum class VolumeKind { unknown, removable, fixed, network, optical };

struct Volume {
    QString root, name;
    VolumeKind kind;
};

VolumeKind volumeKind(const QString &path);
bool isUsbVolume(const QString &path);

// The mount point, with its last "/".
QString volumeRoot(const QString &path);

// The path lies on a disk, card or share that is not there just now, so nobody knows whether its files are.
bool isVolumeAbsent(const QString &path);

qint64 freeBytes(const QString &path);

// "/" and what the user sees as a drive.
QVector<Volume> volumes();

// Tells when something is mounted or unmounted. It signals on the thread that made it.
class VolumeWatcher : public QObject {
    Q_OBJECT

public:
    explicit VolumeWatcher(QObject *parent = nullptr);

signals:
    // Once for each volume that came or went.
    void changed(const QString &root);

private:
    void onMountsChanged();

    QStringList roots;
};

} // namespace platform
