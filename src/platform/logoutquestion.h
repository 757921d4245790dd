// What the desktop and the other windows hear when a logout would cost the user something. GUI thread.
#pragma once

#include <QFile>

namespace platform {

// While one of these lives, the desktop's own question before a logout names the program. Only some ask.
class LogoutQuestion {
public:
    LogoutQuestion();
    ~LogoutQuestion();
    // The user has let the program go, and it is named no more, though its pictures stay unsaved until its end: MATE
    // and Cinnamon wait for this. Should it go on, the next one that is made names it again.
    static void withdraw();
    Q_DISABLE_COPY_MOVE(LogoutQuestion)
};

// While one of these lives, this process waits for what the user answers to a logout.
class PendingAnswer {
public:
    PendingAnswer();

    // True when no other process waits for the user. This one counts no longer.
    bool isLast() const;

private:
    QFile file;
};

} // namespace platform
