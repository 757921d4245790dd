// The dialog "Create image". It remembers what was last accepted.
#pragma once

#include <QColor>
#include <QSize>

#include <optional>

class QWidget;

struct NewImageParams {
    QSize size;
    int dpi;
    int type; // a pixel type of the image library
    QColor background;
};

std::optional<NewImageParams> askForNewImage(QWidget *parent);
