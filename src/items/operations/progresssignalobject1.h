// Carries a job's progress from its worker to the dialog, and the user's wish to stop back.
// Whoever runs the job owns it.
#pragma once

#include <QObject>

#include <atomic>

class ProgressSignalObject1 : public QObject {
    Q_OBJECT

public:
    explicit ProgressSignalObject1(QObject *parent = nullptr);

    std::atomic<bool> stop{ false };

signals:
    void progressTextChanged(const QString &text);
    void progressValueChanged(int value);
};
