// Sends files to an FTP server, one after the other, on a thread of its own. It shows nothing. The owner
// lives on the GUI thread; deleting it aborts the upload, which takes a second at most.
#pragma once

#include "tools/share/ftpprofile.h"

#include <QThread>

#include <atomic>

class FtpSession;

class FtpUpload : public QThread {
    Q_OBJECT

public:
    struct File {
        QString path;
        QString remoteName; // may lead into subfolders
        bool isHalfSent = false; // by an upload that broke off: what is there may be overwritten
    };

    // Files of one name that come from several folders get numbers, or the last would replace the others.
    static QVector<File> filesIntoOneFolder(const QStringList &paths);

    FtpUpload(const FtpProfile &profile, const QVector<File> &files, QObject *parent = nullptr);
    ~FtpUpload() override;

    void abort() { aborted = true; }
    // To be asked when it has finished. Files that can't be read are passed over: they are handled, but not sent.
    int handledFiles() const { return handled; }
    bool hasSentAll() const { return sent == files.size(); }
    // The next file may lie on the server in part.
    bool hasBrokenOff() const { return brokenOff; }

signals:
    // "Logged onto ..."
    void stateChanged(const QString &text);
    void fileStarted(int index);
    void transferred(qint64 bytes, qint64 total);
    void fileSent(int index);
    // For the user. After most of them the upload ends.
    void problem(const QString &text);

private:
    void run() override;
    bool enterFolder(FtpSession &session);
    bool send(FtpSession &session, int index);
    bool mayWrite(FtpSession &session, const File &file);

    const FtpProfile profile;
    const QVector<File> files;
    QHash<QString, QSet<QString>> remoteNames; // by folder, as far as the server lists them
    std::atomic<bool> aborted = false;
    std::atomic<bool> brokenOff = false;
    std::atomic<int> handled = 0;
    std::atomic<int> sent = 0;
};
