// Edits the FTP profiles and sends files by one of them. The profiles are stored when the dialog goes,
// whichever way it is closed. GUI thread.
#pragma once

#include "core/unsavedwork.h"
#include "tools/share/ftpupload.h"
#include "widgets/diskanswer.h"

#include <QDialog>

#include <memory>

class QListWidgetItem;
class QPushButton;

namespace Ui {
class DlgFtpClass;
}

class DlgFtp : public QDialog {
    Q_OBJECT

public:
    static void execForFiles(QWidget *parent, const PictureSources &pictures);
    // For the profiles alone; false after Cancel.
    static bool execSettings(QWidget *parent);

    ~DlgFtp() override;

private:
    enum State { Idle, Uploading, Interrupted };

    DlgFtp(QWidget *parent, const PictureSources &pictures);
    void loadProfiles();
    void saveProfiles() const;
    FtpProfile profileFromFields() const;
    void onComboChanged(int index);
    void onHostEdited();
    void onSave();
    void acceptSettings();
    void onDel();

    void setState(State state);
    void onOk();
    void onSkip();
    void start(FtpUpload::Existing existing = FtpUpload::Existing::Stops);
    void onUploadFinished();
    void onBack();
    void done(int result) override;
    QListWidgetItem *addLogLine(const QString &text, const QString &icon = QString());
    void markFile(const QString &status, const QString &icon);
    void endFile();
    void endLog();

    std::unique_ptr<Ui::DlgFtpClass> ui;
    QPushButton *const skipButton;
    std::unique_ptr<FtpUpload, LeaveBehind> upload;
    std::unique_ptr<QObject> listener; // takes what the upload tells; what comes later is dropped
    QVector<FtpProfile> profiles;
    FtpProfile target; // of the last upload
    QVector<FtpUpload::File> files;
    int next = 0;                        // the first file that is still to be sent
    QListWidgetItem *fileLine = nullptr; // of the file on its way
    QStringList problems;
    State state = Idle;
    const UnsavedWork unsavedWork{ [this] { return state == Uploading; }, UnsavedWork::Runs };
};
