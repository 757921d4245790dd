// Keeps path bar, folder tree, catalog filter and file list on the same folder, whichever of them the
// user turns to. The list leads: the others follow its model. A child of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QObject>

class CategoryView;
struct CatalogRequest;

class BrowserNavigation : public QObject {
public:
    explicit BrowserNavigation(const BrowserParts &parts);

    // A folder, or a file to select in its folder.
    void show(const QString &path);
    void attachCatalogFilter(CategoryView *view);
    void focusList();
    bool listHasFocus() const;
    // For the main window's title bar.
    QString caption() const;

private:
    void connectPathBar();
    void connectFolderTree();
    void connectHistory();
    void stepThroughHistory(bool back);
    void openPathOfBar();
    void onFolderChanged(const QString &path);
    void clearQuickFilters();
    void onCategoryChanged(const CatalogRequest &request);
    void showInPathBar(const QString &path);
    void showInTree();

    const BrowserParts &parts;
    QString lastFolder;    // on the disk
    QString archiveFolder; // while the inside of an archive is shown
    bool clearsCatalogFilter = false;
};
