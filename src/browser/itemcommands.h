// The browser's commands that mark the selected files (rating, label, categories) or rewrite them. A
// child of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QObject>

class SelectionSource;

class ItemCommands : public QObject {
public:
    explicit ItemCommands(const BrowserParts &parts);

    void setRating(int rating, bool thenNext);
    void setColorLabel(int label, bool thenNext);
    void assignCategories(const QList<int> &tagIds);
    // From the category or album that the list shows.
    void removeFromShownCategory();

    void rotate(int angle);
    void transformLosslessly(int transformation);
    void rotateExifThumbnail(int angle);
    void rebuildExifThumbnail();
    void cleanMetadata();
    void updateCatalogFromFiles();
    void updateFilesFromCatalog();

private:
    // After the info pane has written what the user left in it.
    SelectionSource committedSelection() const;
    void connectSelectionCommands();
    void onSetCategory(int tagId);

    const BrowserParts &parts;
};
