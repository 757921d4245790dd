// What is left of a picture whose name another one takes. Any thread.
#pragma once

#include <QSet>
#include <QStringList>

class CompanionFinder;

// Perhaps in two versions: the same date taken or the same content.
bool isSamePhoto(const QString &first, const QString &second);

// The sidecars that would now describe the wrong picture: none that also belongs to a file outside `leaving`,
// and none at all when the newcomer is another version of the same photo.
QStringList sidecarsOfReplaced(
    const QString &newcomer, const QString &target, const QSet<QString> &leaving, CompanionFinder &finder);
// They may hold work, so they can be fetched back from the trash.
void discardSidecars(const QStringList &paths);
