// The memory that the running instances of the program share: which of them is the primary.
#pragma once

#include <QSharedMemory>

#include <functional>

struct InstancesInfo;

class InstanceBlock {
public:
    explicit InstanceBlock(const QString &key);
    // A primary gives up its place.
    ~InstanceBlock();

    // Enters this process as the primary when there is none, else as a secondary. `onPrimary` runs
    // while the block is still locked, so no secondary can find a primary that isn't listening yet.
    bool join(const std::function<void()> &onPrimary);

    bool isPrimary() const { return primary; }
    quint32 instanceNumber() const { return number; } // 0 in the primary
    qint64 primaryPid();
    QString errorText() const;

private:
    InstancesInfo *info();

    QSharedMemory memory;
    bool primary = false;
    quint32 number = 0;
};
