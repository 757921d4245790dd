// A message that needs no answer, so the caller doesn't wait for one. GUI thread.
#pragma once

#include <QMessageBox>

// The text is taken as plain, since it may hold file names. The box deletes itself when it is closed.
QMessageBox *showNotice(
    QWidget *parent, const QString &title, const QString &text, QMessageBox::Icon icon = QMessageBox::Warning);
