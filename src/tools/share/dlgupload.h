// Sends one picture to a web image host and shows its addresses there. The choices are kept in the settings
// group "WebUpload", passwords and tokens encrypted. GUI thread.
#pragma once

#include "image/picturesource.h"

#include <QDialog>

#include <memory>

class Flickr;
class QTemporaryFile;
class WebUploader;

namespace Ui {
class DlgUploadClass;
}

class DlgUpload : public QDialog {
    Q_OBJECT

public:
    explicit DlgUpload(QWidget *parent);
    ~DlgUpload() override;

    void execFor(const PictureSource &picture);

private:
    void loadChoices();
    void saveChoices() const;
    void offerServices();
    int service() const;
    void onServiceChanged();

    void upload();
    QString fileToSend();
    void cancelUpload();
    void onFinished(const QString &thumbnailLink, const QString &imageLink);
    void setUploading(bool uploading);
    void showProgress(int percent);
    void openLink(const QString &link);

    Flickr *ensureFlickr();
    void onLogged(const QString &userName, const QString &fullName, const QString &token);
    void onError(int code, const QString &message);
    void onUploaded();

    std::unique_ptr<Ui::DlgUploadClass> ui;
    std::shared_ptr<QTemporaryFile> converted; // to be sent in place of the file
    std::unique_ptr<WebUploader> uploader;     // from the start to a success or a Cancel
    Flickr *flickr = nullptr;
    PictureSource picture;
};
