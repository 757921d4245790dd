#include "viewer/tools/textobject.h"

#include <QPainter>
#include <QScreen>

static const QMargins padding(2, 2, 2, 2);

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

QRect TextObject::rect() const
{
    return QRect(pos, QFontMetrics(font()).boundingRect(QRect(), alignment, text).size().grownBy(padding));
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
        painter->setPen(QPen(borderColor, 1, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
        painter->drawRect(QRectF(box).adjusted(0.5, 0.5, -0.5, -0.5));
    }
    painter->setFont(font());
    painter->setPen(textColor);
    painter->drawText(box - padding, alignment | Qt::TextDontClip, text);
}
