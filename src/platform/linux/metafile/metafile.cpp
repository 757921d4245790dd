// The module that reads and plays metafiles.
#include "platform/linux/metafile/canvas.h"
#include "platform/linux/metafile/entrypoints.h"

#include <QGuiApplication>
#include <QImage>
#include <QScreen>

using namespace platform;

namespace {

class Drawing : public Metafile {
public:
    MetafileHeader header() const override { return description; }
    bool draw(uchar *pixels, const QSize &size) const override;

    // An enhanced file is kept whole, since its header is a record that the player passes over. A
    // plain one is kept without its headers.
    QByteArray records;
    MetafileHeader description;
    bool isEnhanced = false;
    QRect placeableBox;
};

} // namespace

void describeScreen(MetafileHeader *description)
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    const bool isKnown = screen && !screen->size().isEmpty() && !screen->physicalSize().toSize().isEmpty();
    // Size and millimetres are replaced together, never one alone. The stand-by pair agrees with
    // the 96 dots of dotsPerInchOfScreen: 508 mm are 20 inches, and 1920 / 20 = 96.
    const QSize millimetres = isKnown ? screen->physicalSize().toSize() : QSize(508, 286);
    *description = { QRect(QPoint(), millimetres * 100), isKnown ? screen->size() : QSize(1920, 1080), millimetres };
}

int dotsPerInchOfScreen()
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    return screen ? qRound(screen->logicalDotsPerInchX()) : 96;
}

Metafile *openEnhancedMetafile(const QByteArray &data)
{
    constexpr qint32 signature = 0x464D4520;
    constexpr int headerSize = 88;
    // Keeps each edge within 2^29 of zero, so that the width and height, at most 2^30, still fit
    // into an int after toRect.
    constexpr qreal farthest = 1 << 29;
    MetafileRecord in(data);
    if (data.size() < headerSize || in.i32() != 1)
        return nullptr;
    const QRectF frame = in.at(24).rect32().normalized();
    if (in.i32() != signature || !QRectF(-farthest, -farthest, 2 * farthest, 2 * farthest).contains(frame))
        return nullptr;
    auto file = std::make_unique<Drawing>();
    file->records = data;
    file->isEnhanced = true;
    in.at(72);
    const QSize pixels{ in.i32(), in.i32() }, millimetres{ in.i32(), in.i32() };
    describeScreen(&file->description);
    // The file's own device replaces the screen only if both its sizes are usable, so pixels and
    // millimetres describe the same device.
    if (!pixels.isEmpty() && !millimetres.isEmpty()) {
        file->description.devicePixels = pixels;
        file->description.deviceMillimetres = millimetres;
    }
    file->description.frame = frame.toRect();
    return file.release();
}

Metafile *openPlainMetafile(const QByteArray &data, const QSize &extent)
{
    constexpr int placeableHeaderSize = 22, headerWords = 9;
    auto file = std::make_unique<Drawing>();
    file->records = data;
    QSize size = extent;
    if (MetafileRecord in(data); quint32(in.i32()) == 0x9AC6CDD7) {
        const QPointF corner = in.at(6).point16();
        const QRect box = file->placeableBox = QRectF(corner, in.point16()).toRect();
        // Turns the box into hundredths of a millimetre, 2540 to the inch: 720 units at 1440 per
        // inch give 1270. An extent from the caller goes first.
        const int unitsPerInch = in.u16();
        if (size.isEmpty())
            size = QSize(mulDiv(qAbs(box.width()), 2540, unitsPerInch), mulDiv(qAbs(box.height()), 2540, unitsPerInch));
        file->records = data.mid(placeableHeaderSize);
    }
    MetafileRecord in(file->records);
    if (file->records.size() < 2 * headerWords || in.u16() > 2 || in.u16() != headerWords)
        return nullptr;
    file->records.remove(0, 2 * headerWords);
    describeScreen(&file->description);
    // Without any size the frame stays the whole screen, as describeScreen has set it.
    if (!size.isEmpty())
        file->description.frame = QRect(QPoint(), size);
    return file.release();
}

bool Drawing::draw(uchar *pixels, const QSize &size) const
{
    // Wraps the caller's memory without copying, so painting lands there directly. It must hold 4
    // bytes for each pixel.
    QImage picture(pixels, size.width(), size.height(), QImage::Format_RGB32);
    if (picture.isNull())
        return false;
    picture.fill(Qt::white);
    if (description.frame.isEmpty())
        return true;
    QPainter painter(&picture);
    // Declared after the painter and so destroyed before it, while the painter can still be given
    // back its state.
    MetafileCanvas canvas(&painter, picture.rect(), description);
    if (isEnhanced)
        playEnhancedRecords(records, canvas);
    else
        playPlainRecords(records, placeableBox, canvas);
    return true;
}
