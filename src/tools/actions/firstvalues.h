// The values with which the user meets an action for the first time: a result that shows what it does. The panels
// themselves begin with what changes nothing or least, and that is what a slider's reset button brings back. GUI
// thread.
#pragma once

#include <QSize>

class ProcessBase;
class QWidget;

// For a new panel of this action, unless stored values go into it. On a large picture more pixels show the same.
void showFirstValues(const ProcessBase *action, QWidget *panel, const QSize &picture = QSize());
