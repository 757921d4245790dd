// Work that mostly ends at once, but takes minutes with enough files. Nothing is shown at first; when
// it lasts, a modal window tells how far it is and offers to stop it. Called on the GUI thread, which
// handles events while that window is open: look again at whatever they may have changed.
#pragma once

#include <QString>

#include <atomic>
#include <functional>

// For steps that must run on the GUI thread.
void runLongSteps(int count, const std::function<void(int index)> &step);

struct LongWork {
    std::atomic<bool> stop{ false };        // the work looks at it as often as it can
    std::atomic<int> done{ 0 }, count{ 0 }; // without a count the bar only shows that it is busy
};

// Runs the work on a thread of its own; one that is none of the GUI does it itself. False when the user has asked to
// stop it. Until then a logout is refused.
bool runLongWork(const QString &text, const std::function<void(LongWork &)> &work);
