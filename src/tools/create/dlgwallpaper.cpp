/*
 * Composes a picture of the whole desktop from one source, for the preview as well as for the file
 * handed to the system. runForPicture() loads the source, shows the dialog and, once accepted,
 * writes the composed picture as a BMP and sets it. A change of position, colour or preview size
 * composes the preview anew. Both go through compose() and differ only in the canvas: the primary
 * screen for the preview, the whole virtual desktop for the file.
 */
#include "tools/create/dlgwallpaper.h"
#include "ui_dlgwallpaper.h"

#include "core/appsettings.h"
#include "core/filenames.h"
#include "core/policies.h"
#include "core/settingshelper.h"
#include "image/drawings.h"
#include "image/pictureload.h"
#include "items/templates/templateengine.h"
#include "platform/wallpaper.h"
#include "platform/wholefile.h"
#include "widgets/notice.h"

#include <QEvent>
#include <QMessageBox>
#include <QPainter>
#include <QPointer>
#include <QScreen>

// The result has the size of the canvas and no transparency, so the background shows through clear
// parts of the source. A null source gives the plain background.
QImage composeWallpaper(const QImage &source, const QSize &canvas, WallpaperPosition position, const QColor &background)
{
    QImage desktop(canvas, QImage::Format_RGB32);
    desktop.fill(background);
    if (desktop.isNull() || source.isNull())
        return desktop;
    // Negative when the picture is larger than the canvas, which then cuts both sides alike: a
    // width of 2520 on 1920 starts at -300.
    const auto offset = [&](const QSize &size) {
        return QPoint((canvas.width() - size.width()) / 2, (canvas.height() - size.height()) / 2);
    };
    QPainter painter(&desktop);
    painter.setRenderHint(QPainter::Antialiasing);
    switch (position) {
    case WallpaperPosition::Center:
        painter.drawImage(offset(source.size()), source);
        break;
    case WallpaperPosition::Tile:
    case WallpaperPosition::TileFromCenter: {
        QPoint start;
        if (position == WallpaperPosition::TileFromCenter) {
            // Puts the middle of one tile on the middle of the canvas, then steps back by whole
            // tiles until the start is not above 0. With a side of 1920 and a tile of 500 it is
            // 960 - 1000 - 250 = -290, so tiles begin at -290, 210, 710, 1210 and 1710, and the
            // one at 710 has its middle at 960.
            const auto first
                = [](int side, int tile) { return side / 2 - (side / 2 + tile - 1) / tile * tile - tile / 2; };
            start = { first(canvas.width(), source.width()), first(canvas.height(), source.height()) };
        }
        // The check for a null source above keeps both steps above 0, without which the loops
        // would not end.
        for (int y = start.y(); y < canvas.height(); y += source.height()) {
            for (int x = start.x(); x < canvas.width(); x += source.width())
                painter.drawImage(x, y, source);
        }
        break;
    }
    // For 4000x3000 on 1920x1080, Fit gives 1440x1080 with bands of 240 in the background colour
    // at both sides. Fill gives 1920x1440 and loses 180 rows at the top and at the bottom.
    default: {
        const Qt::AspectRatioMode mode = position == WallpaperPosition::Stretch ? Qt::IgnoreAspectRatio
            : position == WallpaperPosition::Fit                                ? Qt::KeepAspectRatio
                                                                                : Qt::KeepAspectRatioByExpanding;
        const QImage scaled = source.scaled(canvas, mode, Qt::SmoothTransformation);
        painter.drawImage(offset(scaled.size()), scaled);
    }
    }
    return desktop;
}

void WallpaperWidget::setPixmap(const QPixmap &desktop)
{
    pixmap = desktop;
    update();
}

void WallpaperWidget::paintEvent(QPaintEvent *)
{
    if (pixmap.isNull())
        return;
    QRect shown(QPoint(), pixmap.size().scaled(size(), Qt::KeepAspectRatio));
    shown.moveCenter(rect().center());
    // Scaled to device pixels, so that the preview stays sharp on a dense screen: 400x225 at a
    // ratio of 2 becomes 800x450.
    const QSize pixels = shown.size() * devicePixelRatioF();
    QPainter(this).drawPixmap(shown, pixmap.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

DlgWallpaper::DlgWallpaper(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgWallpaper>())
{
    ui->setupUi(this);
    connect(ui->cbPosition, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgWallpaper::updatePreview);
    connect(ui->cpBackColor, &MyColorButton::colorChanged, this, &DlgWallpaper::updatePreview);
}

DlgWallpaper::~DlgWallpaper() = default;

// Watches the preview widget. The event is only observed and passed on, so the widget still
// handles its own resizing.
bool DlgWallpaper::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        updatePreview();
    return QDialog::eventFilter(watched, event);
}

static QSize inPixels(const QSize &desktop)
{
    return desktop * QGuiApplication::primaryScreen()->devicePixelRatio();
}

// The combo box must list the positions in the order of the enum, and the scaling ones must stay
// last, from Stretch on. Only these use the sharper drawing; centring and tiling need the source
// in its own size.
QImage DlgWallpaper::compose(const QSize &desktop) const
{
    const auto position = WallpaperPosition(qMax(ui->cbPosition->currentIndex(), 0));
    const bool isScaled = position >= WallpaperPosition::Stretch;
    return composeWallpaper(
        isScaled && !drawing.isNull() ? drawing : source, inPixels(desktop), position, ui->cpBackColor->currentColor());
}

void DlgWallpaper::updatePreview()
{
    if (!source.isNull())
        ui->lPreview->setPixmap(QPixmap::fromImage(compose(QGuiApplication::primaryScreen()->size())));
}

// The old wallpaper stays until the new one is whole.
static bool setDesktopWallpaper(const QImage &desktop)
{
    const QString folder = QDir::fromNativeSeparators(AppSettings::instance()->userDataFolder());
    const QString name = expandNameTemplate(AppSettings::instance()->wallpaperNameTemplate);
    const QString path = numberedFileName(folder, name, "bmp");
    QDir().mkpath(folder);
    platform::WholeFile file(path, platform::WriteAs::newFile());
    // Each step runs only if the one before it succeeded, so an incomplete picture is not
    // committed.
    if (!file.open(QIODevice::WriteOnly) || !desktop.save(&file, "BMP") || !file.commit())
        return false;
    // A file that the system did not accept is removed again, or it would stay in the folder
    // without use.
    const bool shown = platform::setWallpaper(path);
    if (!shown)
        QFile::remove(path);
    return shown;
}

void DlgWallpaper::runForPicture(const PictureSource &picture)
{
    if (!canChangeWallpaper())
        return;
    const QPointer<DlgWallpaper> alive = this;
    PictureUse onDesktop;
    onDesktop.squarePixels = true;
    const QImage whole = askForPicture(picture, onDesktop).toImage();
    // A drawing is loaded a second time at the size of the whole desktop, since enlarging the
    // first image would blur it. Other pictures leave the second image null.
    onDesktop.box = inPixels(QGuiApplication::primaryScreen()->virtualSize());
    onDesktop.fillsBox = true;
    const QImage drawn
        = alive && !whole.isNull() && isDrawing(picture.path) ? askForPicture(picture, onDesktop).toImage() : QImage();
    // The dialog may have gone while the pictures were loaded, so the members are set only after
    // this check.
    if (!alive || whole.isNull())
        return;
    source = whole;
    drawing = drawn;
    ui->lPreview->installEventFilter(this);
    SettingsHelper helper("Rotate"); // shared with the dialog that turns pictures
    helper.addPair({ ui->cpBackColor, "bcolor", QColor(Qt::black) });
    helper.addPair({ ui->cbPosition, "pos", int(WallpaperPosition::Fill) });
    restoreDialogState(helper, this);

    const bool accepted = exec() == Accepted;
    if (!alive)
        return;
    saveDialogState(helper);
    if (accepted && !setDesktopWallpaper(compose(QGuiApplication::primaryScreen()->virtualSize())))
        showMessage(parentWidget(), tr("Error"), tr("An error occurred during saving!"), QMessageBox::Critical);
}

#include "moc_dlgwallpaper.cpp"
