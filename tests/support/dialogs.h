// Answering a modal dialog that the code under test is about to open.
#pragma once

#include <QApplication>
#include <QTimer>

#include <functional>

namespace testing {

// Acts again and again while a modal dialog of that class is open, until the scope goes.
template <typename Dialog>
void whileShown(QObject *scope, const std::function<void(Dialog *)> &act, int intervalMs = 0)
{
    auto *poll = new QTimer(scope);
    QObject::connect(poll, &QTimer::timeout, scope, [act] {
        if (auto *dialog = qobject_cast<Dialog *>(QApplication::activeModalWidget()))
            act(dialog);
    });
    poll->start(intervalMs);
}

// Acts once, on the next modal dialog of that class, unless the scope goes first.
template <typename Dialog>
void whenShown(QObject *scope, const std::function<void(Dialog *)> &act)
{
    auto *once = new QObject(scope);
    whileShown<Dialog>(once, [=](Dialog *dialog) {
        once->findChild<QTimer *>()->stop();
        act(dialog);
    });
}

} // namespace testing
