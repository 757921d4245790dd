// One full-resolution decode for the viewer, on a thread of its own. Everybody who wants the same
// file while it is under way gets the same decode: the read-ahead, the viewer's request, and the
// start of the program. It is cancelled when the last SharedDecode lets go of it, without waiting.
// A small value for any thread; but only workers may ask for a decode or wait for it.
#pragma once

#include "image/bitmap.h"

#include <atomic>

class SharedDecode {
public:
    SharedDecode() = default;

    // Joins the decode of this file, or begins one.
    static SharedDecode of(const QString &path);
    // Then a reduced preview would only delay the picture.
    static bool isUnderWay(const QString &path);

    // For the file on the command line. Needs the library and the settings, but neither a window
    // nor the application object. The decode is kept until of() is called, for whichever file.
    static void startEarly(const QString &path);
    // Gives it up if nobody has asked for it.
    static void dropEarly();

    bool isNull() const { return !interest; }
    bool isFinished() const;
    // The load's status, or "aborted" once `stop` is set; call wakeWaiters() after setting it.
    int wait(Bitmap &bitmap, ZovFileInfo &info, const std::atomic<bool> *stop = nullptr) const;
    static void wakeWaiters();
    // What the reader says about its failure, or nothing.
    QString message() const;

    struct Interest;

private:
    static SharedDecode join(const QString &path);

    std::shared_ptr<Interest> interest;
};
