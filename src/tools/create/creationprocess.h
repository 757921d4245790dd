// The base of the workers that make new pictures out of files. It serves one run: when startJob() is true, the thread
// has ended, and the owner tells the user which files stayed out. Owners hold it with LeaveThread.
#pragma once

#include "widgets/threadprogress.h"

#include <QStringList>

class CreationProcess : public MyProgressThreadBase {
    Q_OBJECT

public:
    // Names what could not be read, written or written over. Shows nothing when all went well.
    void reportFailures(QWidget *parent) const;
    bool isCancelled() const { return cancelled; }

    // Written by run(), read by the owner afterwards.
    QStringList unreadable, unwritten;
    QStringList savedBeside; // each with what its original would have lost

    // With a Cancel button, see threadprogress.h. False when it hangs on a disk and is to be left behind.
    bool runWithProgress(QWidget *parent, const QString &text);

public slots:
    void stopIt() { cancel(); }

protected:
    // The same below a window with that title and the button "Abort".
    bool runModally(QWidget *parent, const QString &title);
};

// "Sheet_####" and 7 give "Sheet_0007"; without a "#" the number stands at the end.
QString numberedName(const QString &nameTemplate, int number);

// The choices of "After finish".
enum AfterFinish { DoNothing, OpenBrowser, OpenFileExplorer };
