// The browser's full-screen viewer. The main window makes one, hidden, when it is first needed. It
// shows the browser's own list and moves its selection, but only between setFullScreenMode(true)
// and (false). Ask canLeaveImage() before leaving; otherwise it asks itself, too late for a Cancel.
#pragma once

#include "viewer/abstractviewwindow.h"

#include <QPointer>

class BrowserWindow;

class BrowserViewWindow : public AbstractViewWindow {
    Q_OBJECT

public:
    BrowserViewWindow(QWidget *parent, MainMenu *globalMenu);
    ~BrowserViewWindow() override;

    void setBrowserWindow(BrowserWindow *window);

    QString tabTitle() const override { return {}; }
    void setFullScreenMode(bool on) override;

public slots:
    void onBrowse() override;

private:
    void enterFullScreen();
    void leaveFullScreen();
    void loadViewForFullscreen();

    QPointer<BrowserWindow> browser;
};
