// Pictures of web pages. Any thread.
#pragma once

#include <QImage>

#include <atomic>

class QUrl;

namespace platform {

// Takes a web browser that works without a window.
bool canDrawWebPages();

// The whole page, laid out for that width. Null when it failed, or `stop` came true.
QImage drawWebPage(const QUrl &address, int width, const std::atomic<bool> &stop);

} // namespace platform
