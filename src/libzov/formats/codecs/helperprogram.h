// Runs another program for one load or save, on the calling thread and without a shell. The program
// works in a private folder that goes with this object, and is killed then at the latest.
#pragma once

#include <QDeadlineTimer>
#include <QProcess>
#include <QTemporaryDir>

#include <functional>

class ZovHelperProgram {
public:
    // `stopped` answers a status when the caller has lost interest.
    explicit ZovHelperProgram(std::function<int()> stopped);
    ~ZovHelperProgram();

    // Empty when the folder could not be made.
    QString pathOf(const QString &name) const;
    void setVariable(const QString &name, const QString &value);
    // Ends the run before. These answer a status.
    int start(const QString &program, const QStringList &arguments, QDeadlineTimer timeLimit);
    // ZOV_READ_ERROR when the output ends first.
    int read(void *target, size_t size);
    int readLine(QByteArray *line);
    int finish();

private:
    int checkLimits() const;
    void kill();

    const std::function<int()> callerStatus;
    QTemporaryDir folder;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    QProcess process;
    QDeadlineTimer deadline;
};
