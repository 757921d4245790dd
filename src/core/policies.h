// What an administrator can prescribe outside the program's own settings.
#pragma once

#include <QString>

bool isDriveAllowed(const QString &path);
bool canChangeWallpaper();

// 0 never, 1 daily, 2 weekly, 3 monthly.
int updateCheckFrequency(bool *prescribed = nullptr);
