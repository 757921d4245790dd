// Answering a modal dialog that the code under test is about to open.
#pragma once

#include <QApplication>
#include <QTimer>

#include <functional>

namespace testing {

// Acts once, on the next modal dialog of that class, unless the scope goes first.
template <typename Dialog>
void whenShown(QObject *scope, const std::function<void(Dialog *)> &act)
{
    auto *poll = new QTimer(scope);
    QObject::connect(poll, &QTimer::timeout, scope, [=] {
        if (auto *dialog = qobject_cast<Dialog *>(QApplication::activeModalWidget())) {
            poll->stop();
            act(dialog);
        }
    });
    poll->start(0);
}

} // namespace testing
