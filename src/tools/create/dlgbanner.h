// The dialog for banners, with a preview of the first file. GUI thread; serves one command.
#pragma once

#include "tools/create/bannerprocess.h"

#include <QDialog>
#include <QTimer>

#include <memory>

namespace Ui {
class DlgBanner;
}

class DlgBanner : public QDialog {
    Q_OBJECT

public:
    explicit DlgBanner(QWidget *parent);
    ~DlgBanner() override;

    // See runBannerDialog().
    bool run(const PictureSources &pictures);

private:
    void addShortcuts();
    void changeFontSize(int points);
    void changeBannerSize(int percent);
    void showPicture(const PictureSource &picture);
    BannerProcess::Params params() const;
    void onUpdate();
    void updateImage();

    std::unique_ptr<Ui::DlgBanner> ui;
    QImage source;
    bool fitFont = true; // until the user chooses a font
    QTimer previewTimer;
};

// True when files may have been written.
bool runBannerDialog(DlgBanner *dialog, const PictureSources &pictures);
