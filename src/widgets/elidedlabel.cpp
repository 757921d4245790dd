#include "widgets/elidedlabel.h"

#include <QTextLayout>

ElidedLabel::ElidedLabel(QWidget *parent)
    : QFrame(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

void ElidedLabel::setText(const QString &text)
{
    content = text;
    update();
}

QSize ElidedLabel::minimumSizeHint() const
{
    return QSize(0, fontMetrics().lineSpacing());
}

void ElidedLabel::paintEvent(QPaintEvent *event)
{
    QFrame::paintEvent(event);
    QPainter painter(this);
    const QFontMetrics metrics = fontMetrics();

    elided = false;
    QTextLayout layout(content, font());
    QTextOption wrapping;
    wrapping.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere); // paths have no blanks
    layout.setTextOption(wrapping);
    layout.beginLayout();
    int top = 0;
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width());
        if (height() < top + 2 * metrics.lineSpacing()) {
            const QString rest = metrics.elidedText(content.mid(line.textStart()), Qt::ElideMiddle, width());
            painter.drawText(0, top + metrics.ascent(), rest);
            elided = layout.createLine().isValid();
            break;
        }
        line.draw(&painter, QPoint(0, top));
        top += metrics.lineSpacing();
    }
    layout.endLayout();
}

#include "moc_elidedlabel.cpp"
