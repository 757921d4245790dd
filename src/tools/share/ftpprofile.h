// The user's FTP servers with what to do before an upload: the settings group "FTP". Plain values; the
// functions belong to the GUI thread. Passwords are stored encrypted.
#pragma once

#include <QStringList>
#include <QVector>

class QSettings;

struct FtpProfile {
    // Fit to be shown and logged: what the user typed may hold a password.
    QString hostName() const;
    // Servers of another kind get no password in the clear.
    bool hasFtpAddress() const;
    // With "ftps://", nothing goes out before the server has shown a valid certificate.
    bool insistsOnTls() const;
    // Whether both send into one folder.
    bool hasSameTarget(const FtpProfile &other) const;

    QString name;
    QString host; // with or without "ftp://" or "ftps://"
    QString user; // empty: anonymous
    QString password;
    int port = 0; // 0: the usual one
    QString directory;
    bool overwrite = false;
    bool passive = false;
    bool resize = false;
    int width = 0;
    int height = 0;
};

// The settings are in the group "FTP".
QVector<FtpProfile> readFtpProfiles(const QSettings &settings);
void writeFtpProfiles(QSettings &settings, const QVector<FtpProfile> &profiles);

QVector<FtpProfile> readFtpProfilesFromSettings();
// Answers the index of the default one, or -1.
int ftpProfileNames(QStringList &names);
