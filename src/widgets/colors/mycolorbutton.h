// A button that shows a colour and opens the colour dialog for it.
#pragma once

#include <QPushButton>

class MyColorButton : public QPushButton {
    Q_OBJECT
    Q_PROPERTY(QColor currentColor READ currentColor WRITE setCurrentColor USER true)

public:
    explicit MyColorButton(QWidget *parent = nullptr);

    QColor currentColor() const { return color; }
    // Crossed out: there is no single colour to show.
    void setUndefined(bool on);
    bool isUndefined() const { return undefined; }

    bool alpha = false; // the dialog offers the alpha channel

public slots:
    void setCurrentColor(const QColor &newColor);

signals:
    void colorChanged(const QColor &color);

private:
    void onButtonPressed(bool toggled);
    void drawSwatch();

    QColor color;
    bool undefined = false;
};
