/*
 * Draws a text box and keeps its size in step with its content. The setters for text, font and
 * effects go through layOut(), which measures the shown text, moves the box so that its centre
 * stays, and drops the cached shadow and letter paths. paint() then fills the background, draws
 * the shadow and puts the letters on top, and rebuilds a cache only when it finds it empty. The
 * caches are relative to the box, so dragging changes just `pos` and `rect`. Whatever alters the
 * shadow or the shape of the letters has to call dropRendering().
 */
#include "tools/paint/painttext.h"

#include "image/blurimage.h"
#include "image/textpath.h"

#include <QFontInfo>
#include <QPainter>

// Writes each property's name once, for both directions.
template <typename Text, typename Visitor>
static void visitProperties(Text &item, const Visitor &visit)
{
    visit("text", item.text);
    visit("opacity", item.opacity);
    visit("alignment", item.alignment);
    visit("fontName", item.fontName);
    visit("fontSize", item.fontSize);
    visit("isBold", item.isBold);
    visit("isItalic", item.isItalic);
    visit("isUnderline", item.isUnderline);
    visit("isStrike", item.isStrike);
    visit("useBackColor", item.useBackColor);
    visit("backColor", item.backColor);
    visit("useOutline", item.useOutline);
    visit("useShadow", item.useShadow);
    visit("outlineSize", item.outlineSize);
    visit("outlineColor", item.outlineColor);
    visit("shadowColor", item.shadowColor);
    visit("shadowBlur", item.shadowBlur);
    visit("shadowOffsetX", item.shadowOffsetX);
    visit("shadowOffsetY", item.shadowOffsetY);
}

PaintProperties PaintText::properties(bool withColors) const
{
    PaintProperties values;
    visitProperties(*this, [&](const char *name, const auto &field) { values[name] = field; });
    if (withColors)
        values["color"] = color;
    return values;
}

void PaintText::setProperties(const PaintProperties &values)
{
    visitProperties(*this,
        [&](const char *name, auto &field) { field = values[name].template value<std::decay_t<decltype(field)>>(); });
    if (values.contains("color"))
        color = values["color"].value<QColor>();
    // `rect` still has the size measured for the earlier values; a following setShape() measures
    // the new ones.
    dropRendering();
}

void PaintText::setText(const QString &newText)
{
    text = newText;
    layOut();
}

void PaintText::setFont(const PaintTextFont &font)
{
    fontName = font.family;
    fontSize = font.pointSize;
    isBold = font.bold;
    isItalic = font.italic;
    isUnderline = font.underline;
    isStrike = font.strikeOut;
    layOut();
}

void PaintText::setEffects(const PaintTextEffects &effects)
{
    static_cast<PaintTextEffects &>(*this) = effects;
    layOut();
}

// Nothing is dropped here: the opacity is applied while painting, and neither the shadow nor the
// letter paths contain it.
void PaintText::setOpacity(int newOpacity)
{
    opacity = newOpacity;
}

// The measured size doesn't depend on the alignment, but the shadow image and the letter paths do.
void PaintText::setAlignment(int newAlignment)
{
    alignment = newAlignment;
    dropRendering();
}

void PaintText::setColor(const QColor &newColor)
{
    color = newColor;
}

QString PaintText::shownText() const
{
    return text.isNull() ? tr("Enter your text") : text;
}

QFont PaintText::font() const
{
    QFont font(fontName);
    font.setPointSize(qMax(1, fontSize));
    // In pixels, and without fitting the letters to them: so a zoomed view and a picture of any resolution show the
    // same text.
    font.setPixelSize(qMax(1, QFontInfo(font).pixelSize()));
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setBold(isBold);
    font.setItalic(isItalic);
    font.setUnderline(isUnderline);
    font.setStrikeOut(isStrike);
    return font;
}

QColor PaintText::withOpacity(const QColor &opaque) const
{
    // Replaces the colour's own alpha. setOpacity() stores its value unchecked, so the range is
    // kept here: 300 paints as 255.
    return QColor(opaque.red(), opaque.green(), opaque.blue(), qBound(0, opacity, 255));
}

void PaintText::layOut()
{
    const QFontMetrics metrics(font());
    // Without any letter it is still a line high, and so keeps its place for the next ones.
    const QSize size
        = metrics.boundingRect(QRect(), Qt::AlignCenter, shownText()).size().expandedTo(QSize(0, metrics.height()));
    // A box that grows from 100 to 140 wide moves left by 70 - 50 = 20, so its centre stays. A
    // null rect has no centre yet, and `pos` is then taken as the corner.
    if (!rect.isNull())
        pos += QPoint(rect.width() / 2 - size.width() / 2, rect.height() / 2 - size.height() / 2);
    rect = QRect(pos, size);
    dropRendering();
}

void PaintText::dropRendering()
{
    shadow = QImage();
    letters = ring = QPainterPath();
}

int PaintText::startCreate(const QPoint &point)
{
    pos = startPoint = point;
    // Without the old rect, layOut() puts the corner exactly at `point` instead of keeping a
    // centre.
    rect = QRect();
    layOut();
    return WholeItem;
}

void PaintText::dragHandle(const QPoint &point, int handle)
{
    if (handle != WholeItem)
        return;
    pos += point - startPoint;
    rect.moveTopLeft(pos);
    startPoint = point;
}

void PaintText::paint(QPainter *painter) const
{
    const QRect box = boundingRect();
    painter->setFont(font());
    if (useBackColor)
        painter->fillRect(box, withOpacity(backColor));
    if (useShadow)
        paintShadow(painter);
    if (useOutline && outlineSize > 0) {
        paintOutlined(painter);
    } else {
        painter->setPen(withOpacity(color));
        painter->drawText(box, alignment, shownText());
    }
}

void PaintText::paintShadow(QPainter *painter) const
{
    // A shadow fades over its text's box.
    const int room = 2 * qBound(0, shadowBlur, 20);
    if (shadow.isNull()) {
        // The blur needs space around the text to fade into: with shadowBlur 5, `room` is 10, and
        // a 100 x 20 text gets an image of 120 x 40.
        QImage image(rect.size() + QSize(2 * room, 2 * room), QImage::Format_ARGB32_Premultiplied);
        // An image that can't be allocated is null; the text is then painted without its shadow.
        if (image.isNull())
            return;
        image.fill(Qt::transparent);
        QPainter shadowPainter(&image);
        shadowPainter.setFont(font());
        shadowPainter.setPen(shadowColor);
        shadowPainter.drawText(QRect(QPoint(room, room), rect.size()), alignment, shownText());
        shadowPainter.end();
        shadow = blurImage(image, image.rect(), shadowBlur);
    }
    // The text itself stands in a box that is larger by two on each side.
    const int shift = alignment == Qt::AlignHCenter ? 2 : alignment == Qt::AlignRight ? 4 : 0;
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    // Taking off `room` puts the text inside the image, not the image's edge, at the shadow's
    // offset.
    painter->drawImage(boundingRect().topLeft() + QPoint(shadowOffsetX + shift - room, shadowOffsetY - room), shadow);
}

void PaintText::paintOutlined(QPainter *painter) const
{
    const QRect box = boundingRect();
    if (letters.isEmpty())
        letters = textPath(QRect(QPoint(), box.size()), alignment, shownText(), font());
    painter->setRenderHint(QPainter::Antialiasing);
    painter->translate(box.topLeft());
    const QPen edge(outlineColor, 1, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin);
    if (opacity >= 255) {
        // The letters cover the inner half of the outline.
        painter->strokePath(letters, QPen(outlineColor, outlineSize + 1, Qt::SolidLine, Qt::FlatCap, Qt::BevelJoin));
    } else {
        // Translucent letters would let an outline beneath them show through, so they are cut out
        // of it. The pen of width 1 adds half a pixel outwards: with outlineSize 2 the ring
        // reaches 1 + 0.5, just as far as the opaque case's pen of width 3.
        if (ring.isEmpty()) {
            QPainterPathStroker stroker;
            stroker.setWidth(outlineSize);
            ring = stroker.createStroke(letters).subtracted(letters);
        }
        painter->setPen(edge);
        painter->setBrush(outlineColor);
        painter->drawPath(ring);
    }
    painter->setPen(edge);
    painter->setBrush(withOpacity(color));
    painter->drawPath(letters);
    painter->translate(-box.topLeft());
}

#include "moc_painttext.cpp"
