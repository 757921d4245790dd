#include "app/qxtapplication.h"

#include "platform/dragging.h"
#include "platform/focus.h"

QxtApplication::QxtApplication(int &argc, char **argv)
    : SingleApplication(argc, argv)
{
    platform::watchKeyboardFocus();
    platform::watchForLostDrags();
}

#include "moc_qxtapplication.cpp"
