// While one of these lives, the screen neither goes dark nor locks itself. GUI thread.
#pragma once

#include <QTimer>

#include <functional>

namespace platform {

class ScreenOn {
public:
    ScreenOn();
    ~ScreenOn();
    Q_DISABLE_COPY(ScreenOn)

private:
    std::function<void()> release;
    QTimer stir;
};

} // namespace platform
