// The picture that a metadata editor is about: a preview, its path, and buttons that step through the selected
// files. GUI thread.
#pragma once

#include "items/model/itemselection.h"

#include <QWidget>

#include <functional>

class Bitmap;
class MyBitmapWidget;
class QLineEdit;
class QToolButton;

class PhotoStepper : public QWidget {
    Q_OBJECT

public:
    explicit PhotoStepper(QWidget *parent = nullptr);

    // With persistent indexes. Shows the first file that is no folder once the event loop runs.
    void setFiles(const ItemSelection &selection);
    // One picture that lies in memory.
    void setImage(const Bitmap &image);
    // Also buttons to the first and the last file.
    void setWithEnds(bool withEnds);
    // A small preview comes sooner, but the user can't zoom into it.
    void setQuickPreview(bool quick) { quickPreview = quick; }

    const ItemSelection &files() const { return selection; }
    int position() const { return current; }
    ItemSelection currentFile() const;
    // Empty when the file has left the list meanwhile, and for a picture in memory.
    QString currentPath() const;

    // Asked before another file is shown; false stays.
    std::function<bool()> mayLeave = [] { return true; };

signals:
    void currentChanged();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QToolButton *addButton(
        const char *icon, const char *name, const QString &toolTip, const QKeySequence &keys, int step);
    void stepTo(int position);
    void showCurrent();

    MyBitmapWidget *preview;
    QLineEdit *pathEdit;
    QToolButton *first, *previous, *next, *last;
    ItemSelection selection;
    int current = 0;
    bool quickPreview = false;
};
