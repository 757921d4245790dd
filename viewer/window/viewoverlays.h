// What a viewer draws over its image: the information text, the rating and label, the face regions.
// A part of the window.
#pragma once

#include <QObject>

class AbstractViewWindow;
class ViewPanelRating;

class ViewOverlays : public QObject {
    Q_OBJECT

public:
    explicit ViewOverlays(AbstractViewWindow *window);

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
    void updateInfo();
    void placeRatingPanel();

    AbstractViewWindow *const window;
    ViewPanelRating *ratingPanel;
};
