// What a job is about to change, on the disk while it runs. When the program is killed meanwhile, the next start finds
// it. Any thread.
#pragma once

#include <QLockFile>
#include <QString>

#include <memory>
#include <vector>

class JobJournal {
public:
    // The kind begins the file's name.
    explicit JobJournal(const QString &kind);
    ~JobJournal(); // the job is done, or waits for the next start
    Q_DISABLE_COPY(JobJournal)

    // A full disk keeps nobody from working, but an old list must not be taken for the present one.
    void write(const QByteArray &content);
    QByteArray content() const;
    // While a part of the job can't be done, or nobody has taken it over.
    void leaveForNextStart(bool leave) { stays = leave; }

    // The journals of instances that have gone
    static std::vector<std::unique_ptr<JobJournal>> leftBehind(const QString &kind);

private:
    JobJournal() = default;

    QString path;
    std::unique_ptr<QLockFile> lock;
    bool stays = false;
};
