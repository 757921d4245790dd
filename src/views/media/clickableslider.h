// A slider that jumps to the point of its groove that is clicked.
#pragma once

#include <QSlider>

class ClickableSlider : public QSlider {
public:
    using QSlider::QSlider;

protected:
    void mousePressEvent(QMouseEvent *event) override;
};
