#include "tools/share/mapimail.h"

#include "platform/trace.h"

#include <utility>

MapiMail::MapiMail()
    : loaded(platform::mailClientAvailable())
{
    if (!loaded)
        platform::trace("MAIL : Mapi is not installed on this computer\n");
}

MapiMail::~MapiMail()
{
    logoff();
}

// The mail program keeps its own accounts and asks for nothing.
bool MapiMail::logon()
{
    sessionOpen = loaded;
    return sessionOpen;
}

bool MapiMail::logoff()
{
    return std::exchange(sessionOpen, false);
}

bool MapiMail::send(const platform::MailRequest &message)
{
    const bool sent = loaded && platform::composeMail(message);
    if (!sent)
        platform::trace("MAIL : Failed to send mail message\n");
    return sent;
}
