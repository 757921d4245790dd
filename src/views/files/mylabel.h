// A centred one-line label that shortens its text in the middle, as suits a path. However long
// that is, it asks for no room.
#pragma once

#include "widgets/qxtlabel.h"

class MyLabel : public QxtLabel {
public:
    using QxtLabel::QxtLabel;

    QSize sizeHint() const override { return QSize(32, fontMetrics().height()); }
};
