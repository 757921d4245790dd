// The program's message boxes. Their text is taken as plain, since it may hold file names or a server's words, and they
// survive that their parent goes while they are open. GUI thread.
#pragma once

#include <QMessageBox>

// For boxes with buttons or texts of their own. The caller deletes it, and holds it in a QPointer while it is open.
QMessageBox *newMessageBox(QWidget *parent, const QString &title, const QString &text,
    QMessageBox::Icon icon = QMessageBox::Warning, QMessageBox::StandardButtons buttons = QMessageBox::NoButton);

// The caller doesn't wait. The box deletes itself when it is closed.
QMessageBox *showNotice(
    QWidget *parent, const QString &title, const QString &text, QMessageBox::Icon icon = QMessageBox::Warning);

// These wait, and whatever the caller works on may be gone afterwards.
void showMessage(
    QWidget *parent, const QString &title, const QString &text, QMessageBox::Icon icon = QMessageBox::Warning);
// Cancel when the box has gone with its parent.
QMessageBox::StandardButton askUser(QWidget *parent, const QString &title, const QString &text,
    QMessageBox::StandardButtons buttons = QMessageBox::Yes | QMessageBox::No,
    QMessageBox::StandardButton onEnter = QMessageBox::NoButton, QMessageBox::Icon icon = QMessageBox::Question);
// Enter means No, unless the caller knows better.
bool confirmWarning(
    QWidget *parent, const QString &title, const QString &text, QMessageBox::StandardButton onEnter = QMessageBox::No);
// True when nothing is there, or the user agrees to replace it.
bool mayReplace(QWidget *parent, const QString &title, const QString &path);
// Asks when there are many. Each tab holds its picture in memory.
bool mayOpenTabs(QWidget *parent, int count);
