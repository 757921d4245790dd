// A square of nine cells, in which the user picks where a picture stays when its canvas changes.
#pragma once

#include <QWidget>

class PositionWidget : public QWidget {
    Q_OBJECT

public:
    explicit PositionWidget(QWidget *parent = nullptr);

    // 0 to 8, from top left to bottom right. Emits nothing.
    void setPosition(int newPosition);
    int position() const { return selected; }

signals:
    void positionChanged(int position);

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    int side() const { return qMin(width(), height()); }

    int selected = 4;
};
