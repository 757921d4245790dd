// A viewer's copy and paste commands. A part of the window.
#pragma once

#include <QObject>

class AbstractViewWindow;
class QMimeData;

class ViewClipboard : public QObject {
    Q_OBJECT

public:
    explicit ViewClipboard(AbstractViewWindow *window);

    // As last seen: asking means waiting for whichever program owns the clipboard.
    bool hasImage() const { return holdsImage; }
    void check();

    // The selection, or all of the image. An edited image never goes as a reference to its file.
    void copy(bool withFile);
    void paste();
    void pasteBeside(int side);

private:
    AbstractViewWindow *const window;
    bool holdsImage = true;
};
