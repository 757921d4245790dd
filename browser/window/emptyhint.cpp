/*
 * Lays a disabled label over a pane and keeps it at the pane's size through an event filter.
 */
#include "browser/window/emptyhint.h"

EmptyHint::EmptyHint(const QString &text, QWidget *pane)
    : QLabel(text, pane)
{
    setAlignment(Qt::AlignCenter);
    setWordWrap(true);
    setMargin(fontMetrics().height() / 2);
    setEnabled(false);
    // Clicks and drops of the mouse go through to the pane below.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    resize(pane->size());
    pane->installEventFilter(this);
}

void EmptyHint::setPaneEmpty(bool empty)
{
    setVisible(empty);
    // Siblings created later would otherwise cover the text.
    if (empty)
        raise();
}

bool EmptyHint::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        resize(parentWidget()->size());
    // The pane must still handle the event itself.
    return false;
}
