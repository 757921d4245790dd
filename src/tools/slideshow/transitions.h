// The ways in which one picture can give way to the next. Files and settings store their numbers, which begin at 1.
#pragma once

class QPainter;
class QPixmap;
class QSizeF;

enum { NoTransition = 0, FadingTransition = 1 };

int transitionCount();
const char *transitionName(int transition);

// The moment at which `progress` has come from 0 to 1, painted into the rectangle from (0, 0) to the size.
void paintTransition(QPainter *painter, int transition, const QPixmap &current, const QPixmap &next, const QSizeF &size,
    double progress);
