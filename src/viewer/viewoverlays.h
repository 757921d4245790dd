// What a viewer draws over its image: the information text, the rating and label, the face regions.
// A part of the window.
#pragma once

#include "core/viewsettings.h"

#include <QObject>

#include <optional>

class AbstractViewWindow;
class ViewPanelRating;

class ViewOverlays : public QObject {
    Q_OBJECT

public:
    explicit ViewOverlays(AbstractViewWindow *window);

    // The live record, or a preview of the settings dialog, which holds until the next call.
    void setSettings(const ViewSettings &settings);
    // From the settings and the current item.
    void update();
    void updateRegions();
    void setInfoVisible(bool visible);

    // Which of histogram, information and grid the last viewer had open.
    void restoreShowState();
    void storeShowState() const;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    const ViewSettings &settings() const { return preview ? *preview : *ViewSettings::instance(); }
    void updateInfo();
    void placeRatingPanel();

    AbstractViewWindow *const window;
    ViewPanelRating *ratingPanel;
    std::optional<ViewSettings> preview;
};
