// Drives the ExifTool program, which is started at the first command and then stays open.
// A driver belongs to the thread that made it, and a command blocks that thread.
#pragma once

#include <QByteArrayList>
#include <QObject>
#include <QStringList>

class QDateTime;
class QProcess;

class ExifTool : public QObject {
public:
    explicit ExifTool(QObject *parent = nullptr);
    ~ExifTool() override;

    // The driver of the calling thread. It ends with the thread, or earlier by release().
    static ExifTool *instance();
    static void release();

    // Whether the program is there; starts nothing.
    static bool isInstalled();
    bool isAvailable();

    // Whether the last command ran to its end with status 0. Everybody who writes must ask.
    bool succeeded() const { return lastStatus == 0; }
    // What the last command wrote to standard error.
    QByteArray errorOutput() const { return lastErrors; }

    // Replies are the command's standard output; they are empty when it could not be run. A large file takes its time.
    QByteArray execute(const QByteArrayList &command, qint64 fileSize = 0);
    QByteArray run(const QString &path, const QByteArrayList &command);
    // For a command that changes the file.
    static QByteArray runArgs(const QString &path, const QStringList &arguments);

    QString tagValue(const QString &path, const QString &tag);
    static QByteArray readAllTags(const QString &path, bool iptcUtf8);
    // The angles are texts such as N48°51'23.80" or 48°51'23.80"N. NaN leaves the altitude as it is.
    QByteArray writeGps(
        const QString &path, const QString &latitude, const QString &longitude, double altitude, bool keepBackup);
    QByteArray writeTags(const QString &path, const QStringList &assignments, bool keepBackup, bool escapeEntities);
    // An invalid date is left as it is in the file.
    QByteArray writeDates(const QString &path, const QDateTime &dateTaken, const QDateTime &dateDigitized,
        const QDateTime &dateModified, bool keepBackup, bool force);
    // All dates that tell when a MOV, MP4 or 3GP film was taken. Those that were never set stay so. False on failure.
    bool moveFilmDates(const QString &path, const QDateTime &from, const QDateTime &to, bool keepBackup);

private:
    QByteArray rewrite(const QString &path, const QByteArrayList &command);
    bool readReply(const QByteArray &number, qint64 timeout, QByteArray &reply);

    QProcess *process = nullptr;
    int lastStatus = -1;
    QByteArray lastErrors;
};
