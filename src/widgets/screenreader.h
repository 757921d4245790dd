// What people hear who work with a screen reader, where the toolkit alone tells too much or nothing. GUI thread.
#pragma once

class QString;
class QWidget;

// For the application object, once. From then on only the list or tree that has the focus tells of its rows, and it
// begins with the current one.
void serveScreenReaders();

// Has the name read out, too, if the widget has the focus.
void setSpokenName(QWidget *widget, const QString &name);
