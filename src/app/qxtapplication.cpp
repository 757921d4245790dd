#include "app/qxtapplication.h"

#include "platform/colordialogs.h"
#include "platform/dragging.h"
#include "platform/focus.h"
#include "platform/modaldialogs.h"
#include "platform/processend.h"
#include "widgets/fieldnames.h"
#include "widgets/openlists.h"
#include "widgets/screenreader.h"
#include "widgets/touchpad.h"
#include "widgets/touchscreen.h"

QxtApplication::QxtApplication(int &argc, char **argv)
    : SingleApplication(argc, argv)
{
    platform::watchKeyboardFocus();
    platform::watchForLostDrags();
    platform::watchColorDialogs();
    platform::freeModalDialogs();
    serveScreenReaders();
    nameFieldsWhenShown();
    followTouchpads();
    scrollListsByFinger();
    keepEscapeForOpenLists();
}

bool QxtApplication::event(QEvent *event)
{
    // The session ends. After the last window, Qt sends the same event by itself.
    if (event->type() != QEvent::Quit || !event->spontaneous())
        return SingleApplication::event(event);
    platform::ProcessEnd::request();
    return true;
}

#include "moc_qxtapplication.cpp"
