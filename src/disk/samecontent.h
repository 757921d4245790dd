// Whether two files hold the same bytes. Any thread.
#pragma once

#include <QString>

#include <atomic>

// False also when one of them can't be read, or when it is told to stop.
bool sameContent(const QString &first, const QString &second, const std::atomic<bool> &stop);
