/*
 * Keeps the full text and shortens it only while painting, so text() returns it whole and a wider
 * label shows more.
 */
#include "files/mylabel.h"

#include <QPainter>

void MyLabel::setText(const QString &text)
{
    // An equal text emits no signal, which also ends a loop between labels that set each other.
    if (text == content)
        return;
    content = text;
    updateGeometry();
    update();
    emit textChanged(text);
}

void MyLabel::paintEvent(QPaintEvent *event)
{
    QFrame::paintEvent(event);
    const QRect area = contentsRect();
    QPainter(this).drawText(area, Qt::AlignCenter, fontMetrics().elidedText(content, Qt::ElideMiddle, area.width()));
}

#include "moc_mylabel.cpp"
