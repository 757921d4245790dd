// Where the browser's list, info pane and docks stand: as the user arranged them, in one of eight
// fixed layouts, or as a film strip. A child of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QObject>

class QBoxLayout;
class QDockWidget;

class BrowserLayout : public QObject {
public:
    enum Layout { Free = -1, StripAbove = 8, StripBelow = 9 };

    explicit BrowserLayout(const BrowserParts &parts);

    void apply(int layout);
    // As apply, but a film strip also takes the preview out of its dock, to show it large.
    void choose(int layout);
    bool isFilmStrip() const { return current == StripAbove || current == StripBelow; }
    void fitFilmStrip();

    // Empty: the arrangement of a first start.
    void restoreDocks(const QByteArray &state);
    QByteArray saveDocks() const;
    // Sizes only hold once the window has its own.
    void settle();

    void setPaneTitlesVisible(bool visible);
    void setListToolBarVisible(bool visible);
    void setVerticalTabs(bool vertical);
    void toggleThumbnailsOnly();
    bool showsThumbnailsOnly() const { return !stateWithDocks.isEmpty(); }
    void detachPreview();

private:
    bool eventFilter(QObject *window, QEvent *event) override;
    void arrangeFree();
    void arrangeFixed(int layout);
    void arrangeFilmStrip(int layout);
    void leaveFilmStrip();
    void addAsTabs(Qt::DockWidgetArea area, const QList<QDockWidget *> &docks);
    void setCorners(const Qt::DockWidgetArea (&areas)[4]);
    void giveFirstSizes();
    void sharePreviewWidth();

    const BrowserParts &parts;
    QBoxLayout *centralLayout;
    QWidget *listPane; // the file-list tool bar and the thumbnails
    int current = Free;
    QByteArray restoredState;
    QByteArray stateWithDocks;
};
