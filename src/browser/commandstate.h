// Which of the browser's commands are enabled and checked. It follows selection, preview and clipboard
// by itself; what only menus show is brought up to date when one opens. A child of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QObject>

#include <optional>

class CommandState : public QObject {
public:
    explicit CommandState(const BrowserParts &parts);

    void updateAfterLoaded();
    // The view, sort, filter, layout and panel commands.
    void update();
    void setFullscreenRequested(bool on);

private:
    void onSelectionChanged(quint32 capabilities);
    void updateOpenCommands(quint32 capabilities, int fileCount);
    void updatePreviewCommands();
    void updateListCommands();
    void updatePanelCommands();
    void onClipboardChanged();
    bool canShowKml();

    const BrowserParts &parts;
    bool fullscreenRequested = false;
    std::optional<bool> kmlViewerFound; // looked for with the first photo that has a position
};
