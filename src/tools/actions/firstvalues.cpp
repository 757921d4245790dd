#include "tools/actions/firstvalues.h"

#include "tools/actions/processbase.h"

#include <QHash>

using Values = QList<QPair<const char *, double>>;

static const QHash<QByteArray, Values> firstValues = {
    { "Aspect Pad", { { "ratio", 1 } } },
    { "Automatic deskew", { { "smooth", true } } }, // else it knows whole degrees only
    { "Band", { { "value", 20 } } },
    { "Blur", { { "value", 50 } } },
    { "Blur more", { { "value", 5 } } },
    { "Blurred frame", { { "blur", 30 } } },
    { "Border 3D", { { "size", 10 } } },
    { "Canvas resize", { { "unit", 1 }, { "position", 4 } } }, // the whole picture, in the middle
    { "Enhance edges", { { "value", 30 } } },
    { "Gammasat", { { "value", 1 } } },
    { "Halftone", { { "value", 0.3 } } },
    { "Inner Frame", { { "width", 5 }, { "offset", 20 } } },
    { "Lens", { { "value", 50 } } },
    { "Mono Mixer", { { "red", 30 }, { "green", 59 }, { "blue", 11 } } }, // as bright as the eye sees them
    { "Mosaic", { { "value", 8 } } },
    { "Oil painting", { { "value", 3 } } },
    { "Oil painting 2", { { "value", 3 } } },
    { "Pointillize", { { "value", 6 } } },
    { "Posterize", { { "count", 8 } } },
    { "Rotate", { { "smooth", true }, { "crop", true } } },
    { "Sepia", { { "value", 50 } } },
    { "Sharpen", { { "value", 50 } } },
    { "Soften", { { "value", 50 } } },
    { "Solarize", { { "value", 128 } } },
    { "Spread", { { "value", 4 } } },
    { "Swirl", { { "value", 45 } } },
    { "Text", { { "fontUnit", 1 }, { "fontSize", 5 } } }, // in percent, or large photos get a speck
    { "Tile", { { "value", 16 } } },
    { "Waves", { { "value1", 60 }, { "value3", 5 } } },
};

void showFirstValues(const ProcessBase *action, QWidget *panel)
{
    ProcessParams params = action->params(panel);
    for (const auto &[name, value] : firstValues.value(action->name()))
        params[name] = value;
    action->setParams(panel, params);
}
