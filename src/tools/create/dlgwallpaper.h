// Makes a picture the desktop's wallpaper. The program composes the whole desktop picture itself, so that every
// desktop shows what the preview did. GUI thread; serves one command.
#pragma once

#include "image/picturesource.h"

#include <QDialog>
#include <QImage>
#include <QPixmap>

#include <memory>

namespace Ui {
class DlgWallpaper;
}

enum class WallpaperPosition { Center, Tile, TileFromCenter, Stretch, Fit, Fill };

QImage composeWallpaper(
    const QImage &source, const QSize &canvas, WallpaperPosition position, const QColor &background);

class DlgWallpaper : public QDialog {
    Q_OBJECT

public:
    explicit DlgWallpaper(QWidget *parent);
    ~DlgWallpaper() override;

    void runForPicture(const PictureSource &picture);

    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QImage compose(const QSize &desktop) const;
    void updatePreview();

    std::unique_ptr<Ui::DlgWallpaper> ui;
    QImage source;
    QImage drawing; // the same, as sharp as the desktop; null for what has pixels of its own
};

class WallpaperWidget : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

    void setPixmap(const QPixmap &desktop);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QPixmap pixmap;
};
