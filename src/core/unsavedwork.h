// A member of whatever asks the user before it drops his work, and knows whether it would ask now. When nothing in the
// program would, a logout doesn't wait for it. GUI thread.
#pragma once

#include <QVector>

#include <algorithm>
#include <functional>

class UnsavedWork {
public:
    // What runs can't ask before it ends, so it goes on, and the user is told of it.
    enum Kind { Asks, Runs };
    explicit UnsavedWork(const std::function<bool()> &isThere, Kind kind = Asks)
        : isThere(isThere)
        , kind(kind)
    {
        all.append(this);
    }
    ~UnsavedWork() { all.removeOne(this); }
    Q_DISABLE_COPY_MOVE(UnsavedWork)

    // Anywhere in the program.
    static bool exists()
    {
        return std::any_of(all.cbegin(), all.cend(), [](const UnsavedWork *work) { return work->isThere(); });
    }
    static bool runs()
    {
        return std::any_of(
            all.cbegin(), all.cend(), [](const UnsavedWork *work) { return work->kind == Runs && work->isThere(); });
    }

private:
    inline static QVector<const UnsavedWork *> all;
    const std::function<bool()> isThere;
    const Kind kind;
};
