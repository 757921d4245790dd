/*
 * Ends reading from a socket while leaving its sending side open.
 */
#include "platform/connection.h"

#include <sys/socket.h>

void platform::stopReceiving(qintptr socket)
{
    shutdown(int(socket), SHUT_RD);
}
