// Lets threads work on pictures side by side only as far as there is memory for them.
#pragma once

#include <QMutex>
#include <QWaitCondition>

class MemoryGate {
public:
    explicit MemoryGate(qint64 limit)
        : limit(limit)
    {
    }

    class Pass {
    public:
        // Waits for its turn. A picture that is too large for the limit is worked on alone.
        Pass(MemoryGate &gate, qint64 bytes)
            : gate(gate)
            , bytes(bytes)
        {
            // Who comes later waits behind, or small pictures would keep a large one out for ever.
            const QMutexLocker next(&gate.turn);
            const QMutexLocker lock(&gate.mutex);
            while (gate.used > 0 && gate.used + bytes > gate.limit)
                gate.left.wait(&gate.mutex);
            gate.used += bytes;
        }
        ~Pass()
        {
            const QMutexLocker lock(&gate.mutex);
            gate.used -= bytes;
            gate.left.wakeAll();
        }
        Q_DISABLE_COPY_MOVE(Pass)

    private:
        MemoryGate &gate;
        const qint64 bytes;
    };

private:
    const qint64 limit;
    QMutex turn, mutex;
    QWaitCondition left;
    qint64 used = 0;
};
