// Ties the controls of a form to the fields of a record, so that one list serves both directions:
//
//     void Page::bind(FormBinder form, Record &record) { form.field(ui->cbLoop, record.loop); }
//     bind(FormBinder::Load, record);
//
// GUI thread; a short-lived value.
#pragma once

#include "core/themevalue.h"

#include <QList>
#include <QPair>

#include <functional>

class FontButton;
class MyColorButton;
class QAbstractButton;
class QColor;
class QComboBox;
class QDoubleSpinBox;
class QFont;
class QGroupBox;
class QLineEdit;
class QObject;
class QSlider;
class QSpinBox;
class QWidget;

class FormBinder {
public:
    enum Direction { Load, Store };
    using ButtonValues = QList<QPair<QAbstractButton *, int>>;

    FormBinder(Direction direction)
        : direction(direction)
    {
    }
    bool isLoading() const { return direction == Load; }

    void field(QAbstractButton *box, bool &value) const;
    void field(QGroupBox *box, bool &value) const;
    void field(QSpinBox *spin, int &value) const;
    void field(QSpinBox *spin, uint &value) const;
    void field(QDoubleSpinBox *spin, double &value) const;
    void field(QComboBox *combo, int &index) const;
    void field(QLineEdit *edit, QString &text) const;
    void field(MyColorButton *button, QColor &color) const;
    void field(FontButton *button, QFont &font) const;
    template <class Control, class T>
    void field(Control *control, ThemeValue<T> &themed) const
    {
        T value = themed;
        field(control, value);
        themed = value;
    }
    void inverted(QAbstractButton *box, bool &value) const;
    void either(QAbstractButton *whenTrue, QAbstractButton *whenFalse, bool &value) const;

    // One value for each item or button; a value that is not among them shows as the first.
    void choice(QComboBox *combo, int &value, const QList<int> &values) const;
    void choice(int &value, const ButtonValues &buttons) const;

    // One bit for each box. Of the other bits, those of `always` are stored as set and the rest as clear.
    void flags(uint &value, const ButtonValues &boxes, uint always = 0) const;
    void flags(int &value, const ButtonValues &boxes) const;

private:
    Direction direction;
};

// From now on the widgets are enabled exactly while the button is checked.
void enableWith(QAbstractButton *button, const QList<QWidget *> &widgets);
// The slider takes the range and the value of the spin box, and they follow each other.
void linkSlider(QSlider *slider, QSpinBox *spin);
// The same in hundredths.
void linkSlider(QSlider *slider, QDoubleSpinBox *spin);
// Calls the function whenever the value of one of the controls changes.
void onEveryChange(const QList<QWidget *> &controls, QObject *receiver, const std::function<void()> &function);
