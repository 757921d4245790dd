// What every program does first, and what it knows of its own process.
#pragma once

#include "platform/trace.h"

#include <QCalendar>
#include <QString>

namespace platform {

// Made before main(). Qt 5 hands out its calendar before it is complete, so two threads that both turned the process's
// first date into text would end it.
inline const QCalendar firstCalendar;

// The first line of main(). Afterwards QDir::tempPath() is a folder that only this user can enter,
// so fixed names in it are safe.
void prepareProcess();

// Right after the application object exists: numbers in files keep their decimal point.
void finishPreparation();

QString userName();

// As users call it: "Linux".
QString systemName();

bool isProcessRunning(qint64 processId);

// A shared block outlives a crashed program; call this before QSharedMemory::create.
void clearStaleSharedMemory(const QString &key);

} // namespace platform
