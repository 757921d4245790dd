#include "core/jobsettings.h"

static std::vector<JobSettings::Entry (*)()> &knownRecords()
{
    static std::vector<JobSettings::Entry (*)()> records;
    return records;
}

bool JobSettings::addRecord(Entry (*copy)())
{
    knownRecords().push_back(copy);
    return true;
}

JobSettings::Records &JobSettings::ofThisThread()
{
    static thread_local Records records;
    return records;
}

JobSettings::JobSettings()
    : records(ofThisThread())
{
    if (records)
        return;
    std::vector<Entry> entries;
    for (const auto copy : knownRecords())
        entries.push_back(copy());
    records = std::make_shared<const std::vector<Entry>>(std::move(entries));
}

JobScope::JobScope(const JobSettings &settings)
    : former(JobSettings::ofThisThread())
{
    // A job's steps may be many and small.
    if (former == settings.records)
        return;
    for (const JobSettings::Entry &entry : *settings.records)
        copies.push_back(entry());
    JobSettings::ofThisThread() = settings.records;
}

JobScope::~JobScope()
{
    JobSettings::ofThisThread() = former;
}

void giveSettings(QThread *thread)
{
    const auto connection = std::make_shared<QMetaObject::Connection>();
    // The signal comes from the new thread, just before run().
    const auto enter = [settings = JobSettings(), connection] {
        static thread_local const JobScope scope(settings); // each run has a thread of its own
        // The next run gets its own. This function goes with the connection, so nothing may follow.
        const QMetaObject::Connection ended = *connection;
        QObject::disconnect(ended);
    };
    *connection = QObject::connect(thread, &QThread::started, thread, enter, Qt::DirectConnection);
}
