// Where the results of a batch run go when they don't stay in a folder: into a ZIP file, a mail, or to
// an FTP server. Until then they are in a temporary folder, which is removed only when all have been
// handed over. Serves one run. GUI thread.
#pragma once

#include <QCoreApplication>
#include <QTemporaryDir>

#include <functional>

class QWidget;

class ConvertDelivery {
    Q_DECLARE_TR_FUNCTIONS(DlgConvert)

public:
    enum Kind { Folder = 0, Email = 1, Zip = 2, Ftp = 3 };
    using Log = std::function<void(const QString &line)>;

    // The target is the recipient, the ZIP file or the name of the FTP profile.
    ConvertDelivery(Kind kind, const QString &target);

    // For the results, with its last "/"; empty when it could not be made.
    QString folder() const;
    // May ask the user. Writes into the log what was done, or where the results have stayed.
    bool deliver(QWidget *parent, const Log &log);
    // Which may do nothing with the mail, so the originals are still the only copies.
    bool isLeftToMailProgram() const { return leftToMailProgram; }
    // Also those that have not been delivered.
    void dropResults() { results.setAutoRemove(true); }
    // With its last "/", when a ZIP file was written.
    QString archiveFolder() const { return packedFolder; }

private:
    QStringList resultFiles() const;
    bool sendMail(QWidget *parent);
    bool pack(QWidget *parent, const Log &log);
    bool upload(QWidget *parent, const Log &log);

    const Kind kind;
    const QString target;
    QTemporaryDir results;
    QString packedFolder;
    bool leftToMailProgram = false;
};
