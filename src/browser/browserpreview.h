// Joins the info pane's preview to the browser: its commands, its mouse gestures and the viewer
// settings that apply to it. A child of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QObject>

class EmptyHint;
class ViewSettings;

class BrowserPreview : public QObject {
public:
    explicit BrowserPreview(const BrowserParts &parts);

    void applySettings(const ViewSettings &settings);
    // So that a viewer which is opened next plays as loud.
    void storeVolume();
    void showCheckedTabs();
    // While the preview has a dock of its own.
    void setPanelVisible(bool visible);
    void toggleAttached();

private:
    void connectCommands();
    void connectGestures();
    void addHints();
    void updateHints();
    void activateShown(int mode);
    void onInfoTabVisibilityChanged(quint32 mask, bool attached);
    void showZoom();

    const BrowserParts &parts;
    EmptyHint *infoHint = nullptr;
    EmptyHint *previewHint = nullptr;
};
