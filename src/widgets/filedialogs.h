// The program's file and folder choosers. Each answers nothing when it is cancelled.
#pragma once

#include <QStringList>

#include <functional>

class QFileDialog;
class QWidget;

// Without a start, which may be a file, they open where the last one ended.
QString chooseOpenFile(QWidget *parent, const QString &title, const QString &start, const QString &filter);

// Ask for one image to open, and for several.
QString openImageFilter(QWidget *parent, const QString &folder);
QStringList openImages(QWidget *parent, const QString &folder);

// Without a start folder it opens where the last one ended.
QString chooseDirectory(QWidget *parent, const QString &startFolder = QString());

// The name gets the suffix before the user is asked about replacing a file. Who has more to ask about it than whether,
// or else to do with the name, gives `mayTake`; false lets the user choose again.
QString chooseSaveFile(QWidget *parent, const QString &title, const QString &startPath, const QString &suffix,
    const std::function<bool(const QString &path)> &mayTake = {});

// At the toolkit's own widths the sizes and dates are cut. Does nothing to a dialog that the desktop shows.
void makeRoomInFileDialog(QFileDialog *dialog);
