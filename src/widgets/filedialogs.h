// The program's file and folder choosers. Each answers nothing when it is cancelled.
#pragma once

#include <QPointer>
#include <QStringList>

class QFileDialog;
class QWidget;

// Without a start, which may be a file, they open where the last one ended.
QString chooseOpenFile(QWidget *parent, const QString &title, const QString &start, const QString &filter);

// Ask for one image to open, and for several.
QString openImageFilter(QWidget *parent, const QString &folder);
QStringList openImages(QWidget *parent, const QString &folder);

// Without a start folder it opens where the last one ended.
QString chooseDirectory(QWidget *parent, const QString &startFolder = QString());

// The name gets the suffix, and the user agrees before a file is replaced.
QString chooseSaveFile(QWidget *parent, const QString &title, const QString &startPath, const QString &suffix);

// For who has more to ask about a file that is there: shows the dialog, which doesn't ask itself, until it gives a path
// in a folder that exists. A file whose name differs only by case is meant, in its own spelling.
QFileDialog *newSaveDialog(QWidget *parent, const QString &title, const QString &startPath, const QString &suffix);
QString choosePath(const QPointer<QFileDialog> &dialog);

// At the toolkit's own widths the sizes and dates are cut, and of the user's folders it offers only the home folder.
// Does nothing to a dialog that the desktop shows.
void improveFileDialog(QFileDialog *dialog);
