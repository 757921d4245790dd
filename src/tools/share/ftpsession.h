// One connection to an FTP server. The calls wait; a callback is asked all the while whether to go on.
// For one thread at a time.
//
// The connection is encrypted where the server offers that. A server that can't do it, or not for the files, is served
// all the same, unless the profile insists.
#pragma once

#include <QCoreApplication>

#include <functional>

struct FtpProfile;
class LibCurl;
class QIODevice;

class FtpSession {
    Q_DECLARE_TR_FUNCTIONS(FtpSession)

public:
    enum Result { Done, NoConnection, LoginRefused, Refused, Interrupted };
    // Told the bytes of the file that are sent, and all of them. False ends the call.
    using Progress = std::function<bool(qint64 sent, qint64 total)>;

    FtpSession(const FtpProfile &profile, const Progress &progress);
    // Doesn't wait for the server.
    ~FtpSession();
    FtpSession(const FtpSession &) = delete;
    FtpSession &operator=(const FtpSession &) = delete;

    Result logIn();
    // Where the log-in has led to.
    QString homeFolder() const { return home; }
    // Folders begin and end with "/".
    Result enter(const QString &folder);
    void makeFolder(const QString &folder);
    Result list(const QString &folder, QStringList *names);
    // Refused when there is no such file. The size is -1 when the server doesn't tell it.
    Result findFile(const QString &path, qint64 *size = nullptr);
    // Answers Done only when the server has confirmed the whole file.
    Result put(const QString &path, QIODevice *content);

    // Why the last call has failed, for the user: the server's own words, if it has said any.
    QString reason() const { return failure; }

private:
    Result request(const QString &path, const std::function<void()> &prepare);
    void setOptions(const QString &path);
    bool isAboutTls(int code) const;
    bool tryOtherProtection(int code);
    bool connectAnew();
    QString reasonOf(int code) const;
    void hangUp();

    const LibCurl *const curl;
    void *handle = nullptr;
    const FtpProfile &profile;
    Progress progress;
    bool passive;
    bool beginsWithTls;
    int protection; // a row of the table of protections
    bool loggedIn = false;
    QString home = "/";
    QByteArray lastReply;
    QString failure;
};
