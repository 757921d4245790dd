// Actions that move, mirror or trim the pixels as they are, and the resolution.
#include "image/zovfrontend.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/corners.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/paintable.h"
#include "tools/actions/positions.h"
#include "views/edit/bitmapprocesses.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/formbinder.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QGroupBox>
#include <QRadioButton>
#include <QtMath>

// ---- Panels ----

class DlgConvertAutoCrop : public RowPanel {
    // The macro's text is the context under which tr() looks up this class's strings. It differs
    // from the class name, so translations are found only as long as the text stays as it is.
    Q_DECLARE_TR_FUNCTIONS(DlgConvertAutoCropClass)

public:
    // Both crops use this panel. RowPanel keeps the registered fields, while the four side boxes
    // are outside it and are carried by params() and setParams() below.
    DlgConvertAutoCrop()
    {
        auto *fromPixel = new QRadioButton(tr("Color of pixel at"), this);
        auto *corner = new QComboBox(this);
        corner->addItems(cornerNames());
        addRow(fromPixel, corner);
        auto *fixed = new QRadioButton(tr("Color"), this);
        auto *color = new MyColorButton(this);
        color->setCurrentColor(Qt::white);
        addRow(fixed, color);
        fixed->setChecked(true);
        enableWith(fromPixel, { corner });
        enableWith(fixed, { color });
        // The numbers are what scripts store under "method" and what borderColor() and
        // autoCropArguments() test: 0 takes the colour from the picture, 1 takes the "color"
        // field.
        addChoice("method", { { fixed, 1 }, { fromPixel, 0 } });
        addField("position", corner);
        addField("color", color);
        addInteger("tolerance", tr("Tolerance"), 0, 255, 0);

        auto *edges = new QWidget(this);
        auto *layout = new QGridLayout(edges);
        layout->setContentsMargins(0, 0, 0, 0);
        const QString names[] = { tr("Top"), tr("Bottom"), tr("Left"), tr("Right") };
        // The index does double duty: it places the box in the grid (Top and Bottom in the first
        // row, Left and Right in the second) and it is the number of the side's bit in
        // "direction". Reordering the names would change the meaning of stored scripts.
        for (int i = 0; i < 4; ++i) {
            auto *side = new QCheckBox(names[i], edges);
            side->setChecked(true);
            // The side boxes are not added as fields, so their changes have to be announced here
            // by hand.
            connect(side, &QCheckBox::toggled, this, &DlgConvertPanel::settingsChanged);
            layout->addWidget(side, i / 2, i % 2);
            sides.append(side);
        }
        addRow(tr("Edges:"), edges);
    }

    ProcessParams params() const override
    {
        ProcessParams params = RowPanel::params();
        uint direction = 0;
        // Box i sets bit i: with only Top and Left checked the result is 1 | 4 = 5.
        for (int i = 0; i < sides.size(); ++i)
            direction |= sides[i]->isChecked() ? 1u << i : 0;
        params["direction"] = direction;
        return params;
    }

    // Scripts from before the sides could be chosen mean all of them.
    void setParams(const ProcessParams &params) override
    {
        const uint direction = params.contains("direction") ? params.value("direction").toUInt() : uint(ZOV_SIDE_ALL);
        // The shift binds tighter than the &, so this tests bit i alone. A stored 5 checks Top and
        // Left and clears the other two.
        for (int i = 0; i < sides.size(); ++i)
            sides[i]->setChecked(direction & 1u << i);
        RowPanel::setParams(params);
    }

private:
    QList<QCheckBox *> sides; // in the order of the library's bits
};

class DlgConvertOffset : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertOffset)

public:
    // Positive values mean right for "horz" and up for "vert", as the slider ends say. shift()
    // turns the vertical one round for the library.
    DlgConvertOffset()
    {
        addShift("horz", tr("Offset X"), tr("Left"), tr("Right"));
        addShift("vert", tr("Offset Y"), tr("Down"), tr("Up"));

        auto *area = new QGroupBox(tr("Empty Area"), this);
        auto *layout = new QGridLayout(area);
        auto *fill = new QRadioButton(tr("Background color"), area);
        auto *repeat = new QRadioButton(tr("Repeat edges pixels"), area);
        auto *wrap = new QRadioButton(tr("Wrap image around"), area);
        auto *color = new MyColorButton(area);
        color->setCurrentColor(Qt::black);
        layout->addWidget(fill, 0, 0);
        layout->addWidget(color, 0, 1, Qt::AlignLeft);
        layout->addWidget(repeat, 1, 0, 1, 2);
        layout->addWidget(wrap, 2, 0, 1, 2);
        wrap->setChecked(true);
        enableWith(fill, { color });
        addWide(area);
        addField("color", color);
        // shift() hands these numbers on unchanged as the method of the offset, so they have to
        // agree with what offsetWithRegions() expects. The colour button is tied to the first
        // choice alone.
        addChoice("method", { { fill, 0 }, { repeat, 1 }, { wrap, 2 } });
    }

private:
    void addShift(const QString &name, const QString &label, const QString &less, const QString &more)
    {
        addSliderEnds(less, more);
        addIntegerSlider(name, label, -6000, 6000, 0)->setSuffix(" " + tr("pixels"));
    }
};

class DlgConvertSymetry : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertSymetry)

public:
    // The index in the combo box is the stored method. The first three go straight to
    // zovSymmetry(), and the last selects the radial operation, the only one that reads the angle
    // and the sides.
    DlgConvertSymetry()
    {
        QComboBox *methods = addCombo("method", tr("Method"),
            { tr("Horizontal"), tr("Vertical"), tr("Vertical and Horizontal"), tr("Kaleidoscope") });
        QSpinBox *angle = addInteger("angle", tr("Angle"), 0, 180, 0);
        QSpinBox *sides = addInteger("sides", tr("Sides"), 2, 99, 2);
        // The pointers are captured by value, because the lambda outlives this constructor's local
        // variables.
        const auto enable = [=](int method) {
            for (QWidget *control : { angle, sides })
                control->setEnabled(method == Kaleidoscope);
        };
        // The connection reports later changes only, so the state for the initial method is set
        // once by hand.
        enable(methods->currentIndex());
        connect(methods, qOverload<int>(&QComboBox::currentIndexChanged), this, enable);
    }

    // Has to equal the place of "Kaleidoscope" in the list above. It is public because
    // makeSymmetric() compares with it.
    enum { Kaleidoscope = 3 };
};

class DlgConvertMirror : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertMirrorClass)

public:
    DlgConvertMirror() { addRadios("method", QString(), { { tr("Vertical"), 0 }, { tr("Horizontal"), 1 } }, 1); }
};

class DlgConvertAutoDeskew : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertAutoDeskew)

public:
    DlgConvertAutoDeskew()
    {
        addColor("color", tr("Background color"), Qt::white);
        addCheckBox("smooth", tr("Smooth"));
    }
};

class DlgConvertDpi : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertDpiClass)

public:
    // Zero stands for a field left unfilled. resolutionOf() then uses the other one, and with both
    // at zero setResolution() changes nothing.
    DlgConvertDpi()
    {
        addInteger("x", tr("X"), 0, 9999, 0);
        addInteger("y", tr("Y"), 0, 9999, 0);
        addCheckBox("keep", tr("Keep print size"));
    }
};

// ---- Operations ----

static void borderColor(const ZOV_BITMAP *image, const ProcessParams &params, uchar *rgba)
{
    // Method 0 reads the colour from the picture itself, so the result depends on the image and
    // has to be fetched before any pixels are cut away.
    if (params.integer("method") == 0)
        cornerColor(image, params.integer("position"), rgba);
    else
        params.rgbaValue(rgba, "color");
}

static int autoCrop(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4] = {};
    borderColor(image, params, color);
    return autoCropWithRegions(image, nullptr, color, params.integer("tolerance"), params.integer("direction"));
}

// The text is built from the settings alone. With method 0 the colour is known only once there is
// a picture, so the result is empty. Otherwise tolerance 10 with white gives "-autocrop 10 255 255
// 255 ", without the alpha value.
static QString autoCropArguments(const ProcessParams &params)
{
    if (params.integer("method") == 0)
        return QString();
    uchar color[4];
    params.rgbaValue(color, "color");
    return QString("-autocrop %1 %2 %3 %4 ").arg(params.integer("tolerance")).arg(color[0]).arg(color[1]).arg(color[2]);
}

static int zealousCrop(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4] = {};
    borderColor(image, params, color);
    const int tolerance = params.integer("tolerance");
    // Named regions follow the edges; strips that vanish inside the picture move them little.
    if (ZOV::xmpMentions(image->metadata, "Region")) {
        // This first pass cuts the outer borders with the same colour and tolerance, and moves the
        // regions along with them. What is left for the second pass is mainly the strips inside.
        if (int status = autoCropWithRegions(image, nullptr, color, tolerance, ZOV_SIDE_ALL))
            return status;
    }
    // Taken after the first pass, not before it. The regions already fit the picture cropped
    // there, so the older size would count the removed borders twice.
    const QSize before(image->width, image->height);
    if (int status = zovZealousCrop(image, nullptr, color, tolerance))
        return status;
    // The new size is read after the crop, and the regions are fitted from the old picture to the
    // whole of the new one, as after a resize.
    placeRegions(image, before, QRectF(0, 0, image->width, image->height));
    return 0;
}

static int shift(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4];
    paintColor(image, params, "color", color);
    // The uncovered area is filled opaquely, whatever alpha the chosen colour has.
    color[3] = 255;
    // The panel counts upwards as positive and the library's offset gets the opposite sign: "vert"
    // 10 is passed as -10.
    return offsetWithRegions(
        image, nullptr, { params.integer("horz"), -params.integer("vert") }, color, params.integer("method"));
}

static int makeSymmetric(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    const int method = params.integer("method");
    // The panel and the scripts hold the angle in degrees, while the library call takes radians.
    return method == DlgConvertSymetry::Kaleidoscope
        ? zovRadialSymmetry(image, nullptr, params.integer("sides"), qDegreesToRadians(params.real("angle")))
        : zovSymmetry(image, nullptr, method);
}

static int deskew(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4];
    paintColor(image, params, "color", color);
    // Deskewing may change the picture's size, so the old one is kept for turnRegions().
    const QSize before(image->width, image->height);
    if (int status = zovAutoDeskew(image, nullptr, 0.4, params.flag("smooth"), color))
        return status;
    // The angle is too small to matter to them.
    turnRegions(image, before, 0);
    return 0;
}

// Who fills one of the two fields means both directions.
static std::pair<int, int> resolutionOf(const ProcessParams &params)
{
    // With x 300 and y 0 the result is 300 for both. The first value is zero or less only if
    // neither field is filled, which is why setResolution() tests x alone.
    const int x = params.integer("x"), y = params.integer("y");
    return { x > 0 ? x : y, y > 0 ? y : x };
}

static int setResolution(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    const auto [x, y] = resolutionOf(params);
    if (x <= 0)
        return 0;
    // The pixels are scaled by new over old resolution, so that pixels divided by dpi, the printed
    // size, stays nearly the same. Without the flag only the numbers stored with the picture
    // change.
    if (params.flag("keep")) {
        // Many files name no resolution.
        const auto scaled = [](qint64 pixels, int newDpi, int oldDpi) {
            // This also keeps the division below from dividing by zero.
            oldDpi = oldDpi > 0 ? oldDpi : 72;
            // Rounds up, so a picture that has pixels never shrinks to none: 1000 pixels from 72
            // to 300 dpi give (300000 + 71) / 72 = 4167. The product is formed in 64 bits and
            // capped before it becomes an int.
            return int(std::min<qint64>((pixels * newDpi + oldDpi - 1) / oldDpi, INT_MAX));
        };
        const QSize before(image->width, image->height);
        // Each direction uses its own old resolution, so pictures with unequal ones are scaled
        // differently in width and height. This has to run before xDpi and yDpi are overwritten
        // below.
        const int status = zovResize(image, nullptr, scaled(image->width, x, image->xDpi),
            scaled(image->height, y, image->yDpi), ZOV_RESIZE_TRIANGLE);
        if (status)
            return status;
        placeRegions(image, before, QRectF(0, 0, image->width, image->height));
    }
    // Reached only if the resize succeeded or was not asked for, so after a failure the old
    // resolution stands. The picture's fields and its Exif data are set together to keep them in
    // agreement.
    image->xDpi = x;
    image->yDpi = y;
    zovExifSetResolution(image->metadata, x, y);
    return 0;
}

// Each row joins a name, a panel and the function that applies the panel's settings. The function
// after that writes them as command-line text, or is nullptr where there is none.
// QT_TRANSLATE_NOOP only marks the names for translation, under the context "Convert".
static const TableAction::Row rows[] = {
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Automatic crop"), nullptr, newPanel<DlgConvertAutoCrop>,
        autoCrop, autoCropArguments },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Zealous crop"), nullptr, newPanel<DlgConvertAutoCrop>,
        zealousCrop, nullptr },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Offset"), nullptr, newPanel<DlgConvertOffset>, shift,
        nullptr },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Symmetry"), nullptr, newPanel<DlgConvertSymetry>,
        makeSymmetric, nullptr },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Mirror"), nullptr, newPanel<DlgConvertMirror>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // Method 0, "Vertical", becomes true here and "-yflip" in the text below. Both have to
            // be changed together.
            return flipWithRegions(image, nullptr, nullptr, !params.integer("method"));
        },
        [](const ProcessParams &params) { return QString(params.integer("method") ? "-xflip" : "-yflip"); }, true },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Automatic deskew"), nullptr, newPanel<DlgConvertAutoDeskew>,
        deskew, nullptr },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Set DPI"), nullptr, newPanel<DlgConvertDpi>, setResolution,
        [](const ProcessParams &params) { return QString("-dpi %1").arg(resolutionOf(params).first); }, true },
};

void addGeometry(ActionList &list)
{
    addTableActions(list, rows);
}
