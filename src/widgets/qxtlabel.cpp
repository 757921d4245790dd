#include "widgets/qxtlabel.h"

QxtLabel::QxtLabel(QWidget *parent, Qt::WindowFlags flags)
    : QFrame(parent, flags)
{
}

void QxtLabel::setText(const QString &text)
{
    if (text == content)
        return;
    content = text;
    updateGeometry();
    update();
    emit textChanged(text);
}

void QxtLabel::setAlignment(Qt::Alignment alignment)
{
    textAlignment = alignment;
    update();
}

void QxtLabel::setElideMode(Qt::TextElideMode mode)
{
    elideMode = mode;
    updateGeometry();
    update();
}

QSize QxtLabel::sizeHint() const
{
    return QSize(fontMetrics().horizontalAdvance(content), fontMetrics().height());
}

QSize QxtLabel::minimumSizeHint() const
{
    return elideMode == Qt::ElideNone ? sizeHint()
                                      : QSize(fontMetrics().horizontalAdvance("..."), fontMetrics().height());
}

void QxtLabel::paintEvent(QPaintEvent *event)
{
    QFrame::paintEvent(event);
    const QRect area = contentsRect();
    // elidedText() measures in fractions of a pixel and would shorten a text that has just its size hint.
    const bool fits = QxtLabel::sizeHint().width() <= area.width();
    QPainter(this).drawText(
        area, textAlignment, fits ? content : fontMetrics().elidedText(content, elideMode, area.width()));
}

void QxtLabel::mousePressEvent(QMouseEvent *)
{
    sincePress.start();
}

void QxtLabel::mouseReleaseEvent(QMouseEvent *)
{
    if (sincePress.isValid() && sincePress.elapsed() < QApplication::doubleClickInterval())
        emit clicked();
}

#include "moc_qxtlabel.cpp"
