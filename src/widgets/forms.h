// Finishing touches for forms that are put together while the program runs.
#pragma once

#include <QWidgetList>

// The Tab key takes controls in the order in which they joined their window. After something has been put into
// the middle of a form, this moves the parts that stand behind it to the end again.
void moveToEndOfTabOrder(const QWidgetList &parts);

// Gives the combo and spin boxes that stand below each other in a form layout the width of the widest.
void alignFields(const QWidget *form);
