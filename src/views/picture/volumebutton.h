// The media players' volume control: a tool button whose pop-up holds a slider from 0 to 100.
#pragma once

#include <QToolButton>

class QSlider;

class VolumeButton : public QToolButton {
    Q_OBJECT

public:
    explicit VolumeButton(QWidget *parent = nullptr);

    int volume() const;

public slots:
    void setVolume(int volume);
    void stylize();

signals:
    void volumeChanged(int volume);

private:
    QSlider *slider;
};
