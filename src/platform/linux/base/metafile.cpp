#include "platform/metafile.h"

#include "platform/linux/base/metafilecanvas.h"

#include <QGuiApplication>
#include <QScreen>
#include <QtEndian>

using namespace platform;

constexpr qint32 enhancedSignature = 0x464D4520;
constexpr int enhancedHeaderSize = 88;

int platform::mulDiv(int a, int b, int c)
{
    if (!c)
        return -1;
    const qint64 product = qint64(a) * b, divisor = qAbs(qint64(c));
    const qint64 amount = (qAbs(product) + divisor / 2) / divisor;
    return amount > INT_MAX ? -1 : int((product < 0) != (c < 0) ? -amount : amount);
}

MetafileHeader platform::referenceScreen()
{
    static const MetafileHeader reference = [] {
        const QScreen *screen = QGuiApplication::primaryScreen();
        const bool isKnown = screen && !screen->size().isEmpty() && !screen->physicalSize().toSize().isEmpty();
        const QSize millimetres = isKnown ? screen->physicalSize().toSize() : QSize(508, 286);
        return MetafileHeader{ QRect(QPoint(), millimetres * 100), isKnown ? screen->size() : QSize(1920, 1080),
            millimetres };
    }();
    return reference;
}

std::unique_ptr<Metafile> Metafile::fromEnhanced(const QByteArray &data)
{
    constexpr qreal farthest = 1 << 29;
    MetafileRecord in(data);
    if (data.size() < enhancedHeaderSize || in.i32() != 1)
        return nullptr;
    const QRectF frame = in.at(24).rect32().normalized();
    if (in.i32() != enhancedSignature || !QRectF(-farthest, -farthest, 2 * farthest, 2 * farthest).contains(frame))
        return nullptr;
    auto file = std::make_unique<Metafile>();
    file->records = data;
    file->isEnhanced = true;
    file->description.frame = frame.toRect();
    in.at(72);
    file->description.devicePixels = QSize{ in.i32(), in.i32() };
    file->description.deviceMillimetres = QSize{ in.i32(), in.i32() };
    if (file->description.devicePixels.isEmpty() || file->description.deviceMillimetres.isEmpty()) {
        file->description.devicePixels = referenceScreen().devicePixels;
        file->description.deviceMillimetres = referenceScreen().deviceMillimetres;
    }
    return file;
}

std::unique_ptr<Metafile> Metafile::fromPlain(const QByteArray &data, const QSize &extent)
{
    constexpr int placeableHeaderSize = 22, headerWords = 9;
    auto file = std::make_unique<Metafile>();
    file->records = data;
    QSize size = extent;
    if (MetafileRecord in(data); quint32(in.i32()) == 0x9AC6CDD7) {
        const QPointF corner = in.at(6).point16();
        const QRect box = file->placeableBox = QRectF(corner, in.point16()).toRect();
        const int unitsPerInch = in.u16();
        if (size.isEmpty())
            size = QSize(mulDiv(qAbs(box.width()), 2540, unitsPerInch), mulDiv(qAbs(box.height()), 2540, unitsPerInch));
        file->records = data.mid(placeableHeaderSize);
    }
    MetafileRecord in(file->records);
    if (file->records.size() < 2 * headerWords || in.u16() > 2 || in.u16() != headerWords)
        return nullptr;
    file->records.remove(0, 2 * headerWords);
    file->description = referenceScreen();
    if (!size.isEmpty())
        file->description.frame = QRect(QPoint(), size);
    return file;
}

MetafileHeader Metafile::header() const
{
    return description;
}

void Metafile::play(QPainter *painter, const QRect &target) const
{
    if (target.isEmpty() || description.frame.isEmpty())
        return;
    MetafileCanvas canvas(painter, target, description);
    if (isEnhanced)
        playEnhancedRecords(records, canvas);
    else
        playPlainRecords(records, placeableBox, canvas);
}

static QByteArray fields(std::initializer_list<qint32> values)
{
    QByteArray bytes(int(4 * values.size()), 0);
    qToLittleEndian<qint32>(values.begin(), qsizetype(values.size()), bytes.data());
    return bytes;
}

static QByteArray padded(const QByteArray &bytes)
{
    return bytes + QByteArray(-bytes.size() & 3, 0);
}

// The reference device is one that the frame fits exactly, a hundred times as large as the picture.
bool MetafileWriter::writeHeader()
{
    const QRect &frame = pictureFrame;
    const QByteArray header
        = fields({ 1, enhancedHeaderSize, 0, 0, pixels.width() - 1, pixels.height() - 1, frame.x(), frame.y(),
            frame.x() + frame.width(), frame.y() + frame.height(), enhancedSignature, 0x10000, qint32(file.size()),
            recordCount, 1, 0, 0, 0, pixels.width() * 100, pixels.height() * 100, frame.width(), frame.height() });
    return file.seek(0) && file.write(header) == header.size();
}

bool MetafileWriter::begin(const QString &path, const QSize &size, const QRect &frame)
{
    pixels = size;
    pictureFrame = frame;
    recordCount = 1;
    file.setFileName(path);
    return file.open(QIODevice::WriteOnly) && writeHeader();
}

bool MetafileWriter::addLine(int y, const QByteArray &header, const QByteArray &line)
{
    constexpr int setDibitsToDevice = 80, fixedSize = 76;
    const int bitsOffset = fixedSize + padded(header).size();
    const QByteArray record
        = fields({ setDibitsToDevice, bitsOffset + padded(line).size(), 0, y, pixels.width() - 1, y, 0, y, 0, 0,
              pixels.width(), 1, fixedSize, header.size(), bitsOffset, line.size(), 0, 0, 1 })
        + padded(header) + padded(line);
    ++recordCount;
    return file.write(record) == record.size();
}

bool MetafileWriter::end()
{
    const QByteArray endOfFile = fields({ 14, 20, 0, 16, 20 });
    ++recordCount;
    return file.write(endOfFile) == endOfFile.size() && writeHeader() && file.commit();
}
