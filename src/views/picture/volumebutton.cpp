/*
 * Builds a button that drops down a slider with its number beside it; the slider holds the volume,
 * and reading, setting and reporting it all go through there.
 */
#include "views/picture/volumebutton.h"

#include <QSlider>
#include <QWidgetAction>

VolumeButton::VolumeButton(QWidget *parent)
    : QToolButton(parent)
{
    setIcon(style()->standardIcon(QStyle::SP_MediaVolume));
    setPopupMode(InstantPopup);

    auto *popup = new QWidget(this);
    slider = new QSlider(Qt::Horizontal, popup);
    slider->setRange(0, 100);
    auto *label = new QLabel(popup);
    label->setAlignment(Qt::AlignCenter);
    // The widest number is set for a moment to fix the label's minimum width, so that the slider
    // doesn't change its length while it is dragged.
    label->setNum(100);
    label->setMinimumWidth(label->sizeHint().width());
    label->setNum(slider->value());
    connect(slider, &QSlider::valueChanged, label, qOverload<int>(&QLabel::setNum));
    connect(slider, &QSlider::valueChanged, this, &VolumeButton::volumeChanged);

    auto *layout = new QHBoxLayout(popup);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->addWidget(slider);
    layout->addWidget(label);

    auto *action = new QWidgetAction(this);
    action->setDefaultWidget(popup);
    setMenu(new QMenu(this));
    menu()->addAction(action);
    // Needs the menu, so it comes after setMenu().
    stylize();
}

int VolumeButton::volume() const
{
    return slider->value();
}

void VolumeButton::setVolume(int volume)
{
    // QSlider clamps to 0 to 100 and signals only a real change, so setting the same volume again
    // emits nothing.
    slider->setValue(volume);
}

void VolumeButton::stylize()
{
    // The colour is written into the style sheet as text, so this has to run again after a palette
    // change.
    menu()->setStyleSheet(
        QString("QMenu { border: 1px solid black; background: %1; }").arg(palette().color(QPalette::Window).name()));
}

#include "moc_volumebutton.cpp"
