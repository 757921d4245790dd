// One connection to an FTP server. The calls wait; a callback is asked all the while whether to go on.
// For one thread at a time.
#pragma once

#include <QStringList>

#include <functional>

struct FtpProfile;
class LibCurl;
class QIODevice;

class FtpSession {
public:
    enum Result { Done, NoConnection, LoginRefused, Refused, Interrupted };
    // Told the bytes sent so far. False ends the call.
    using Progress = std::function<bool(qint64 bytes)>;

    FtpSession(const FtpProfile &profile, const Progress &progress);
    ~FtpSession();
    FtpSession(const FtpSession &) = delete;
    FtpSession &operator=(const FtpSession &) = delete;

    // Folders begin and end with "/".
    Result logIn();
    Result enter(const QString &folder);
    Result makeFolder(const QString &folder);
    Result list(const QString &folder, QStringList *names);
    // Refused when there is no such file.
    Result findFile(const QString &path);
    // Answers Done only when the server has confirmed the whole file. Missing folders are made.
    Result put(const QString &path, QIODevice *content);

private:
    struct Reply;

    void begin(const QString &path);
    Result perform();

    const LibCurl *const curl;
    void *handle = nullptr;
    const FtpProfile &profile;
    Progress progress;
};
