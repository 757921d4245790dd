/*
 * Implements the common base of the adjustment panels and a panel with a single number on a
 * slider. A change in the controls leaves the panel as updateRequested, and reset() returns to the
 * values the panel was built with.
 */
#include "tools/adjust/dlgprocesspanel.h"

#include "core/recordstream.h"
#include "tools/actions/dlgconvertpanel.h"
#include "views/edit/bitmapprocessbase.h"
#include "widgets/formbinder.h"
#include "widgets/forms.h"

#include <QHBoxLayout>
#include <QSlider>
#include <QSpinBox>

DlgProcessPanel::DlgProcessPanel(QWidget *parent, DlgConvertPanel *options)
    : QWidget(parent)
    , options(options)
    , defaults(options ? options->params() : ProcessParams())
{
    if (!options)
        return;
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(options);
    layout->setContentsMargins(0, 0, 0, 0);
    // The signal is passed on as it is, so whoever listens to the panel need not know whether it
    // wraps options.
    connect(options, &DlgConvertPanel::settingsChanged, this, &DlgProcessPanel::updateRequested);
}

void DlgProcessPanel::reset()
{
    if (options)
        options->setParams(defaults);
}

Dlg1SliderPanel::Dlg1SliderPanel(int minimum, int maximum, int first)
    : sbValue(new QSpinBox(this))
    , first(first)
{
    auto *slider = new QSlider(Qt::Horizontal, this);
    slider->setTickPosition(QSlider::TicksAbove);
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(slider);
    layout->addWidget(sbValue);
    // The range comes before the value: a new spin box ends at 99 and would cut a larger first
    // value.
    sbValue->setRange(minimum, maximum);
    sbValue->setValue(first);
    linkSlider(slider, sbValue);
    moveToEndOfTabOrder({ sbValue });
    connect(sbValue, QOverload<int>::of(&QSpinBox::valueChanged), this, &DlgProcessPanel::updateRequested);
}

int Dlg1SliderPanel::value() const
{
    return sbValue->value();
}

QByteArray Dlg1SliderPanel::saveState() const
{
    QByteArray state;
    RecordStream(&state) << 1 << value();
    return state;
}

bool Dlg1SliderPanel::restoreState(const QByteArray &state)
{
    RecordStream stream(state);
    int version = 0, stored = 0;
    stream >> version;
    // Checked before the box is touched, so bytes of another version change nothing. A stored
    // number beyond the range is clamped by the box.
    if (stream.status() != QDataStream::Ok || version != 1)
        return false;
    stream >> stored;
    sbValue->setValue(stored);
    return true;
}

void Dlg1SliderPanel::reset()
{
    sbValue->setValue(first);
}

#include "moc_dlgprocesspanel.cpp"
