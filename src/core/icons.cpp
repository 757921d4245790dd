#include "core/icons.h"

#include <QIconEngine>
#include <QPixmapCache>
#include <QResource>

static const char resourceFolder[] = ":/lumora/Resources/";
static QString registeredSet;

namespace {

// The style's own disabled look leaves white lines white, which on a dark window is no difference at all.
QPixmap faded(const QPixmap &picture)
{
    constexpr int opacityPercent = 38;
    QImage image = picture.toImage().convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto *row = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (QRgb *pixel = row; pixel < row + image.width(); ++pixel) {
            const int grey = qGray(*pixel);
            *pixel = qRgba(grey, grey, grey, qAlpha(*pixel) * opacityPercent / 100);
        }
    }
    return QPixmap::fromImage(image);
}

class NamedIconEngine : public QIconEngine {
public:
    explicit NamedIconEngine(const QString &fileName)
        : fileName(fileName)
    {
    }

    QIconEngine *clone() const override { return new NamedIconEngine(*this); }

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        const QPixmap picture = pixmap(rect.size() * painter->device()->devicePixelRatioF(), mode, state);
        painter->drawPixmap(rect, picture);
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        // The size is in device pixels already; QIcon would multiply it by the screen's ratio again.
        const bool disabled = mode == QIcon::Disabled;
        QPixmap picture = loaded().pixmap(size / qApp->devicePixelRatio(), disabled ? QIcon::Normal : mode, state);
        picture.setDevicePixelRatio(1);
        return disabled ? faded(picture) : picture;
    }

    QSize actualSize(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        return pixmap(size, mode, state).size();
    }

private:
    const QIcon &loaded()
    {
        if (loadedFrom == registeredSet && !icon.isNull())
            return icon;
        loadedFrom = registeredSet;
        icon = QIcon("ICONS:" + fileName);
        // A picture of the user's own icon set stands for all sizes.
        if (!QFileInfo("ICONS:" + fileName).filePath().startsWith(':'))
            return icon;
        for (const char *variant : { "small/", "large/" }) {
            if (const QString path = resourceFolder + (variant + fileName); QFile::exists(path))
                icon.addFile(path);
        }
        return icon;
    }

    QString fileName, loadedFrom;
    QIcon icon;
};

} // namespace

void useIconTheme(bool dark)
{
    const QString set = QCoreApplication::applicationDirPath() + (dark ? "/UI/icons-dark.rcc" : "/UI/icons-light.rcc");
    if (set == registeredSet)
        return;
    if (!registeredSet.isEmpty()) {
        QResource::unregisterResource(registeredSet);
        QPixmapCache::clear();
    }
    QResource::registerResource(set);
    registeredSet = set;
}

QIcon namedIcon(const QString &fileName)
{
    return !fileName.isEmpty() && QFile::exists("ICONS:" + fileName) ? QIcon(new NamedIconEngine(fileName)) : QIcon();
}

static void registerFirstIcons()
{
    QDir::addSearchPath("ICONS", resourceFolder);
    useIconTheme(false);
}

Q_COREAPP_STARTUP_FUNCTION(registerFirstIcons)
