// Hosts one image view with its two scroll bars, and turns the arrow keys into scrolling or into
// signals for its owner. GUI thread; owns the view.
#pragma once

#include <QPointer>
#include <QWidget>

class MyBitmapView;
class QScrollBar;

class MyBitmapWidget : public QWidget {
    Q_OBJECT

public:
    enum KeyMode { KeyScrolls = 0, KeySignals = 1, KeyScrollsWhenPossible = 2 };

    explicit MyBitmapWidget(QWidget *parent = nullptr);

    // Deletes the view held before.
    void setView(MyBitmapView *view);
    MyBitmapView *view() const { return bitmapView; }
    QScrollBar *horizontalScrollBar() const { return horizontalBar; }
    QScrollBar *verticalScrollBar() const { return verticalBar; }

    void setScrollRange(int xPos, int xMax, int xPage, int yPos, int yMax, int yPage);
    void setScrollValues(int x, int y);
    // The keys and the wheel still scroll.
    void setScrollBarsHidden(bool hidden);
    // The room that the bars take when they are shown: the vertical one's width, the other's height.
    QSize scrollBarExtents() const;
    // Lays the widget across the top of the view.
    void setOverlay(QWidget *widget);

    int horizontalKeyMode = KeyScrolls;
    int verticalKeyMode = KeyScrolls;
    int keyScrollStep = 20; // of Shift and an arrow key, at 100 %

signals:
    void leftKeyPressed();
    void rightKeyPressed();
    void upKeyPressed();
    void downKeyPressed();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void setBarRange(QScrollBar *bar, int position, int maximum, int page);
    void layoutChildren();

    QScrollBar *verticalBar;
    QScrollBar *horizontalBar;
    MyBitmapView *bitmapView = nullptr;
    QPointer<QWidget> overlay;
    bool barsHidden = false;
    int rangeNesting = 0;
};
