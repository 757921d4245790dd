// Base of the objects that exist once per process. There is no lock: the first use is on the GUI
// thread. Deleting the instance is allowed; the next instance() makes a new one.
#pragma once

template <class T>
class MySingleton {
public:
    static T *instance()
    {
        if (!current)
            current = new T;
        return static_cast<T *>(current);
    }

    // Null as long as nobody has asked for the object.
    static T *existingInstance() { return static_cast<T *>(current); }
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
    static inline MySingleton *current = nullptr;
};
