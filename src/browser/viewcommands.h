// The browser's commands that change how the list is shown: filters, view mode, thumbnail size.
#pragma once

#include "browser/browserparts.h"

#include <QObject>
#include <QSize>

class MyThumbSettings;

constexpr int customThumbPreset = 8;

// The value of the "Thumbnails size" entry with this size; -1 when there is none.
int thumbSizePreset(const QSize &size);

class ViewCommands : public QObject {
public:
    static constexpr int customFilter = 4, allFiles = 5; // values of the "Filter by" menu

    explicit ViewCommands(const BrowserParts &parts);

    void setViewMode(int mode);
    void nextViewMode();
    void setThumbSize(int preset);
    void applyCheckedFilter();
    void setFilter(int type);
    void toggleQuickSearchFocus();
    void setShowHidden(bool show);
    void newFolder();
    void toggleSubfolders();
    void toggleTagBoxes();
    void applySettings(const MyThumbSettings &settings);

private:
    void connectSlider();
    void connectQuickFilters();

    const BrowserParts &parts;
    bool followsModel = false; // the search text comes from the model, which has filtered already
};
