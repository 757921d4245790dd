// Follows the shown file when other programs or other windows of ours change it. A picture without edits is replaced by
// the new one as soon as that can be read; with edits, or undo steps, the user is told. Where the picture is the same,
// only the metadata are read again, and a file that is gone or incomplete changes nothing. A part of the window.
#pragma once

#include "image/bitmaploadthread.h"
#include "image/fileversion.h"
#include "platform/folderwatcher.h"

#include <QPointer>
#include <QTimer>

class AbstractViewWindow;
class QWidget;

class ViewFollower : public QObject {
    Q_OBJECT

public:
    explicit ViewFollower(AbstractViewWindow *window);
    ~ViewFollower() override;

    // Another file is shown, or what is shown has been written into it. Null pixels: coding has changed them, so they
    // are read again behind the user's back.
    void noteFile(const Bitmap &pixels);
    // What it says holds for the file that is shown.
    void closeNotice();
    // Soon; for a window that comes to the front
    void scheduleCheck();
    // The file is to be read with other options, when the window is in front. A picture with edits stays.
    void readAnew();
    bool willReadAnew() const { return isOutdated; }
    // Now, before the picture is edited or saved: what is turned must not be turned twice.
    void catchUp();

private:
    void startLoading();
    void takeResult();
    void showNotice(const QString &message);

    AbstractViewWindow *const window;
    platform::FolderWatcher watcher;
    BitmapLoadThread loader;
    QTimer timer;
    Bitmap inFile;
    FileVersion tried;       // it could not be read, or the user knows of it
    bool isOutdated = false; // although the file is as it was
    QString outdatedLoad;    // the file that was still loading when the options changed
    QPointer<QWidget> notice;
};
