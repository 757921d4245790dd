#include "widgets/formbinder.h"

#include "widgets/colors/mycolorbutton.h"
#include "widgets/fields/fontbutton.h"

#include <QGroupBox>
#include <QSlider>

#include <cmath>

void FormBinder::field(QAbstractButton *box, bool &value) const
{
    if (isLoading())
        box->setChecked(value);
    else
        value = box->isChecked();
}

void FormBinder::field(QGroupBox *box, bool &value) const
{
    if (isLoading())
        box->setChecked(value);
    else
        value = box->isChecked();
}

void FormBinder::field(QSpinBox *spin, int &value) const
{
    if (isLoading())
        spin->setValue(value);
    else
        value = spin->value();
}

void FormBinder::field(QSpinBox *spin, uint &value) const
{
    if (isLoading())
        spin->setValue(int(std::min<uint>(value, INT_MAX)));
    else
        value = uint(spin->value());
}

void FormBinder::field(QDoubleSpinBox *spin, double &value) const
{
    // The box rounds to its decimals, which is no change by the user.
    const double roundingError = 0.5 * std::pow(10.0, -spin->decimals());
    if (isLoading())
        spin->setValue(value);
    else if (!(std::abs(spin->value() - value) <= roundingError))
        value = spin->value();
}

void FormBinder::field(QComboBox *combo, int &index) const
{
    if (isLoading())
        combo->setCurrentIndex(index);
    else
        index = combo->currentIndex();
}

void FormBinder::field(QLineEdit *edit, QString &text) const
{
    if (isLoading())
        edit->setText(text);
    else
        text = edit->text();
}

void FormBinder::field(MyColorButton *button, QColor &color) const
{
    if (isLoading())
        button->setCurrentColor(color);
    else
        color = button->currentColor();
}

void FormBinder::field(FontButton *button, QFont &font) const
{
    if (isLoading())
        button->setCurrentFont(font);
    else
        font = button->currentFont();
}

void FormBinder::inverted(QAbstractButton *box, bool &value) const
{
    bool checked = !value;
    field(box, checked);
    value = !checked;
}

void FormBinder::either(QAbstractButton *whenTrue, QAbstractButton *whenFalse, bool &value) const
{
    if (isLoading())
        (value ? whenTrue : whenFalse)->setChecked(true);
    else
        value = whenTrue->isChecked();
}

void FormBinder::choice(QComboBox *combo, int &value, const QList<int> &values) const
{
    if (isLoading())
        combo->setCurrentIndex(qMax(0, values.indexOf(value)));
    else
        value = values.value(combo->currentIndex(), values.first());
}

void FormBinder::choice(int &value, const ButtonValues &buttons) const
{
    auto chosen = buttons.first();
    for (const auto &button : buttons) {
        if (isLoading() ? button.second == value : button.first->isChecked())
            chosen = button;
    }
    if (isLoading())
        chosen.first->setChecked(true);
    else
        value = chosen.second;
}

void FormBinder::flags(uint &value, const ButtonValues &boxes, uint always) const
{
    if (!isLoading())
        value = always;
    for (const auto &[box, bit] : boxes) {
        if (isLoading())
            box->setChecked(value & bit);
        else if (box->isChecked())
            value |= bit;
    }
}

void FormBinder::flags(int &value, const ButtonValues &boxes) const
{
    uint bits = value;
    flags(bits, boxes);
    value = int(bits);
}

void enableWith(QAbstractButton *button, const QList<QWidget *> &widgets)
{
    for (QWidget *widget : widgets) {
        widget->setEnabled(button->isChecked());
        QObject::connect(button, &QAbstractButton::toggled, widget, &QWidget::setEnabled);
    }
}

void linkSlider(QSlider *slider, QSpinBox *spin)
{
    slider->setRange(spin->minimum(), spin->maximum());
    slider->setValue(spin->value());
    QObject::connect(slider, &QSlider::valueChanged, spin, &QSpinBox::setValue);
    QObject::connect(spin, qOverload<int>(&QSpinBox::valueChanged), slider, &QSlider::setValue);
}

void linkSlider(QSlider *slider, QDoubleSpinBox *spin)
{
    slider->setRange(qRound(spin->minimum() * 100), qRound(spin->maximum() * 100));
    slider->setValue(qRound(spin->value() * 100));
    QObject::connect(slider, &QSlider::valueChanged, spin, [spin](int value) { spin->setValue(value / 100.0); });
    QObject::connect(spin, qOverload<double>(&QDoubleSpinBox::valueChanged), slider, [slider](double value) {
        const QSignalBlocker keepsValuesBeyondItsEnds(slider);
        slider->setValue(qRound(value * 100));
    });
}

void onEveryChange(const QList<QWidget *> &controls, QObject *receiver, const std::function<void()> &function)
{
    for (QWidget *control : controls) {
        if (auto color = qobject_cast<MyColorButton *>(control))
            QObject::connect(color, &MyColorButton::colorChanged, receiver, function);
        else if (auto group = qobject_cast<QGroupBox *>(control))
            QObject::connect(group, &QGroupBox::toggled, receiver, function);
        else if (auto font = qobject_cast<FontButton *>(control))
            QObject::connect(font, &FontButton::fontChanged, receiver, function);
        else if (auto button = qobject_cast<QAbstractButton *>(control))
            QObject::connect(button, &QAbstractButton::toggled, receiver, function);
        else if (auto combo = qobject_cast<QComboBox *>(control))
            QObject::connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), receiver, function);
        else if (auto spin = qobject_cast<QSpinBox *>(control))
            QObject::connect(spin, qOverload<int>(&QSpinBox::valueChanged), receiver, function);
        else if (auto edit = qobject_cast<QLineEdit *>(control))
            QObject::connect(edit, &QLineEdit::textChanged, receiver, function);
        else if (auto real = qobject_cast<QDoubleSpinBox *>(control))
            QObject::connect(real, qOverload<double>(&QDoubleSpinBox::valueChanged), receiver, function);
        else
            Q_ASSERT_X(false, "onEveryChange", control->metaObject()->className());
    }
}
