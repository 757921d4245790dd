// Covers all screens with a picture of them, on which the user drags a rectangle. Where a window can't do that, it
// fills one screen. GUI thread.
#pragma once

#include <QImage>
#include <QWidget>

class AreaChooser : public QWidget {
    Q_OBJECT

public:
    explicit AreaChooser(const QImage &desktop);

signals:
    // In pixels of the picture; empty when the user has cancelled.
    void chosen(const QRect &area);

protected:
    void paintEvent(QPaintEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QPoint pixelAt(const QPoint &position) const;
    QRect pixels() const;
    QRect shownDesktop() const;
    QRectF onWidget(const QRect &area) const;

    const QImage desktop;
    QPoint start, end;
    bool dragging = false;
};
