// Writes and reads what is stored or dragged. Each Qt has its own form for colours, variants and others, so a record
// must not be in that of the Qt that happens to run. Give lengths as qint32: size() doesn't have as many bytes
// everywhere.
#pragma once

#include <QDataStream>

class RecordStream : public QDataStream {
public:
    explicit RecordStream(const QByteArray &record)
        : QDataStream(record)
    {
        setVersion(Qt_5_15);
    }

    explicit RecordStream(QByteArray *record)
        : QDataStream(record, QIODevice::WriteOnly)
    {
        setVersion(Qt_5_15);
    }
};
