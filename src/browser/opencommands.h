// The browser's ways to open what is listed: in a viewer tab, in full screen, in another program. A
// child of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QObject>
#include <QStringList>

class ItemData;

class OpenCommands : public QObject {
public:
    explicit OpenCommands(const BrowserParts &parts);

    void openSelected();
    void openEachSelected();
    void chooseFile();
    void chooseFileList();
    void openContainer();
    void openInFileManager();
    // mode: one of AppOptions::dblMode and its kin.
    void activateItem(int row, int mode);

private:
    QStringList selectedPaths(int flags) const;
    void openFileInTab(const QString &path, bool newTab);
    bool handOverPreview(const QString &path, bool newTab);
    void openWith(const QStringList &entry);

    const BrowserParts &parts;
};
