/*
 * Sets auto-raise and a no-focus policy once, in the constructor.
 */
#include "widgets/mytoolbutton.h"

MyToolButton::MyToolButton(QWidget *parent)
    : QToolButton(parent)
{
    setAutoRaise(true);
    setFocusPolicy(Qt::NoFocus);
}

#include "moc_mytoolbutton.cpp"
