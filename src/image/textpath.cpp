/*
 * Breaks the text into lines with QTextLayout and then adds the outlines of each line to one path,
 * aligned within the box.
 */
#include "image/textpath.h"

#include <QFontMetricsF>
#include <QTextLayout>

#include <cmath>

QPainterPath textPath(const QRectF &box, int flags, const QString &text, const QFont &font)
{
    constexpr qreal endless = 0x1000000;
    // The layout breaks lines at this separator, not at a newline.
    QTextLayout layout(QString(text).replace('\n', QChar::LineSeparator), font);
    qreal height = 0;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(flags & Qt::TextWordWrap ? box.width() : endless);
        // The leading belongs between lines, so the first has none above it.
        if (line.lineNumber() > 0)
            height = std::ceil(height + QFontMetricsF(font).leading());
        line.setPosition({ 0, height });
        height += line.height();
    }
    layout.endLayout();

    // In a box 100 high, a text of 40 leaves 60: it starts 60 down at the bottom, 30 centred, else
    // 0. A text that is too tall gives a negative rest and sticks out.
    const qreal below = box.height() - height;
    const qreal top = box.top() + (flags & Qt::AlignBottom ? below : flags & Qt::AlignVCenter ? below / 2 : 0);
    QPainterPath path;
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        const qreal beside = box.width() - line.horizontalAdvance();
        const qreal left = flags & Qt::AlignRight ? beside : flags & Qt::AlignHCenter ? beside / 2 : 0;
        // addText() wants the baseline, hence the ascent.
        path.addText(box.left() + left, top + line.y() + line.ascent(), font,
            layout.text().mid(line.textStart(), line.textLength()).remove(QChar::LineSeparator));
    }
    return path;
}
