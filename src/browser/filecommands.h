// The browser's commands that copy, move, rename and delete files, by way of the clipboard or not. A
// child of the browser window.
#pragma once

#include "browser/browserparts.h"
#include "browser/fileclipboard.h"

#include <QObject>

class SelectionSource;

class FileCommands : public QObject {
public:
    explicit FileCommands(const BrowserParts &parts);

    void putOnClipboard(bool cut);
    void copyTexts(ItemText kind);
    void copyImage();
    void paste();
    void pasteFiles(const QString &folder);
    void copyTo();
    void moveTo();

    void deleteSelectedItems(bool toRecycleBin);
    // False when the list does not show one album.
    bool removeFromAlbum();
    void renameFocused();
    void batchRename();
    void refresh();
    void addToFavorites();

private:
    SelectionSource source() const;
    void deleteFocused();

    const BrowserParts &parts;
};
