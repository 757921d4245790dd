// Makes a picture the desktop's wallpaper. The program composes the whole desktop picture itself, so that every
// desktop shows what the preview did. GUI thread; serves one command.
#pragma once

#include <QDialog>
#include <QImage>
#include <QPixmap>

#include <memory>

class SelectionSource;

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

    void runForImage(const QImage &image);

    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QImage compose(const QSize &desktop) const;
    void updatePreview();

    std::unique_ptr<Ui::DlgWallpaper> ui;
    QImage source;
};

// For the first selected file. False when the dialog did not run.
bool runWallpaperDialog(DlgWallpaper *dialog, const SelectionSource &files);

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
