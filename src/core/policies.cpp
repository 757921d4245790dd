/*
 * Answers what policies and preset values prescribe. For the update check the program's own
 * setting is the last resort.
 */
#include "core/policies.h"

#include "core/appsettings.h"
#include "platform/session.h"
#include "platform/trace.h"

#include <QSettings>

bool isDriveAllowed(const QString &path)
{
    if (path.size() < 3 || path[1] != ':')
        return true;
    // A is bit 0, so C gives 1 << 2. The remainder makes case irrelevant: "c" lies 34 behind "A",
    // and 34 % 32 is 2 again.
    const uint driveBit = 1u << (uint(path[0].unicode() - 'A') % 32);
    if (!(uint(platform::policyValue("NoDrives")) & driveBit))
        return true;
    platform::trace("!!! Drive Not supported %s \n", qPrintable(path));
    return false;
}

bool canChangeWallpaper()
{
    return platform::policyValue("NoChangingWallPaper") == 0;
}

int updateCheckFrequency(bool *prescribed)
{
    int frequency = -1;
    // The system's value goes before the user's; -1 stands for none.
    for (QSettings::Scope scope : { QSettings::SystemScope, QSettings::UserScope }) {
        if (frequency == -1)
            frequency = QSettings(scope, "Lumora", "Vistoria").value("checkFreq", -1).toInt();
    }
    if (prescribed)
        *prescribed = frequency != -1;
    return frequency != -1 ? frequency : AppSettings::instance()->settings().value("Start/checkFreq", 2).toInt();
}
