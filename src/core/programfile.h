// The file that is meant by the stored path of one that comes with the program, as a mask, a colour table or a
// callout: the program may have been moved since, or a script has come from another computer.
#pragma once

#include <QCoreApplication>
#include <QFile>

inline QString programFile(const QString &stored)
{
    const int place = stored.lastIndexOf("/AddOn/");
    const QString own = place < 0 ? QString() : QCoreApplication::applicationDirPath() + stored.mid(place);
    return !own.isEmpty() && QFile::exists(own) ? own : stored;
}
