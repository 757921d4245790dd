// The ordinary viewer tab: it has a file list of its own and takes dropped files.
#pragma once

#include "viewer/abstractviewwindow.h"

class BaseViewWindow : public AbstractViewWindow {
    Q_OBJECT

public:
    BaseViewWindow(QWidget *parent, MainMenu *globalMenu);

    QStringList selectedBefore; // in the browser
    // What the browser listed when the user opened a file out of it; else empty.
    QString openedFrom;
    // Opened out of the browser alone, not as one of several
    bool leadsToBrowser = false;

protected:
    void closeEvent(QCloseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void fitWindowToImage(bool forZoom) override;

private:
    void openDropped(const QStringList &paths);

    bool resizing = false; // the image view is taking a new size
};
