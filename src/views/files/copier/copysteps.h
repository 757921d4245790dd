// One attempt at one copy request: a chain of steps, each of which finishes it, fails it or passes
// it on. Runs on the copier's worker.
#pragma once

#include "platform/writeas.h"
#include "views/files/copier/qtfilecopier.h"

struct CopyAttempt {
    CopyRequest request;
    QtCopyThread *thread;
    int id;
    bool canceled;
    bool overwrite;
    bool merge;               // a folder into the one that is there
    bool removeFailed;        // an earlier attempt has made the copy
    platform::WriteAs copied; // the source, as that attempt has found it
    QtFileCopier::Error error = QtFileCopier::NoError;
};

// True when the request is over, in whichever way `error` says; false when it needs an answer.
bool runCopySteps(CopyAttempt &attempt);
