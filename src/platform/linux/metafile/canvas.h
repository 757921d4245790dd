// The drawing state that the records of both kinds of metafile act on, over a QPainter. Shapes come
// in logical coordinates. It lives for one play and gives the painter back as it was.
#pragma once

#include "platform/metafile.h"

#include <QDeadlineTimer>
#include <QPainter>
#include <QPainterPath>

namespace platform {

// Little-endian fields. Beyond the end they read as 0.
class MetafileRecord {
public:
    explicit MetafileRecord(const QByteArray &record)
        : data(record)
    {
    }

    MetafileRecord &at(qint64 offset);
    qint64 offset() const { return position; }
    qint64 left() const { return data.size() - position; }
    // Not a copy; shorter where the record ends first.
    QByteArray bytes(qint64 count);
    int u8();
    int u16();
    int i16() { return qint16(u16()); }
    qint32 i32();
    qreal real();
    QColor colour();
    QPointF point16();
    QPointF point32();
    QRectF rect32();
    QPolygonF points(qint64 count, bool wide);

private:
    QByteArray data;
    qint64 position = 0;
};

struct MetafileFont {
    // Takes a LOGFONT: its fields have 32 bits and its name is UTF-16, or neither.
    static MetafileFont read(MetafileRecord &in, bool wide);
    QString decode(const QByteArray &text) const;

    QString family;
    int height = 0; // above 0 of the cell, below 0 of the letters
    int tenthsOfDegree = 0;
    int weight = 400;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    int charset = 0;
};

struct MetafileObject {
    enum Kind { Other, Pen, Brush, Font };

    static MetafileObject makePen(int style, qreal width, const QColor &colour);
    static MetafileObject makeBrush(int style, const QColor &colour, int hatch);

    Kind kind = Other;
    QPen pen = {};
    QBrush brush = {};
    MetafileFont font = {};
};

class MetafileCanvas {
public:
    enum class Arc { Open, Chord, Pie, Joined };
    enum ClipMode { Intersect = 1, Unite, Xor, Subtract, Replace };
    enum { TextMapping = 1, IsotropicMapping = 7, AnisotropicMapping = 8 };
    enum : quint32 { SourceCopy = 0xCC0020, PatternCopy = 0xF00021 };

    struct State {
        QPen pen = QPen(Qt::black, 0);
        QBrush brush = Qt::white;
        MetafileFont font;
        QColor textColour = Qt::black;
        QColor backgroundColour = Qt::white;
        bool opaqueBackground = true;
        int textAlignment = 0;
        int mixMode = 13;
        Qt::FillRule fillRule = Qt::OddEvenFill;
        bool clockwise = false;
        int mapMode = TextMapping;
        QPointF windowOrigin;
        QPointF windowExtent = { 1, 1 };
        QPointF viewportOrigin;
        QPointF viewportExtent = { 1, 1 };
        QTransform world;
        QPointF position;
        QRegion clip; // in the painter's pixels
    };

    MetafileCanvas(QPainter *targetPainter, const QRect &target, const MetafileHeader &header);
    ~MetafileCanvas();

    bool isOutOfTime() const { return deadline.hasExpired(); }
    // The frame in pixels of the reference device
    QRectF deviceFrame() const { return frame; }
    void save();
    // Below 0 counted from the last state saved, else from the first.
    void restore(int level);
    void select(const MetafileObject &object);

    void moveTo(const QPointF &point);
    void lineTo(const QPolygonF &points, bool curved);
    void polyline(const QPolygonF &points, bool curved);
    void polygons(const QVector<QPolygonF> &outlines);
    void roundedRectangle(const QRectF &box, const QPointF &corner);
    void ellipse(const QRectF &box);
    void arc(const QRectF &box, const QPointF &from, const QPointF &to, Arc kind);
    void fill(const QRectF &box, const QBrush &brush);
    void setPixel(const QPointF &point, const QColor &colour);
    // `options` and `box` as ExtTextOut takes them; without advances the font's own hold.
    void text(QPointF origin, const QString &letters, const QVector<qreal> &advances, int options, const QRectF &box);
    // A null picture means that the operation needs none. A negative side mirrors.
    void blit(const QRectF &target, const QImage &picture, const QRectF &source, quint32 operation, qreal opacity = 1);

    // Between these two, shapes are collected and not drawn.
    void beginPath();
    void endPath() { isCollecting = false; }
    void closeFigure() { path.closeSubpath(); }
    void drawPath(bool filled, bool stroked);
    void clipToPath(int mode);
    void clipToRectangle(const QRectF &box, int mode);
    void clipToDeviceRectangles(const QVector<QRectF> &boxes, int mode);
    void offsetClip(const QPointF &offset);
    void resetClip() { state.clip = bounds; }

    State state;

private:
    QTransform toOutput() const;
    QPointF mappingScale() const;
    void add(const QPainterPath &shape, bool filled, bool continues = false);
    void paint(QPainterPath outline, bool filled, bool stroked);
    void prepare();
    QRegion regionOf(const QPainterPath &outline) const;
    void combineClip(const QRegion &region, int mode);

    QPainter *painter;
    QRect bounds;
    QRegion appliedClip;
    QPointF pixelsPerMillimetre;
    QRectF frame;
    QTransform deviceToOutput;
    QVector<State> saved;
    QPainterPath path; // in the painter's pixels
    bool isCollecting = false;
    QDeadlineTimer deadline;
};

// `header` is a BITMAPINFOHEADER with its colours. Without `bits` they follow it.
QImage metafileBitmap(const QByteArray &header, const QByteArray &bits = {}, bool hasAlpha = false);

void playEnhancedRecords(const QByteArray &records, MetafileCanvas &canvas);
void playPlainRecords(const QByteArray &records, const QRect &placeableBox, MetafileCanvas &canvas);

} // namespace platform
