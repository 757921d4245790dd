// What is different about a viewer's image in full screen: fit, colours, information, and the play bar
// and side panels that the mouse calls up. It exists for as long as full screen lasts. A child of the
// window.
#pragma once

#include <QObject>

class AbstractViewWindow;
class PlayBar;
class ViewAutoHidePanel;

class ViewFullScreen : public QObject {
    Q_OBJECT

public:
    explicit ViewFullScreen(AbstractViewWindow *window);

    // Puts everything back as it was; delete the object afterwards.
    void leave();
    void closePanels();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void createPlayBar();
    ViewAutoHidePanel *panels();
    void onMouseOverImage(const QPoint &position);
    void showStrip();

    AbstractViewWindow *const window;
    const int savedHostFit;
    const int savedFit;
    const int savedZoom;
    const bool infoWasShown;
    PlayBar *playBar = nullptr;
    ViewAutoHidePanel *sidePanels = nullptr;
};
