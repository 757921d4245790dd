// How a browser window starts, and what it remembers for the next time. A child of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QObject>
#include <QStringList>

class LayoutMenu;
class QSettings;

class BrowserState : public QObject {
public:
    // The start follows from the event loop, when the main window has placed the tab and said what to show.
    explicit BrowserState(const BrowserParts &parts);

    // At once, or at the start when that is still to come.
    void show(const QString &path);
    void showFileList(const QStringList &paths);
    // The folder that is shown, or the path that will be.
    QString location() const;

    void restoreTab(QSettings &settings, const QString &path, int layout);
    void restore(QSettings &settings, bool fromLayout);
    void saveTab(QSettings &settings, bool purge) const;
    void saveGeometry(QSettings &settings) const;

private:
    void start();
    void showStartLocation();
    void finishStart();
    void restoreThumbnailSize(QSettings &settings, bool fromLayout);
    QString folderToReturnTo() const;

    const BrowserParts &parts;
    LayoutMenu *layoutMenu;
    QString startPath;
    QStringList startFiles;
    bool restored = false;
    bool started = false;
};
