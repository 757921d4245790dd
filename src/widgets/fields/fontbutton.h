// A button that shows the family of a font, in that font, and opens the font dialog for it.
#pragma once

#include <QPushButton>

class FontButton : public QPushButton {
    Q_OBJECT
    Q_PROPERTY(QFont currentFont READ currentFont WRITE setCurrentFont USER true)

public:
    explicit FontButton(QWidget *parent = nullptr);

    QFont currentFont() const { return chosen; }
    void setCurrentFont(const QFont &font);
    void setDrawInChosenFont(bool on);
    QSize sizeHint() const override;

signals:
    // Only when the user has chosen one.
    void fontChanged(const QFont &font);

private:
    void onClick();

    QFont chosen;
    QFont ownFont;
    bool drawInChosenFont = true;
};
