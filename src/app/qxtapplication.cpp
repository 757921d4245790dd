#include "app/qxtapplication.h"

#include "platform/colordialogs.h"
#include "platform/dragging.h"
#include "platform/focus.h"
#include "widgets/fieldnames.h"
#include "widgets/screenreader.h"
#include "widgets/touchpad.h"
#include "widgets/touchscreen.h"

QxtApplication::QxtApplication(int &argc, char **argv)
    : SingleApplication(argc, argv)
{
    platform::watchKeyboardFocus();
    platform::watchForLostDrags();
    platform::watchColorDialogs();
    serveScreenReaders();
    nameFieldsWhenShown();
    followTouchpads();
    scrollListsByFinger();
}

#include "moc_qxtapplication.cpp"
