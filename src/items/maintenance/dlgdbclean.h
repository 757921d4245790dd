// Asks what the catalog's maintenance is to do, and remembers the answer. GUI thread.
#pragma once

#include <QCoreApplication>

class QWidget;

struct DBCleanOptions {
    bool optimize = false;
    bool thumb = false;
    bool emptyFolder = false;
    bool files = false;
    bool orphanedFolder = false;
    bool orphanedFile = false;
};

class DlgDBClean {
    Q_DECLARE_TR_FUNCTIONS(DlgDBClean)

public:
    // False when the user cancels.
    static bool exec(QWidget *parent, DBCleanOptions &options);
};
