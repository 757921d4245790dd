// Asks how the sheets of frames are to look, and makes one of each film. Serves one command.
#pragma once

#include <QDialog>

#include <memory>

class Bitmap;
class VideoGalleryProcess;

namespace Ui {
class DlgVideoGallery;
}

class DlgVideoGallery : public QDialog {
    Q_OBJECT

public:
    explicit DlgVideoGallery(QWidget *parent);
    ~DlgVideoGallery() override;

    // False when the user cancels.
    bool run(const QStringList &files);

signals:
    void imageCreated(const QString &filename, const Bitmap &bitmap);

private:
    void createSheets(const QStringList &files);

    std::unique_ptr<Ui::DlgVideoGallery> ui;
};
