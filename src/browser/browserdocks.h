// The browser's docks and what they hold. All but the folder tree and the info pane stay empty until
// they first come on screen. A child of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QList>
#include <QObject>

#include <array>

class CategorySets;
class CategoryView;
class EmptyHint;
class FavoritesView;
class HistogramWidget;
class InfoCategoryView;
class QDockWidget;
class QSettings;
class SummaryWidget;

class BrowserDocks : public QObject {
public:
    // The first six are the values of the "Panels" menu.
    enum Dock { Folders, Favorites, CatalogFilter, Categories, Sets, Info, Metadata, Histogram, DockCount };

    explicit BrowserDocks(const BrowserParts &parts);

    QDockWidget *dock(Dock which) const { return docks[which]; }
    QList<QDockWidget *> all() const { return { docks.begin(), docks.end() }; }
    // Open, if only as a tab behind another.
    bool isOpen(Dock which) const;
    bool isOnScreen(Dock which) const { return onScreen[which]; }
    bool isSourcePaneVisible() const;
    void toggle(Dock which);
    void setSourcePanesVisible(bool visible);

    // Null until their dock has been on screen.
    FavoritesView *favorites() const { return favoritesView; }
    CategoryView *catalogFilter() const { return filterView; }
    InfoCategoryView *categories() const { return categoriesView; }

    // Files or their records have changed: the user may want the tags cleared, and the catalog filter counts again.
    void operationIsDone();
    // The metadata and histogram docks show the previewed picture, or nothing.
    void updatePanels(bool loaded);

    void focusNextPanel();
    void toggleCategorySearchFocus();

    void restoreTabState(QSettings &settings);
    void saveTabState(QSettings &settings) const;
    void restoreSets(QSettings &settings);
    void saveSets(QSettings &settings) const;

private:
    void onVisibilityChanged(Dock which, bool visible);
    void onFolderChanged(const QString &pathname);
    void fill(Dock which);
    void createFavorites();
    void createCatalogFilter();
    void createCategories();
    void createSets();
    void createSummary();
    void createHistogram();

    const BrowserParts &parts;
    std::array<QDockWidget *, DockCount> docks = {};
    std::array<bool, DockCount> onScreen = {};
    FavoritesView *favoritesView = nullptr;
    CategoryView *filterView = nullptr;
    InfoCategoryView *categoriesView = nullptr;
    CategorySets *categorySets = nullptr;
    SummaryWidget *summary = nullptr;
    HistogramWidget *histogram = nullptr;
    EmptyHint *summaryHint = nullptr;
    EmptyHint *histogramHint = nullptr;
    bool previewLoaded = false;
    QString lastFolder;
    // One bit for each source dock, by its number: which were open, and which in front, when they were hidden.
    int panelVisibility = 0xFFFF;
    int frontPanels = 0;
};
