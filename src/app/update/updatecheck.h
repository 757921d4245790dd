// The user's side of the update check: when it runs, and what is shown. A child of the main window.
#pragma once

#include <QObject>

class Updater;

class UpdateCheck : public QObject {
    Q_OBJECT

public:
    explicit UpdateCheck(QWidget *window);

    // Says nothing unless there is a new version.
    void checkIfDue();
    void checkNow();
    // Nothing for an empty version.
    void showUpdate(const QString &version, const QStringList &changelog);

private:
    Updater *start();

    QWidget *const window;
};
