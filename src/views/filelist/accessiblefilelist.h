// What a screen reader finds in a MyThumbListView: a child for each file, which says what the model's
// AccessibleTextRole has of it. Qt's own interface takes the list for a table of all the model's columns.
#pragma once

#include <QString>

class QAccessibleInterface;
class QObject;

// For QAccessible::installFactory.
QAccessibleInterface *createAccessibleFileList(const QString &className, QObject *object);
