// Plays and writes enhanced and plain Windows metafiles. Any thread; text needs a QGuiApplication.
#pragma once

#include <QByteArray>
#include <QRect>

#include <memory>

class QPainter;

namespace platform {

struct MetafileHeader {
    QRect frame; // in hundredths of a millimetre
    QSize devicePixels;
    QSize deviceMillimetres;
};

class Metafile {
public:
    // Both are null for data that are no metafile.
    static std::unique_ptr<Metafile> fromEnhanced(const QByteArray &data);
    // The extent is in hundredths of a millimetre; an empty one means the whole reference screen.
    static std::unique_ptr<Metafile> fromPlain(const QByteArray &data, const QSize &extent);

    MetafileHeader header() const;
    void play(QPainter *painter, const QRect &target) const;
};

} // namespace platform
