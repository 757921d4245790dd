// One session with the user's mail program. GUI thread.
#pragma once

#include "platform/mail.h"

class MapiMail {
public:
    MapiMail();
    ~MapiMail();
    Q_DISABLE_COPY_MOVE(MapiMail)

    // False when there is no mail program; nothing else works then.
    bool isLoaded() const { return loaded; }
    bool logon();
    // False when no session was open.
    bool logoff();
    // Shows the message for sending. False when the mail program could not be started.
    bool send(const platform::MailRequest &message);

private:
    const bool loaded;
    bool sessionOpen = false;
};
