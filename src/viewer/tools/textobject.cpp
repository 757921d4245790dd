#include "viewer/tools/textobject.h"

#include <QPainter>
#include <QScreen>

QFont TextObject::font() const
{
    QFont font(family, -1, bold ? QFont::Bold : QFont::Normal, italic);
    // In pixels and unhinted, so that the text is the same in the view at any zoom and in an image of
    // any resolution.
    font.setPixelSize(qMax(1, qRound(int(size) * QGuiApplication::primaryScreen()->logicalDotsPerInchY() / 72)));
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    font.setUnderline(underline);
    font.setStrikeOut(strikeOut);
    return font;
}

// The border grows with the letters, or it would not be seen on a large photo.
int TextObject::borderSize() const
{
    return qMax(1, font().pixelSize() / 24);
}

QMargins TextObject::padding() const
{
    return QMargins() + (borderSize() + 1);
}

QRect TextObject::rect() const
{
    return QRect(pos, QFontMetrics(font()).boundingRect(QRect(), alignment, text).size().grownBy(padding()));
}

void TextObject::placeInImage(int width, int height)
{
    const QRect box = rect();
    pos = QPoint(width / 2 - box.width() / 2, height / 2 - box.height() / 2);
}

void TextObject::paint(QPainter *painter)
{
    const QRect box = rect();
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    if (fill)
        painter->fillRect(box, fillColor);
    if (border) {
        painter->setBrush(Qt::NoBrush);
        painter->setPen(QPen(borderColor, borderSize(), Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
        const double half = borderSize() / 2.0;
        painter->drawRect(QRectF(box).adjusted(half, half, -half, -half));
    }
    painter->setFont(font());
    painter->setPen(textColor);
    painter->drawText(box - padding(), alignment | Qt::TextDontClip, text);
}
