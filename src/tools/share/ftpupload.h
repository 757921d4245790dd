// Sends files to an FTP server, one after the other, on a thread of its own. It shows nothing. The owner lives on the
// GUI thread and leaves it behind: deleting it aborts the upload, but may wait for a disk.
#pragma once

#include "image/picturesource.h"
#include "tools/share/ftpprofile.h"
#include "tools/share/ftpsession.h"

#include <QThread>

#include <atomic>

class FtpUpload : public QThread {
    Q_OBJECT

public:
    struct File {
        PictureSource picture;
        QString remoteName;  // may lead into subfolders
        bool isOurs = false; // what is there comes from an earlier upload of this file, and may be overwritten
    };
    // What becomes of the upload when the server has a file of that name, which may not be overwritten.
    enum class Existing { Stops, IsSkipped };

    // Files of one name get numbers, or the last would replace the others.
    static void nameApart(QVector<File> &files);

    FtpUpload(const FtpProfile &profile, const QVector<File> &files, Existing existing = Existing::Stops);
    ~FtpUpload() override;

    void abort() { aborted = true; }
    // To be asked when it has finished. Files that can't be read are passed over: they are handled, but not sent.
    int handledFiles() const { return handled; }
    bool hasSentAll() const { return sent == files.size(); }
    // The upload may go on without the next file.
    bool hasStoppedAtFile() const { return stoppedAtFile; }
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
    void makeFolders(FtpSession &session, const QString &path, int from);
    FtpSession::Result findFolder(FtpSession &session);
    FtpSession::Result findFile(FtpSession &session, const QString &path);
    bool send(FtpSession &session, int index);
    void report(const QString &text, const FtpSession &session);

    const FtpProfile profile;
    const QVector<File> files;
    const Existing existing;
    QString folder;                     // on the server, with its last "/"
    QSet<QString> made;                 // folders on the server
    QHash<QString, QStringList> listed; // names by folder, as far as the server tells them
    std::atomic<bool> aborted = false;
    std::atomic<bool> stoppedAtFile = false;
    std::atomic<bool> brokenOff = false;
    std::atomic<int> handled = 0;
    std::atomic<int> sent = 0;
};
