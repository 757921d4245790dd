/*
 * Guards a panel's controls from the wheel when it is polished before its first showing, as the
 * controls made by its constructor exist by then.
 */
#include "tools/actions/dlgconvertpanel.h"

#include "core/wheelguard.h"

bool DlgConvertPanel::event(QEvent *event)
{
    if (event->type() == QEvent::Polish)
        guardFromWheel(this);
    return QWidget::event(event);
}

#include "moc_dlgconvertpanel.cpp"
