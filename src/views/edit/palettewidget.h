// The colours of an indexed image as a grid of 16 by 16 cells.
#pragma once

#include "image/bitmap.h"

#include <QWidget>

class PaletteWidget : public QWidget {
    Q_OBJECT

public:
    explicit PaletteWidget(QWidget *parent = nullptr);

    const BitmapPalette &bitmapPalette() const { return colors; }
    // Selects the transparent entry, if there is one.
    void setPalette(const BitmapPalette &palette);
    void setColor(int index, const QColor &color);
    void setTransparentIndex(int index) { colors.transparentIndex = index; }
    int selectedIndex() const { return selected; }

signals:
    // -1 and an invalid colour behind the last entry.
    void colorHovered(int index, const QColor &color);
    void colorSelected(int index, const QColor &color);
    void colorDoubleClicked(int index, const QColor &color);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    int cellPitch() const;
    int indexAt(const QPoint &point) const;
    QColor colorAt(int index) const;

    BitmapPalette colors;
    int hovered = -1;
    int selected = -1;
};
