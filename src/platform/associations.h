// Which program opens which files, for this user alone; nothing here needs special rights.
// The opener belongs to a file type, so "jpg" and "jpeg" always go together.
#pragma once

#include <QStringList>

namespace platform {

// Offers the program for these files without making it their opener. Extensions have no dot.
bool registerApplication(
    const QString &program, const QString &name, const QString &comment, const QStringList &extensions);
bool unregisterApplication();

bool isDefaultFor(const QString &extension);
bool setDefaultFor(const QString &extension);
bool clearDefaultFor(const QString &extension);

// An entry in the file manager's menu of folders. The classes are "Directory", "Directory\Background" and "Drive".
bool hasFolderVerb(const QString &className, const QString &verb);
bool addFolderVerb(const QString &className, const QString &verb, const QString &label, const QString &program);
bool removeFolderVerb(const QString &className, const QString &verb);

// False when the system has no such page.
bool openDefaultAppsPage();

} // namespace platform
