#include "browser/emptyhint.h"

EmptyHint::EmptyHint(const QString &text, QWidget *pane)
    : QWidget(pane)
    , text(text)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    resize(pane->size());
    pane->installEventFilter(this);
}

void EmptyHint::setText(const QString &newText)
{
    if (std::exchange(text, newText) != newText)
        update();
}

void EmptyHint::setBackdrop(const QColor &color)
{
    backdrop = color;
    update();
}

void EmptyHint::setPaneEmpty(bool empty)
{
    setVisible(empty);
    if (empty)
        raise();
}

void EmptyHint::paintEvent(QPaintEvent *)
{
    constexpr qreal opacity = 0.6;
    const int margin = fontMetrics().height() / 2;
    QPainter painter(this);
    if (backdrop.isValid())
        painter.setPen(backdrop.lightnessF() < 0.5 ? Qt::white : Qt::black);
    painter.setOpacity(opacity);
    painter.drawText(rect().adjusted(margin, 0, -margin, 0), Qt::AlignCenter | Qt::TextWordWrap, text);
}

bool EmptyHint::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        resize(parentWidget()->size());
    return false;
}
