// Checks the catalog file for damage, on a thread of its own. Its owner must delete it before the
// catalog closes; that breaks off a running check.
#pragma once

#include <QThread>

class DBCheckProcess : public QThread {
    Q_OBJECT

public:
    using QThread::QThread;
    ~DBCheckProcess() override;

signals:
    // Not emitted for a check that could not be finished.
    void checked(bool isOk, const QString &msg);

protected:
    void run() override;
};

// A check that is yet to be started, when the user wants checks and one is due; otherwise null.
DBCheckProcess *startCatalogCheck(QObject *parent);
