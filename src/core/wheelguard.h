// For forms that are scrolled by the wheel, which must not change what it passes over: their spin boxes, combo boxes
// and sliders take the wheel only while they have the focus.
#pragma once

class QWidget;

// All that the form holds now.
void guardFromWheel(QWidget *form);
