// One of the pictures that are compared: an image view below a small tool bar. The frame around both
// shows which picture the keys mean. Its owner fills the tool bar. GUI thread.
#pragma once

#include <QFrame>

class MyBitmapView;
class MyBitmapWidget;
class QToolBar;

// What the viewer's settings say about colours, zoom steps and smoothing.
void applyCompareSettings(MyBitmapView *view);

class CompareFrame : public QFrame {
    Q_OBJECT

public:
    explicit CompareFrame(QWidget *parent);

    MyBitmapView *view() const;
    MyBitmapWidget *viewHost() const { return host; }
    QToolBar *toolBar() const { return bar; }

    void setMarked(bool on);
    static QColor markColor() { return QColor(49, 106, 197); }

signals:
    void mousePressed(QWidget *frame, int button);
    void mouseReleased(QWidget *frame, int button);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QToolBar *bar;
    MyBitmapWidget *host;
};
