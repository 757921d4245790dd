// Threads that read the user's files behind a window. One that hangs on a disk although the user has cancelled it is
// left behind: its owner holds it with LeaveThread, and touches nothing of its after an answer that is false. GUI
// thread.
#pragma once

#include "widgets/diskanswer.h"

#include <QThread>

class QWidget;

// Told to stop by then, it may still use all that it has.
struct LeaveThread {
    void operator()(QThread *thread) const
    {
        readAside([thread] {
            thread->wait();
            delete thread;
        });
    }
};

// For a thread that has been told to stop.
bool waitForEnd(QThread *thread);

// With a Cancel button, see threadprogress.h.
bool execReaderWithProgress(QThread *thread, QWidget *parent, const QString &text = {});

// As runLongWork() and execThreadWithProgress(), for what changes nothing: a logout doesn't wait for it, as the disk
// may have died.
bool runLongReading(const QString &text, const std::function<void(LongWork &)> &work);
void execLoaderWithProgress(QThread *thread, QWidget *parent, const QString &text = {});
