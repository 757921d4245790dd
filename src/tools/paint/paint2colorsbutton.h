// The swatch of the drawing colour and, behind it, the filling colour. Its corners swap them and bring back black and
// white.
#pragma once

#include <QWidget>

class Paint2ColorsButton : public QWidget {
    Q_OBJECT

public:
    explicit Paint2ColorsButton(QWidget *parent = nullptr);

    const QColor &first() const { return colors[0]; }
    const QColor &second() const { return colors[1]; }
    // An invalid colour leaves the one shown. Emits nothing.
    void setColors(const QColor &first, const QColor &second);

    QSize sizeHint() const override { return QSize(48, 48); }

signals:
    void colorChanged(QColor first, QColor second);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    int swatchSide() const { return width() / 3 * 2; }
    bool chooseColor(QColor &color);

    QColor colors[2] = { Qt::black, Qt::white };
};
