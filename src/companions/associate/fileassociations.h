// The program as the opener of image files, one extension at a time.
#pragma once

#include <QStringList>

// The name of the group whose extensions mean one kind of file ("jpeg" gives "jpg"); empty without one.
QString groupOfExtension(const QString &extension);

bool isExtensionAssociated(const QString &extension);
bool registerApplication(const QString &program);
bool registerExtension(const QString &extension);
bool unregisterExtension(const QString &extension);
// Withdraws the program from these files, and from the system.
bool unregisterAssociations(const QStringList &extensions);
