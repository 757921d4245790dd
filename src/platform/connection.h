// Network connections that other libraries have opened.
#pragma once

#include <QtGlobal>

namespace platform {

// Whoever waits for the other side finds the connection at its end. What is still written is sent.
void stopReceiving(qintptr socket);

} // namespace platform
