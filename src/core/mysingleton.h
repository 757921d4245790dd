// Base of the objects that exist once per process. They belong to the GUI thread, and a debug build stops any other;
// what jobs read is a SettingsRecord (core/jobsettings.h). Deleting the instance is allowed; the next instance() makes
// a new one.
#pragma once

#include <QCoreApplication>
#include <QThread>

#include <atomic>

inline bool isGuiThread()
{
    return qApp && QThread::currentThread() == qApp->thread();
}

template <class T>
class MySingleton {
public:
    static T *instance()
    {
        Q_ASSERT_X(!qApp || isGuiThread(), "instance", "a job takes its settings along");
        if (!current)
            current = new T;
        return existingInstance();
    }

    // Null as long as nobody has asked for the object.
    static T *existingInstance() { return static_cast<T *>(current.load()); }
    static void destroyInstance() { delete existingInstance(); }

protected:
    MySingleton() = default;
    MySingleton(const MySingleton &) = default;
    MySingleton &operator=(const MySingleton &) = default;
    ~MySingleton()
    {
        if (current == this)
            current = nullptr;
    }

private:
    // Copies that jobs drop compare themselves with it.
    static inline std::atomic<MySingleton *> current = nullptr;
};
