/*
 * Interprets the server address that the user typed and keeps the profiles in the settings, one
 * binary record under each of the keys "1", "2" and so on. Reader and writer must agree on the
 * order and types of the fields, and passwords are encrypted only inside the records.
 */
#include "tools/share/ftpprofile.h"

#include "core/recordstream.h"
#include "core/settingshelper.h"
#include "tools/share/password.h"

#include <QUrl>

constexpr qint32 recordVersion = 1;

QString FtpProfile::hostName() const
{
    return QUrl(host.contains("://") ? host : "ftp://" + host).host();
}

bool FtpProfile::hasFtpAddress() const
{
    return !hostName().isEmpty()
        && (!host.contains("://") || host.startsWith("ftp://", Qt::CaseInsensitive) || insistsOnTls());
}

bool FtpProfile::insistsOnTls() const
{
    return host.startsWith("ftps://", Qt::CaseInsensitive);
}

bool FtpProfile::hasSameTarget(const FtpProfile &other) const
{
    return hostName() == other.hostName() && port == other.port && user == other.user && directory == other.directory;
}

static QString keyOf(int index)
{
    return QString::number(index + 1);
}

QVector<FtpProfile> readFtpProfiles(const QSettings &settings)
{
    QVector<FtpProfile> profiles;
    // The first missing number ends the list, whereas a record of another version is only skipped.
    for (int i = 0; settings.contains(keyOf(i)); ++i) {
        RecordStream record(settings.value(keyOf(i)).toByteArray());
        qint32 version = 0;
        record >> version;
        if (version != recordVersion)
            continue;
        FtpProfile profile;
        record >> profile.name >> profile.host >> profile.user >> profile.password >> profile.port >> profile.directory
            >> profile.overwrite >> profile.passive >> profile.resize >> profile.width >> profile.height;
        profile.password = decryptPassword(profile.password);
        profiles.append(profile);
    }
    return profiles;
}

void writeFtpProfiles(QSettings &settings, const QVector<FtpProfile> &profiles)
{
    // Old records go first: if five were stored and three are written, "4" and "5" would otherwise
    // come back. Keys that aren't numbers, such as "default", convert to 0 and stay.
    const QStringList keys = settings.childKeys();
    for (const QString &key : keys) {
        if (key.toInt() > 0)
            settings.remove(key);
    }
    for (int i = 0; i < profiles.size(); ++i) {
        const FtpProfile &profile = profiles[i];
        QByteArray bytes;
        RecordStream record(&bytes);
        record << recordVersion << profile.name << profile.host << profile.user << encryptPassword(profile.password)
               << qint32(profile.port) << profile.directory << profile.overwrite << profile.passive << profile.resize
               << qint32(profile.width) << qint32(profile.height);
        settings.setValue(keyOf(i), bytes);
    }
}

QVector<FtpProfile> readFtpProfilesFromSettings()
{
    return readFtpProfiles(SettingsHelper("FTP").settings());
}

int ftpProfileNames(QStringList &names)
{
    names.clear();
    const SettingsHelper helper("FTP");
    for (const FtpProfile &profile : readFtpProfiles(helper.settings()))
        names.append(profile.name);
    // The default is stored by name; among equal names the first one is found.
    return names.indexOf(helper.settings().value("default").toString());
}
