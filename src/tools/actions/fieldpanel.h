// Option panels whose parameters are simply what their controls show, so that one list serves reading,
// writing and reporting changes. GUI thread; a panel holds nothing beyond its controls.
#pragma once

#include "tools/actions/dlgconvertpanel.h"

#include <QCoreApplication>

#include <QList>
#include <QPair>

class MyColorButton;
class QAbstractButton;
class QCheckBox;
class QComboBox;
class QDoubleSpinBox;
class QGridLayout;
class QSlider;
class QSpinBox;

// A panel with a form of any shape.
class FieldPanel : public DlgConvertPanel {
public:
    using ButtonValues = QList<QPair<QAbstractButton *, int>>;

    using DlgConvertPanel::DlgConvertPanel;

    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

protected:
    // Parameters are stored in the order of these calls. The control is a spin box, a check box or radio
    // button, a colour button, a line edit, or a combo box: that stands for its index, or for the number that
    // the current item has as its data.
    void addField(const QString &name, QWidget *control);
    // One value for each radio button. The first button shows all other values.
    void addChoice(const QString &name, const ButtonValues &buttons);
    // True or false, each with a radio button.
    void addEither(const QString &name, QAbstractButton *whenTrue, QAbstractButton *whenFalse);

private:
    struct Field {
        QString name;
        QWidget *control;
        ButtonValues buttons;
        bool isFlag;
    };

    QList<Field> fields;
};

// A panel of rows, each with a label, a control, and its slider and reset button if it has them.
class RowPanel : public FieldPanel {
public:
    explicit RowPanel(QWidget *parent = nullptr);

protected:
    QSpinBox *addInteger(const QString &name, const QString &label, int minimum, int maximum, int value);
    QDoubleSpinBox *addReal(
        const QString &name, const QString &label, double minimum, double maximum, double value, double step = 1);
    // With a slider, and a button that brings `value` back.
    QSpinBox *addIntegerSlider(const QString &name, const QString &label, int minimum, int maximum, int value);
    QDoubleSpinBox *addRealSlider(
        const QString &name, const QString &label, double minimum, double maximum, double value, double step = 1);
    QComboBox *addCombo(const QString &name, const QString &label, const QStringList &items);
    QCheckBox *addCheckBox(const QString &name, const QString &text, bool checked = false);
    MyColorButton *addColor(const QString &name, const QString &label, const QColor &color, bool alpha = false);

    // Radio buttons below each other, in a frame if they have a title. `value` also stands in for unknown ones.
    void addRadios(const QString &name, const QString &title, const QList<QPair<QString, int>> &choices, int value);

    // What the slider of the next row does at its ends.
    void addSliderEnds(const QString &less, const QString &more);
    // For what none of the above covers.
    void addRow(const QString &label, QWidget *control);
    void addRow(QWidget *label, QWidget *control);
    void addWide(QWidget *control);

    enum Column { LabelColumn, SliderColumn, ControlColumn, ResetColumn, ColumnCount };
    QGridLayout *grid;

private:
    void addSlider(QSlider *slider, const std::function<void()> &reset);
};
