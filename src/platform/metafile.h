// Plays and writes enhanced and plain Windows metafiles. Any thread; text needs a QGuiApplication
// and is left out without one. What draws lies in a module that opens at its first use.
#pragma once

#include "platform/wholefile.h"

#include <QByteArray>
#include <QRect>

#include <climits>
#include <memory>

namespace platform {

struct MetafileHeader {
    QRect frame; // in hundredths of a millimetre
    QSize devicePixels;
    QSize deviceMillimetres;
};

class Metafile {
public:
    // Both are null for data that are no metafile. The data are shared, not copied.
    static std::unique_ptr<Metafile> fromEnhanced(const QByteArray &data);
    // The extent is in hundredths of a millimetre. An empty one means that of the placeable header
    // when the data begin with one, else the whole reference screen.
    static std::unique_ptr<Metafile> fromPlain(const QByteArray &data, const QSize &extent);
    virtual ~Metafile() = default;

    virtual MetafileHeader header() const = 0;
    // On white, four bytes a pixel as in QImage::Format_RGB32. Unknown records are skipped, and a file
    // that takes absurdly long is left unfinished.
    virtual bool draw(uchar *pixels, const QSize &size) const = 0;
};

// An enhanced metafile that draws one bitmap line by line. The file appears with a successful end().
class MetafileWriter {
public:
    // The size is in pixels, the frame in hundredths of a millimetre.
    bool begin(const QString &path, const QSize &size, const QRect &frame);
    // `header` describes a bitmap of this one line: a BITMAPINFOHEADER and its colour table.
    bool addLine(int y, const QByteArray &header, const QByteArray &line);
    bool end();

private:
    bool writeHeader();

    WholeFile file{ QString(), WriteAs::ownFile() }; // what is drawn goes into a temporary one
    QSize pixels;
    QRect pictureFrame;
    int recordCount = 0;
};

// The primary screen; without one 1920 x 1080 pixels on 508 x 286 mm.
MetafileHeader referenceScreen();
int screenDpi();

// a * b / c without overflow, rounded to nearest; -1 when c is 0 or the result is no int.
inline int mulDiv(int a, int b, int c)
{
    if (!c)
        return -1;
    const qint64 product = qint64(a) * b, divisor = qAbs(qint64(c));
    const qint64 amount = (qAbs(product) + divisor / 2) / divisor;
    return amount > INT_MAX ? -1 : int((product < 0) != (c < 0) ? -amount : amount);
}

} // namespace platform
