// The grid that a QtColorPicker drops down, and its cells. The picker owns it.
#pragma once

#include <QAbstractButton>
#include <QFrame>

// One colour; checked while it is the chosen one.
class ColorPickerItem : public QAbstractButton {
    Q_OBJECT

public:
    ColorPickerItem(const QColor &color, const QString &name, QWidget *parent);

    QColor color() const { return swatch; }
    QString name() const { return text(); }

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QColor swatch;
};

// The last cell, which opens the colour dialog.
class ColorPickerButton : public QAbstractButton {
    Q_OBJECT

public:
    explicit ColorPickerButton(QWidget *parent);

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
};

class ColorPickerPopup : public QFrame {
    Q_OBJECT

public:
    ColorPickerPopup(int columns, bool withColorDialog, QWidget *parent);

    // A colour that is there already is not added again.
    void addColor(const QColor &color, const QString &name, int index = -1);
    ColorPickerItem *itemForColor(const QColor &color) const;
    void markColor(const QColor &color);

signals:
    void selected(const QColor &color);
    void hid();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    QList<QAbstractButton *> cells() const;
    int columnCount() const;
    void layoutItems();
    int cellAfterKey(int cell, int key) const;
    void choose(const QColor &color);
    void getColorFromDialog();

    QList<ColorPickerItem *> items;
    ColorPickerButton *moreButton = nullptr;
    int givenColumns;
    QColor lastSelected;
};
