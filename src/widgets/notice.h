// Messages whose text is taken as plain, since it may hold file names or a server's words. GUI thread.
#pragma once

#include <QMessageBox>

// The caller doesn't wait. The box deletes itself when it is closed.
QMessageBox *showNotice(
    QWidget *parent, const QString &title, const QString &text, QMessageBox::Icon icon = QMessageBox::Warning);

// These wait, and whatever the caller works on may be gone afterwards. Enter means No, unless the caller knows better.
void showMessage(
    QWidget *parent, const QString &title, const QString &text, QMessageBox::Icon icon = QMessageBox::Warning);
bool confirmWarning(QWidget *parent, const QString &title, const QString &text,
    QMessageBox::StandardButton onEnter = QMessageBox::No);
// True when nothing is there, or the user agrees to replace it.
bool mayReplace(QWidget *parent, const QString &title, const QString &path);
// Asks when there are many. Each tab holds its picture in memory.
bool mayOpenTabs(QWidget *parent, int count);
