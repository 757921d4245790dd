/*
 * Passes parent and window flags on to QMainWindow, nothing more.
 */
#include "widgets/mymainwindow.h"

MyMainWindow::MyMainWindow(QWidget *parent, Qt::WindowFlags flags)
    : QMainWindow(parent, flags)
{
}

#include "moc_mymainwindow.cpp"
