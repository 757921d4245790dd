#include "app/qxtapplication.h"

#include "platform/focus.h"

QxtApplication::QxtApplication(int &argc, char **argv)
    : SingleApplication(argc, argv)
{
    platform::watchKeyboardFocus();
}

#include "moc_qxtapplication.cpp"
