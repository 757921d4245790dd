// A button that shows a colour and its name and drops down a grid of named colours.
#pragma once

#include <QPushButton>

class ColorPickerPopup;

class QtColorPicker : public QPushButton {
    Q_OBJECT
    Q_PROPERTY(bool colorDialog MEMBER withColorDialog)

public:
    // -1 columns makes the grid about square. With colorDialog its last cell opens the colour dialog.
    explicit QtColorPicker(QWidget *parent = nullptr, int columns = -1, bool colorDialog = true);

    // The first colour added becomes the current one.
    void addColor(const QColor &color, const QString &name, int index = -1);
    void addStandardColors();
    QColor currentColor() const { return current; }

public slots:
    void setCurrentColor(const QColor &color);

signals:
    void colorChanged(const QColor &color);

private:
    void showColor(const QColor &color, const QString &name);
    void buttonPressed(bool checked);
    void popupClosed();

    ColorPickerPopup *popup;
    QColor current;
    bool withColorDialog;
    bool hasColors = false;
};
