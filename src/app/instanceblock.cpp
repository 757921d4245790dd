#include "app/instanceblock.h"

#include "platform/process.h"

#include <QScopeGuard>

struct InstancesInfo {
    bool hasPrimary;
    quint32 secondaryCount;
    qint64 primaryPid;
    char primaryUser[128];
    quint16 checksum;

    quint16 sum() const { return qChecksum(reinterpret_cast<const char *>(this), offsetof(InstancesInfo, checksum)); }

    void setPrimary(qint64 processId, const QString &user)
    {
        hasPrimary = processId >= 0;
        primaryPid = processId;
        qstrncpy(primaryUser, user.toUtf8().constData(), sizeof primaryUser);
        checksum = sum();
    }
};
static_assert(sizeof(InstancesInfo) == 152, "other processes read it as it is");

InstanceBlock::InstanceBlock(const QString &key)
    : memory(key)
{
}

InstanceBlock::~InstanceBlock()
{
    if (!primary || !memory.lock())
        return;
    info()->setPrimary(-1, {});
    memory.unlock();
}

InstancesInfo *InstanceBlock::info()
{
    return static_cast<InstancesInfo *>(memory.data());
}

bool InstanceBlock::join(const std::function<void()> &onPrimary)
{
    platform::clearStaleSharedMemory(memory.key());
    // The block may go between the two calls, when its last user ends just then.
    for (int attempt = 0; attempt < 3 && !memory.isAttached(); ++attempt) {
        if (!memory.create(sizeof(InstancesInfo)) && memory.error() == QSharedMemory::AlreadyExists)
            memory.attach();
    }
    if (!memory.isAttached() || !memory.lock())
        return false;
    const auto unlock = qScopeGuard([this] { memory.unlock(); });

    // Every writer holds the lock, so a wrong sum means a new block or a writer that died.
    InstancesInfo *shared = info();
    if (shared->checksum != shared->sum())
        *shared = {};
    primary = !shared->hasPrimary || !platform::isProcessRunning(shared->primaryPid);
    if (primary) {
        shared->setPrimary(QCoreApplication::applicationPid(), platform::userName());
        onPrimary();
    } else {
        number = ++shared->secondaryCount;
        shared->checksum = shared->sum();
    }
    return true;
}

qint64 InstanceBlock::primaryPid()
{
    if (!memory.isAttached() || !memory.lock())
        return -1;
    const qint64 processId = info()->primaryPid;
    memory.unlock();
    return processId;
}

QString InstanceBlock::errorText() const
{
    return QString::number(memory.error()) + ' ' + memory.errorString();
}
