/*
 * Replaces some of the values on an action's panel with more telling ones from a fixed table,
 * which is looked up by the action's name. showFirstValues reads the panel's parameters,
 * overwrites those listed, and writes the whole set back, so parameters not listed keep what the
 * panel showed. Sizes in pixels are first adapted to the picture by firstSize.
 */
#include "tools/actions/firstvalues.h"

#include "tools/actions/processbase.h"
#include "views/picture/firstsize.h"

#include <QHash>

namespace {

// One number type serves all kinds of parameters: true is kept as 1, and the widgets' setters
// convert it back through QVariant.
struct FirstValue {
    const char *name;
    double value;
    bool inPixels = false; // more on a large picture
};
using Values = QList<FirstValue>;

} // namespace

// The keys have to equal the action's name, and the inner names its parameters, letter by letter.
// Nothing here reports a mismatch: the panel's value would simply stay.
static const QHash<QByteArray, Values> firstValues = {
    { "Aspect Pad", { { "ratio", 1 } } },
    { "Automatic deskew", { { "smooth", true } } }, // else it knows whole degrees only
    { "Band", { { "value", 20 } } },
    { "Blur", { { "value", 50 } } },
    { "Blur more", { { "value", 5, true } } },
    { "Blurred frame", { { "blur", 30 } } },
    { "Border", { { "frame1_width", 10, true } } },
    { "Border 3D", { { "size", 10, true } } },
    { "Canvas resize", { { "unit", 1 }, { "position", 4 } } }, // the whole picture, in the middle
    { "Crystallize", { { "scale", 10, true } } },
    { "Enhance edges", { { "value", 30 } } },
    { "Gammasat", { { "value", 1 } } },
    { "Halftone", { { "value", 0.3 } } },
    { "Inner Frame", { { "width", 5, true }, { "offset", 20, true } } },
    { "Lens", { { "value", 50 } } },
    { "Mono Mixer", { { "red", 30 }, { "green", 59 }, { "blue", 11 } } }, // as bright as the eye sees them
    { "Mosaic", { { "value", 8, true } } },
    { "Oil painting", { { "value", 3 } } },
    { "Oil painting 2", { { "value", 3 } } },
    { "Pointillize", { { "value", 6, true } } },
    { "Posterize", { { "count", 8 } } },
    { "QR Code", { { "scale", 8, true }, { "border", 32, true } } }, // four of its squares wide, as readers need
    { "Rotate", { { "smooth", true }, { "crop", true } } },
    { "Sepia", { { "value", 50 } } },
    { "Sharpen", { { "value", 50 } } },
    { "Soften", { { "value", 50 } } },
    { "Solarize", { { "value", 128 } } },
    { "Spread", { { "value", 4, true } } },
    { "Swirl", { { "value", 45 } } },
    { "Text", { { "fontUnit", 1 }, { "fontSize", 5 }, { "outlineSize", 0.3 } } }, // in percent, or photos get a speck
    { "Tile", { { "value", 16, true } } },
    { "Waves", { { "value1", 60, true }, { "value3", 5, true } } },
};

void showFirstValues(const ProcessBase *action, QWidget *panel, const QSize &picture)
{
    // The whole set is needed, since FieldPanel::setParams asks for every field, not just for the
    // changed ones.
    ProcessParams params = action->params(panel);
    // An action without an entry gives an empty list, so its values go back unchanged.
    for (const FirstValue &first : firstValues.value(action->name()))
        params[first.name] = first.inPixels ? firstSize(int(first.value), picture) : first.value;
    action->setParams(panel, params);
}
