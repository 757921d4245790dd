#include "app/qxtapplication.h"

#include "platform/colordialogs.h"
#include "platform/dragging.h"
#include "platform/focus.h"
#include "widgets/fieldnames.h"
#include "widgets/screenreader.h"

QxtApplication::QxtApplication(int &argc, char **argv)
    : SingleApplication(argc, argv)
{
    platform::watchKeyboardFocus();
    platform::watchForLostDrags();
    platform::watchColorDialogs();
    serveScreenReaders();
    nameFieldsWhenShown();
}

#include "moc_qxtapplication.cpp"
