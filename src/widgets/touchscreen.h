// Fingers on a touch screen. GUI thread.
#pragma once

class QMouseEvent;

// For the application object, once: from then on a finger scrolls the lists that it moves over. It carries off
// nothing, as a mouse or a pen does.
void scrollListsByFinger();

// The toolkit makes mouse events of fingers, and the same of pens.
bool isFinger(const QMouseEvent *event);
