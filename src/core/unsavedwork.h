// A member of whatever asks the user before it drops his work, and knows whether it would ask now. When nothing in the
// program would, a logout doesn't wait for it. GUI thread.
#pragma once

#include <QVector>

#include <algorithm>
#include <functional>

class UnsavedWork {
public:
    explicit UnsavedWork(const std::function<bool()> &isThere)
        : isThere(isThere)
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

private:
    inline static QVector<const UnsavedWork *> all;
    const std::function<bool()> isThere;
};
