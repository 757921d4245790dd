// The settings records belong to the GUI thread, and the settings dialog changes them while jobs run. So a job takes
// a copy of them all along when it starts, and on its threads instance() of a record answers that copy. Debug builds
// stop a thread that asks without one:
//
//     pool.start(withSettings([=] { ... })); // also for other ways to run a function on a thread
//
//     giveSettings(thread); // a QThread with a run() of its own
//     thread->start();
//
// What runs by runLongWork(), askDisk() or execProcessWithProgress() has them already. A job that is started by another
// one works with the settings of that.
#pragma once

#include "core/mysingleton.h"

#include <functional>
#include <memory>
#include <vector>

class JobSettings {
public:
    // Puts a copy of one record in the place of that record, on the calling thread, until the answer goes.
    using Entry = std::function<std::shared_ptr<void>()>;

    JobSettings();

    static bool addRecord(Entry (*copy)());

private:
    friend class JobScope;
    using Records = std::shared_ptr<const std::vector<Entry>>;

    static Records &ofThisThread(); // null outside of jobs

    Records records;
};

// As long as it lives, its thread works with these settings. Each thread has copies of its own, since even reading may
// change how Qt's containers hold their data.
class JobScope {
public:
    explicit JobScope(const JobSettings &settings);
    ~JobScope();
    Q_DISABLE_COPY_MOVE(JobScope)

private:
    const JobSettings::Records former;
    std::vector<std::shared_ptr<void>> copies;
};

template <class Function>
auto withSettings(Function function)
{
    return [settings = JobSettings(), function = std::move(function)](auto &&...arguments) mutable {
        const JobScope scope(settings);
        return function(std::forward<decltype(arguments)>(arguments)...);
    };
}

// For the next run() of a thread class. To be called before start().
void giveSettings(QThread *thread);

// The base of a copyable record that jobs read.
template <class Record>
class SettingsRecord : public MySingleton<Record> {
public:
    static Record *instance()
    {
        Q_UNUSED(isKnown) // a static member that nobody names is never made
        return copyOfJob ? copyOfJob : MySingleton<Record>::instance();
    }

private:
    struct Copy {
        explicit Copy(const Record &source)
            : record(source)
            , former(std::exchange(copyOfJob, &record))
        {
        }
        ~Copy() { copyOfJob = former; }
        Q_DISABLE_COPY_MOVE(Copy)

        Record record;
        Record *const former;
    };

    static JobSettings::Entry copy()
    {
        return [record = *instance()] { return std::make_shared<Copy>(record); };
    }

    static inline thread_local Record *copyOfJob = nullptr;
    static inline const bool isKnown = JobSettings::addRecord(&copy);
};
