// Actions that draw something around the picture, or along its edges.
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/paintable.h"
#include "tools/actions/positions.h"
#include "views/edit/bitmapprocesses.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/formbinder.h"

#include <QCoreApplication>
#include <QFormLayout>
#include <QGroupBox>
#include <QPainterPath>
#include <QRadioButton>
#include <QSlider>

#include <array>

// ---- Border ----

static QString frameName(int number, const char *part)
{
    // Number counts from 1, though the frames are indexed from 0: frameName(1, "width") gives
    // "frame1_width".
    return QString("frame%1_%2").arg(number).arg(part);
}

// Rows that take no room while they are switched off.
class SwitchedGroup : public QGroupBox {
public:
    // The rows sit in a widget of their own inside the box, because a group box that is switched
    // off only disables its children, and hiding that widget is what frees the room.
    SwitchedGroup(const QString &title, bool checked, QWidget *parent)
        : QGroupBox(title, parent)
    {
        setFlat(true);
        setCheckable(true);
        setChecked(checked);
        auto *content = new QWidget(this);
        // Set by hand for the start, since the connection below is made after setChecked and sees
        // later switches only.
        content->setVisible(checked);
        connect(this, &QGroupBox::toggled, content, &QWidget::setVisible);
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(content);
        rows = new QFormLayout(content);
        rows->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
    }

    // Public, so that the panel can append its rows. What is added here becomes a child of the
    // hidden or shown content widget.
    QFormLayout *rows;
};

// Only the background colour and the two check boxes are registered as fields. The frames and the
// shadow are read and written by hand, because their switches decide what is stored: a frame that
// is off has width -1, and a shadow that is off has no parameters at all.
class DlgConvertBorder : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertBorderClass)

public:
    DlgConvertBorder();
    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

private:
    struct Frame {
        SwitchedGroup *group;
        QSpinBox *width, *radius;
        MyColorButton *color;
    };

    SwitchedGroup *addGroup(const QString &title, bool checked);
    QSpinBox *addNumber(SwitchedGroup *group, const QString &label, int minimum, int maximum, int value);
    MyColorButton *addColorTo(SwitchedGroup *group, const QColor &color);

    // From the outside to the inside. Index 0 belongs to the parameters that begin with "frame1_".
    Frame frames[3];
    SwitchedGroup *shadow;
    QSpinBox *shadowRadius, *shadowDepth;
    QComboBox *shadowDirection;
    MyColorButton *shadowColor;
};

DlgConvertBorder::DlgConvertBorder()
{
    addColor("back_color", tr("Background color"), Qt::white);
    addCheckBox("enlarge", tr("Enlarge"), true);
    const struct {
        QString title;
        int width;
        QColor color;
    } defaults[]
        = { { tr("Frame 1"), 10, Qt::white }, { tr("Frame 2"), 1, Qt::black }, { tr("Frame 3"), 2, Qt::white } };
    for (int i = 0; i < 3; ++i) {
        // Only the outermost frame is on at first.
        SwitchedGroup *group = addGroup(defaults[i].title, i == 0);
        frames[i].group = group;
        // A width of 0 is allowed and differs from a frame that is off: it takes no space, but its
        // radius still rounds what lies within.
        frames[i].width = addNumber(group, tr("Width"), 0, 999, defaults[i].width);
        frames[i].width->setSuffix(" " + tr("pixels"));
        frames[i].color = addColorTo(group, defaults[i].color);
        frames[i].radius = addNumber(group, tr("Rounded corner"), 0, 255, 0);
    }

    shadow = addGroup(tr("Drop shadow"), false);
    // Starts at 1, because BorderShadow takes a radius below 1 to mean that there is no shadow.
    shadowRadius = addNumber(shadow, tr("Radius"), 1, 99, 3);
    shadowDepth = addNumber(shadow, tr("Depth"), 0, 99, 3);
    shadowColor = addColorTo(shadow, QColor(90, 90, 90));
    shadowDirection = new QComboBox(shadow);
    shadowDirection->addItems(positionNames());
    // Index 4 is the middle of three rows of three, so the shadow has no shift at first and shows
    // evenly on all sides.
    shadowDirection->setCurrentIndex(4);
    shadow->rows->addRow(tr("Direction"), shadowDirection);
    // This combo box isn't a registered field, so it has to report its changes itself.
    onEveryChange({ shadowDirection }, this, [this] { emit settingsChanged(); });
    addCheckBox("antialias", tr("Use anti-aliasing"));
}

SwitchedGroup *DlgConvertBorder::addGroup(const QString &title, bool checked)
{
    auto *group = new SwitchedGroup(title, checked, this);
    // Switching a group changes the parameters even if no number in it was touched.
    connect(group, &QGroupBox::toggled, this, &DlgConvertPanel::settingsChanged);
    addWide(group);
    return group;
}

QSpinBox *DlgConvertBorder::addNumber(SwitchedGroup *group, const QString &label, int minimum, int maximum, int value)
{
    auto *box = new QSpinBox(group);
    box->setRange(minimum, maximum);
    box->setValue(value);
    // Adding the box to the layout moves it from the group into the content widget, so it
    // disappears with the other rows.
    group->rows->addRow(label, box);
    // Connected after the value is set, so that building the panel reports nothing.
    connect(box, qOverload<int>(&QSpinBox::valueChanged), this, &DlgConvertPanel::settingsChanged);
    return box;
}

MyColorButton *DlgConvertBorder::addColorTo(SwitchedGroup *group, const QColor &color)
{
    auto *button = new MyColorButton(group);
    button->setCurrentColor(color);
    group->rows->addRow(tr("Color"), button);
    connect(button, &MyColorButton::colorChanged, this, &DlgConvertPanel::settingsChanged);
    return button;
}

ProcessParams DlgConvertBorder::params() const
{
    // Starts from the registered fields and adds the rest.
    ProcessParams params = RowPanel::params();
    for (int i = 0; i < 3; ++i) {
        const Frame &frame = frames[i];
        params[frameName(i + 1, "radius")] = frame.radius->value();
        params[frameName(i + 1, "color")] = frame.color->currentColor();
        // Radius and colour are stored even for a frame that is off, but its width gives way to -1
        // as the sign for that.
        params[frameName(i + 1, "width")] = frame.group->isChecked() ? frame.width->value() : -1;
    }
    // When the shadow is off its four parameters are missing, which setParams and BorderShadow
    // both rely on.
    if (shadow->isChecked()) {
        params["shadow_radius"] = shadowRadius->value();
        params["shadow_depth"] = shadowDepth->value();
        params["shadow_direction"] = shadowDirection->currentIndex();
        params["shadow_color"] = shadowColor->currentColor();
    }
    return params;
}

// What is switched off keeps its values for the next time.
void DlgConvertBorder::setParams(const ProcessParams &params)
{
    RowPanel::setParams(params);
    for (int i = 0; i < 3; ++i) {
        const Frame &frame = frames[i];
        const int width = params.integer(frameName(i + 1, "width"));
        frame.group->setChecked(width >= 0);
        // The spin box would clamp -1 to 0, and the width last shown would be lost.
        if (width >= 0)
            frame.width->setValue(width);
        frame.color->setCurrentColor(toColor(params.required(frameName(i + 1, "color"))));
        frame.radius->setValue(params.integer(frameName(i + 1, "radius")));
    }
    // The presence of the radius alone stands for the switch, so the other three have to be stored
    // with it.
    shadow->setChecked(params.contains("shadow_radius"));
    if (shadow->isChecked()) {
        shadowRadius->setValue(params.integer("shadow_radius"));
        shadowDepth->setValue(params.integer("shadow_depth"));
        shadowDirection->setCurrentIndex(params.integer("shadow_direction"));
        shadowColor->setCurrentColor(toColor(params.required("shadow_color")));
    }
}

struct BorderFrame {
    int width; // below 0: there is none
    int radius;
    QColor color;

    // A frame that is off counts as 0, so that its -1 doesn't shrink the total.
    int space() const { return std::max(width, 0); }
};

// Without a shadow, margin and shift stay zero and the colour stays unset, so drawBorder can add
// up its sizes without asking whether there is one.
struct BorderShadow {
    BorderShadow(const ZOV_BITMAP *image, const ProcessParams &params)
    {
        // The parameter may be missing, which gives 0 here. The others are read only once the
        // radius shows that they exist.
        radius = params.value("shadow_radius").toInt();
        if (radius < 1)
            return;
        // Column and row of the direction each become -1, 0 or 1. Direction 5 with depth 3 gives 5
        // % 3 - 1 = 1 and 5 / 3 - 1 = 0, a shift of (3, 0) to the right. A direction outside 0 to
        // 8 gives no shift.
        const int depth = params.integer("shadow_depth"), direction = params.integer("shadow_direction");
        // Room for the blur to fade out, at least 16 pixels: radius 3 gives 16, radius 20 gives
        // 40.
        margin = std::max(2 * radius, 16);
        // Towards the named side.
        if (direction >= 0 && direction <= 8)
            shift = QPoint(direction % 3 - 1, direction / 3 - 1) * depth;
        color = paintColor(image, params, "shadow_color");
    }

    int radius;
    int margin = 0;
    QPoint shift;
    QColor color;
};

static void fillRounded(QPainter &painter, const QRect &rect, int radius, const QColor &color)
{
    // A pen would add an outline that reaches beyond the rectangle.
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawRoundedRect(rect, radius, radius);
}

// The frames from the outside to the inside, and the picture within. Where it isn't enlarged, they cover its edge.
static void paintFrames(
    QPainter &painter, QRect area, const std::array<BorderFrame, 3> &frames, const QImage &picture, bool enlarge)
{
    // The radius of the last frame drawn, which rounds the picture's corners too. It stays 0 if
    // all frames are off.
    int innerRadius = 0;
    for (const BorderFrame &frame : frames) {
        if (frame.width < 0)
            continue;
        // Each frame is painted as a full area, and what follows covers its middle, so just a band
        // of its width remains.
        fillRounded(painter, area, frame.radius, frame.color);
        // With widths 10, -1 and 2, an area 200 pixels wide shrinks to 180 and then to 176; the
        // frame that is off is skipped.
        area.adjust(frame.width, frame.width, -frame.width, -frame.width);
        innerRadius = frame.radius;
    }
    // Here the remaining area has the size of the picture, so the picture moves to its corner and
    // only the rounding cuts it.
    if (enlarge) {
        QPainterPath corners;
        corners.addRoundedRect(area, innerRadius, innerRadius);
        painter.setClipPath(corners);
        painter.drawImage(area.topLeft(), picture);
    } else {
        // Without enlarging, the picture stays at its old position and the clip leaves out the
        // part under frames and shadow.
        painter.setClipRect(area);
        painter.drawImage(0, 0, picture);
    }
}

static int drawBorder(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params)
{
    if (int status = makePaintable(image))
        return status;

    std::array<BorderFrame, 3> frames;
    int space = 0;
    for (int i = 0; i < 3; ++i) {
        frames[i] = { params.integer(frameName(i + 1, "width")), params.integer(frameName(i + 1, "radius")),
            paintColor(image, params, frameName(i + 1, "color")) };
        // The total for one side; it counts twice in each direction when the picture grows.
        space += frames[i].space();
    }
    const BorderShadow shadow(image, params);
    // A part of a picture can't grow.
    const bool enlarge = params.flag("enlarge") && !region;
    // The shift is added on both sides, not just where the shadow falls, so the picture stays in
    // the middle. With radius 3, depth 3 and direction 5 this is (19, 16). A frame of 10 makes
    // inner (29, 26), and a picture of 100 x 80 grows to 158 x 132.
    const QPoint outside(shadow.margin + std::abs(shadow.shift.x()), shadow.margin + std::abs(shadow.shift.y()));
    const QPoint inner = outside + QPoint(space, space);
    const QSize size
        = QSize(image->width, image->height) + (enlarge ? QSize(2 * inner.x(), 2 * inner.y()) : QSize(0, 0));

    // A second bitmap is needed because the picture is still a source while the frames are
    // painted. It replaces the picture only at the end, after the steps that can fail.
    ZovScopedBitmap canvas;
    if (!zovAllocateBitmap(&canvas, image->type, 4, size.width(), size.height()))
        return ZOV_NO_MEMORY;
    if (!fitsImage(&canvas))
        return ZOV_TYPE_NOT_SUPPORTED;
    zovCopyBitmapProperties(&canvas, image);
    sharedImage(&canvas).fill(paintColor(image, params, "back_color"));
    // The outer edge of the frames. In the example above it starts at (19, 16) and measures 120 x
    // 100, the picture with 10 pixels on each side.
    const QRect outer(outside, size - 2 * QSize(outside.x(), outside.y()));
    const bool smooth = params.flag("antialias");
    if (shadow.radius >= 1) {
        // The search ends before the last frame, so the result can always be dereferenced: if all
        // frames are off, it is the third one, and its radius shapes the shadow.
        const auto outermost
            = std::find_if(frames.begin(), frames.end() - 1, [](const BorderFrame &frame) { return frame.width >= 0; });
        // The shadow is painted and blurred before the frames, which would otherwise be blurred
        // with it.
        paintOn(&canvas, [&](QPainter &painter) {
            painter.setRenderHint(QPainter::Antialiasing, smooth);
            fillRounded(painter, outer.translated(shadow.shift), outermost->radius, shadow.color);
        });
        // The panel's largest radius gives 198, but stored parameters may hold more, so the blur
        // is capped at 254.
        if (int status = zovStackBlur(&canvas, nullptr, std::min(2 * shadow.radius, 254)))
            return status;
    }

    paintOn(&canvas, [&](QPainter &painter) {
        painter.setRenderHint(QPainter::Antialiasing, smooth);
        paintFrames(painter, outer, frames, sharedImage(image), enlarge);
    });
    // Kept now, because after the delivery the image has the canvas's size.
    const QSize before(image->width, image->height);
    zovDeliverBitmap(&canvas, image, nullptr);
    // Tells where the old picture lies in the new one: moved by inner if it has grown, else at the
    // origin.
    placeRegions(image, before, QRectF(enlarge ? inner : QPoint(), before));
    return 0;
}

// ---- The other frames ----

class DlgConvert3DBorder : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvert3DBorderClass)

public:
    DlgConvert3DBorder()
    {
        addIntegerSlider("size", tr("Intensity"), 1, 64, 1);
        addColor("color", tr("Color"), Qt::white);
    }
};

// With width and offset both 0, as the panel begins, drawInnerFrame changes nothing: the band is
// empty and no line is drawn.
class DlgConvertInnerFrame : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertInnerFrameClass)

public:
    DlgConvertInnerFrame()
    {
        addColor("color", tr("Color"), Qt::white);
        addInteger("width", tr("Width"), 0, 99999, 0);
        addColor("fill_color", tr("Fill color"), QColor(0, 0, 0, 128), true);
        addInteger("offset", tr("Offset"), 0, 99999, 0);
    }
};

class DlgConvertBlurredFrame : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertBlurredFrameClass)

public:
    DlgConvertBlurredFrame()
    {
        auto *square = new QRadioButton(tr("Square"), this);
        auto *fixed = new QRadioButton(tr("Width"), this);
        square->setChecked(true);
        // Both number boxes share one widget, so that they fit into one row and can be enabled
        // together.
        auto *size = new QWidget(this);
        auto *row = new QHBoxLayout(size);
        row->setContentsMargins(0, 0, 0, 0);
        QSpinBox *sides[2];
        for (QSpinBox *&side : sides) {
            side = new QSpinBox(size);
            side->setRange(2, 9999);
            side->setValue(1024);
        }
        row->addWidget(sides[0]);
        row->addWidget(new QLabel(tr(" X "), size));
        row->addWidget(new QLabel(tr("Height"), size));
        row->addWidget(sides[1]);
        addWide(square);
        addRow(fixed, size);
        // True stands for the square. The square button was checked before this, so the start
        // isn't reported as a change.
        addEither("square", square, fixed);
        addField("width", sides[0]);
        addField("height", sides[1]);
        addIntegerSlider("blur", tr("Blur"), 1, 100, 1);
        // The two sizes count only for the fixed choice; drawBlurredFrame ignores them for a
        // square.
        enableWith(fixed, { size });
    }
};

static int drawInnerFrame(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    if (int status = makePaintable(image))
        return status;
    // Held as double, so that half of an odd line width isn't cut off below.
    const double offset = params.integer("offset"), width = params.integer("width");
    const QColor color = paintColor(image, params, "color"), fillColor = paintColor(image, params, "fill_color");
    const QRectF all(0, 0, image->width, image->height), inner = all.adjusted(offset, offset, -offset, -offset);
    paintOn(image, [&](QPainter &painter) {
        // A path fills by the odd-even rule, so the second rectangle becomes a hole and only the
        // band around it is coloured.
        QPainterPath band;
        band.addRect(all);
        // An offset of half the shorter side or more leaves no inner area: at 100 x 80, an offset
        // of 40 gives height 0, and the whole picture is filled.
        if (inner.isValid())
            band.addRect(inner);
        painter.fillPath(band, fillColor);
        // Has to be checked, because a pen of width 0 still draws a line one pixel wide.
        if (width > 0) {
            // The pen paints half its width to either side, so the line is centred between its
            // edges. Offset 20 and width 5 give 22.5, and the line covers 20 to 25.
            const double middle = offset + width / 2;
            painter.setPen(QPen(color, width, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
            painter.setBrush(Qt::NoBrush);
            painter.drawRect(all.adjusted(middle, middle, -middle, -middle));
        }
    });
    return 0;
}

static int drawBlurredFrame(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    // A square takes the longer side, so the picture fits in without being made smaller.
    const int longest = std::max(image->width, image->height);
    const bool square = params.flag("square");
    const int width = square ? longest : params.integer("width"), height = square ? longest : params.integer("height");
    if (width < 1 || height < 1)
        return ZOV_BAD_ARGUMENT;

    // The background covers the frame.
    ZovScopedBitmap background;
    // The smallest size with the picture's proportions that covers the frame, computed in 64 bits
    // since the products may exceed an int. For 400 x 200 in a frame of 1024 x 1024, wide is 1024
    // * 400 / 200 = 2048, while high stays 1024 because 1024 * 200 / 400 is only 512.
    const qint64 wide = std::max<qint64>(width, qint64(height) * image->width / image->height);
    const qint64 high = std::max<qint64>(height, qint64(width) * image->height / image->width);
    // A very narrow picture can need a background that doesn't fit into an int, so this comes
    // before the casts.
    if (wide > INT_MAX || high > INT_MAX)
        return ZOV_NO_MEMORY;
    if (int status = zovResize(image, &background, int(wide), int(high), ZOV_RESIZE_TRIANGLE))
        return status;
    // Cuts the overhang off before the blur, which then has fewer pixels to go through.
    if (int status = zovResizeCanvas(&background, nullptr, width, height, nullptr, 4))
        return status;
    // The blur is in thousandths of the longer side, so it looks alike at all sizes: 30 at 1024
    // gives 30. At 500, a blur of 1 comes to 0 and is left out; 100 at 4000 would be 400 and is
    // capped at 254.
    const int radius = qBound(0, int(qint64(params.integer("blur")) * std::max(width, height) / 1000), 254);
    if (int status = radius ? zovStackBlur(&background, nullptr, radius) : 0)
        return status;

    ZovScopedBitmap picture;
    if (int status
        = zovResizeFit(image, &picture, width, height, ZOV_FIT_KEEP_RATIO | ZOV_FIT_ENLARGE, ZOV_RESIZE_TRIANGLE))
        return status;
    // The whole picture in the middle of the frame. In the example above it becomes 1024 x 512 and
    // starts at (0, 256).
    const QRect place((width - picture.width) / 2, (height - picture.height) / 2, picture.width, picture.height);
    if (int status = zovBlendBitmap(&picture, nullptr, &background, place.x(), place.y(), 255, false))
        return status;
    // Read before the delivery, which replaces the image; placeRegions needs the old size with the
    // new place.
    const QSize before(image->width, image->height);
    zovDeliverBitmap(&background, image, nullptr);
    placeRegions(image, before, place);
    return 0;
}

// The same names are keys in the table of firstvalues.cpp, so renaming an action here means
// renaming it there. Only the 3D border has a function that writes its parameters as text.
static const TableAction::Row rows[] = {
    { ProcessBase::Frame, QT_TRANSLATE_NOOP("Convert", "Blurred frame"), nullptr, newPanel<DlgConvertBlurredFrame>,
        drawBlurredFrame, nullptr },
    { ProcessBase::Frame, QT_TRANSLATE_NOOP("Convert", "Border"), nullptr, newPanel<DlgConvertBorder>, drawBorder,
        nullptr },
    { ProcessBase::Frame, QT_TRANSLATE_NOOP("Convert", "Border 3D"), nullptr, newPanel<DlgConvert3DBorder>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            uchar color[4];
            // Fills the array with the colour as it suits this image, in the form that the library
            // call takes.
            paintColor(image, params, "color", color);
            return zovBorder3D(image, nullptr, nullptr, color, params.integer("size"));
        },
        [](const ProcessParams &params) {
            // The fourth byte is read but left out of the text. Size 1 in white gives "-border3d 1
            // 255 255 255".
            uchar color[4];
            params.rgbaValue(color, "color");
            return QString("-border3d %1 %2 %3 %4")
                .arg(params.integer("size"))
                .arg(color[0])
                .arg(color[1])
                .arg(color[2]);
        } },
    { ProcessBase::Frame, QT_TRANSLATE_NOOP("Convert", "Inner Frame"), nullptr, newPanel<DlgConvertInnerFrame>,
        drawInnerFrame, nullptr },
};

void addFrames(ActionList &list)
{
    addTableActions(list, rows);
}
