// Actions that cut the picture or add to it, without resampling.
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/paintable.h"
#include "tools/actions/positions.h"
#include "tools/actions/sizepanel.h"
#include "views/edit/bitmapprocesses.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/formbinder.h"

#include <QCoreApplication>
#include <QRadioButton>

// ---- Crop ----

class DlgConvertCrop : public RowPanel {
    // Translations are looked up under this context, which is not quite the name of the class.
    // Another spelling would lose them.
    Q_DECLARE_TR_FUNCTIONS(DlgConvertCropClass)

public:
    // Offers the same crop in two ways, as a rectangle or as margins. Each way has four boxes of
    // its own, of which only those under the checked button can be edited.
    DlgConvertCrop()
    {
        fromPosition = addGroup(tr("from position"), { tr("X"), tr("Y"), tr("Width"), tr("Height") }, &position);
        fromEdge = addGroup(tr("from edge"), { tr("Top"), tr("Bottom"), tr("Left"), tr("Right") }, &margins);
        fromEdge->setChecked(true);
        // The two buttons exclude each other, so the signal of one reports a switch in either
        // direction.
        connect(fromEdge, &QRadioButton::toggled, this, &DlgConvertPanel::settingsChanged);
    }

    // Both methods share the keys value_1 to value_4, and "method" tells how to read them: 0 for
    // X, Y, width and height, 1 for top, bottom, left and right. Values in the unchecked group are
    // not stored.
    ProcessParams params() const override
    {
        ProcessParams params;
        params["method"] = int(fromEdge->isChecked());
        const QList<QSpinBox *> &boxes = fromEdge->isChecked() ? margins : position;
        for (int i = 0; i < boxes.size(); ++i)
            params[QString("value_%1").arg(i + 1)] = boxes[i]->value();
        return params;
    }

    void setParams(const ProcessParams &params) override
    {
        // The button is chosen by the same key that picks the boxes, so four margins can't land in
        // the rectangle's boxes. The other group keeps what it shows.
        const bool edge = params.integer("method");
        (edge ? fromEdge : fromPosition)->setChecked(true);
        const QList<QSpinBox *> &boxes = edge ? margins : position;
        for (int i = 0; i < boxes.size(); ++i)
            boxes[i]->setValue(params.integer(QString("value_%1").arg(i + 1)));
    }

private:
    // The order of the names becomes the order of the boxes in the list, and so the number in each
    // value_ key. Reordering the names changes what stored parameters mean.
    QRadioButton *addGroup(const QString &title, const QStringList &names, QList<QSpinBox *> *boxes)
    {
        auto *button = new QRadioButton(title, this);
        addRow(button, new QLabel(tr("(pixels)"), this));
        for (const QString &name : names) {
            auto *box = new QSpinBox(this);
            box->setRange(0, 99999);
            addRow(name, box);
            enableWith(button, { box });
            connect(box, qOverload<int>(&QSpinBox::valueChanged), this, &DlgConvertPanel::settingsChanged);
            boxes->append(box);
        }
        return button;
    }

    QRadioButton *fromPosition, *fromEdge;
    QList<QSpinBox *> position, margins;
};

// Both the announced size and the real crop come from area(), so that they can't drift apart.
class ProcessConvertCrop : public LibraryAction {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "Crop"); }
    const char *iconName() const override { return "cmd_crop.png"; }
    QWidget *createWidget() const override { return new DlgConvertCrop; }
    bool changesSize() const override { return true; }

    // The size may come out as zero or negative when the margins take up the whole picture; run()
    // refuses such a rectangle.
    void updateSize(ZOV_FILEINFO *info, const ProcessParams &params) const override
    {
        const ZOV_RECT rect = area(info->width, info->height, params);
        info->width = rect.width;
        info->height = rect.height;
    }

    // Only a rectangle can be written as an argument, for example "-crop 10 20 300 200". For
    // margins the text stays empty.
    QByteArray commandLine(const ProcessParams &params) const override
    {
        QByteArray text;
        if (params.integer("method") == 0) {
            text = "-crop";
            for (int i = 1; i <= 4; ++i)
                text += ' ' + QByteArray::number(value(params, i));
        }
        return text;
    }

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) const override
    {
        const ZOV_RECT rect = area(image->width, image->height, params);
        return rect.width > 0 && rect.height > 0 ? cropWithRegions(image, nullptr, rect) : ZOV_BAD_ARGUMENT;
    }

private:
    static int value(const ProcessParams &params, int number)
    {
        return params.integer(QString("value_%1").arg(number));
    }

    // Not clipped to the picture.
    static ZOV_RECT area(int width, int height, const ProcessParams &params)
    {
        const int first = value(params, 1), second = value(params, 2), third = value(params, 3),
                  last = value(params, 4);
        if (params.integer("method") == 0)
            return { first, second, third, last };
        // Computed in 64 bits and clamped, since parameters can also come from outside the panel
        // and its limit of 99999, and an int could overflow.
        const auto left = [](qint64 length, qint64 before, qint64 after) {
            return int(std::clamp<qint64>(length - before - after, INT_MIN, INT_MAX));
        };
        // With margins of 10 top, 20 bottom, 30 left and 40 right, a picture of 800 x 600 gives x
        // 30, y 10, width 730 and height 570.
        return { third, first, left(width, third, last), left(height, first, second) };
    }
};

// ---- Canvas ----

enum CanvasMode { NormalCanvas, SquareOfLongestSide, SquareOfShortestSide };

// Adds to the size rows of SizePanel a mode, a fill and a position. Relative sizes may be negative
// and absolute ones may not, so the panel keeps a set of values for each and swaps them when the
// box is toggled.
class DlgConvertCanvas : public SizePanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertCanvas)

public:
    DlgConvertCanvas();
    void setParams(const ProcessParams &params) override;

protected:
    // If the box was checked, this runs onRelativeChecked, so the absolute values and their
    // minimum of 0 are back before a preset is filled in.
    void prepareForPreset() override { relative->setChecked(false); }

private:
    // Holds pixels and lengths only. Percentages have no second set and are not swapped.
    struct SizeValues {
        int width = 0, height = 0;
        double widthDbl = 0, heightDbl = 0;
    };

    void onModeChanged(int mode);
    void onRelativeChecked(bool checked);

    QCheckBox *relative, *ratio, *orientation;
    MyColorButton *color;
    SizeValues hiddenValues; // relative ones while absolute ones are shown, and the other way round
};

DlgConvertCanvas::DlgConvertCanvas()
    : relative(new QCheckBox(tr("Relative"), this))
    , ratio(new QCheckBox(tr("Keep ratio"), this))
    , orientation(new QCheckBox(tr("Follow orientation"), this))
    , color(new MyColorButton(this))
{
    QComboBox *mode
        = addCombo("mode", tr("Mode"), { tr("Normal"), tr("Square - Longest side"), tr("Square - Shortest side") });
    addSizeRows();
    addWide(relative);
    addWide(orientation);
    // Scripts have it, but a canvas that keeps the shape of the picture is a matter of percent.
    ratio->setChecked(true);
    ratio->hide();

    auto *fill = new QRadioButton(tr("Background color"), this);
    auto *fromPixel = new QRadioButton(tr("Color of pixel at"), this);
    auto *corner = new QComboBox(this);
    corner->addItems(cornerNames());
    color->setCurrentColor(Qt::white);
    fill->setChecked(true);
    addRow(fill, color);
    QSpinBox *alpha = addInteger("alpha", tr("Alpha"), 0, 255, 255);
    addRow(fromPixel, corner);
    enableWith(fill, { color, alpha });
    enableWith(fromPixel, { corner });
    addCombo("position", tr("Position"), positionNames());

    addField("unit", units);
    addField("relative", relative);
    addField("ratio", ratio);
    addField("orientation", orientation);
    addField("color", color);
    // True stands for the color of a pixel and false for the background color, as run() reads it.
    addEither("colorFlag", fromPixel, fill);
    addField("colorAt", corner);
    // Each kind of unit has its own pair of keys, from which newSize() picks by "unit". A number
    // of pixels is thus never taken for a percentage.
    addField("width", width->pixels);
    addField("height", height->pixels);
    addField("width2", width->percent);
    addField("height2", height->percent);
    addField("width3", width->length);
    addField("height3", height->length);

    connect(mode, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgConvertCanvas::onModeChanged);
    connect(relative, &QCheckBox::toggled, this, &DlgConvertCanvas::onRelativeChecked);
}

// The square modes take their size from the picture alone, so everything that describes a size is
// out of use. The fill and the position still matter and stay.
void DlgConvertCanvas::onModeChanged(int mode)
{
    presets->setEnabled(mode == NormalCanvas);
    for (QWidget *widget : QWidgetList{ widthLabel, width, heightLabel, height, units, relative, orientation })
        widget->setVisible(mode == NormalCanvas);
}

void DlgConvertCanvas::onRelativeChecked(bool checked)
{
    forgetPreset();
    // Read before the minimum changes: raising it to 0 would first turn a relative -50 into 0, and
    // that would be remembered instead.
    const SizeValues shown
        = { width->pixels->value(), height->pixels->value(), width->length->value(), height->length->value() };
    // The new minimum must be in place before the hidden values are set, or negative ones would be
    // cut off.
    for (SizeBox *box : { width, height })
        box->setMinimumLength(checked ? -99999 : 0);
    width->pixels->setValue(hiddenValues.width);
    height->pixels->setValue(hiddenValues.height);
    width->length->setValue(hiddenValues.widthDbl);
    height->length->setValue(hiddenValues.heightDbl);
    // For example, 800 x 600 is shown when the box is checked: the boxes go to 0 x 0 and 800 x 600
    // is hidden. After typing -50 and unchecking it, 800 x 600 returns and -50 waits for the next
    // time.
    hiddenValues = shown;
}

void DlgConvertCanvas::setParams(const ProcessParams &params)
{
    ProcessParams complete = params;
    // Without the key run() fills with the background color, so the panel is set to show the same.
    if (!params.contains("colorFlag")) {
        complete["colorFlag"] = false;
        complete["colorAt"] = 0;
    }
    // The opacity is a number of its own.
    QColor opaque = toColor(params.value("color"));
    opaque.setAlpha(255);
    complete["color"] = opaque;
    SizePanel::setParams(complete);
}

// Works out the new size in newSize() for both the forecast and the run. The picture is never
// resampled; canvas is added or cut around the chosen position.
class ProcessConvertCanvasResize : public LibraryAction {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "Canvas resize"); }
    const char *iconName() const override { return "cmd_canvasResize.png"; }
    QWidget *createWidget() const override { return new DlgConvertCanvas; }
    bool changesSize() const override { return true; }
    void updateSize(ZOV_FILEINFO *info, const ProcessParams &params) const override;
    QByteArray commandLine(const ProcessParams &params) const override;

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) const override;

private:
    static QSize newSize(const QSize &image, int dpi, const ProcessParams &params);
};

QSize ProcessConvertCanvasResize::newSize(const QSize &image, int dpi, const ProcessParams &params)
{
    // A picture of 800 x 600 becomes 800 x 800 by its longest side and 600 x 600 by its shortest.
    // The other keys for the size are not read in these modes.
    const int longest = std::max(image.width(), image.height()), shortest = std::min(image.width(), image.height());
    switch (params.integer("mode")) {
    case SquareOfLongestSide:
        return { longest, longest };
    case SquareOfShortestSide:
        return { shortest, shortest };
    }

    const int unit = params.integer("unit");
    const char *const names[][2] = { { "width", "height" }, { "width2", "height2" }, { "width3", "height3" } };
    // The clamp keeps the index inside the table whatever number the parameters hold; a unit
    // beyond Inches reads the last pair.
    const auto &[widthName, heightName] = names[std::clamp<int>(unit, Pixels, Inches)];
    double width = params.real(widthName), height = params.real(heightName);
    // Swaps the sides when the request and the picture lie in opposite directions: 800 x 600 asked
    // for a picture of 600 x 900 becomes 600 x 800. A square on either side changes nothing,
    // because the comparisons are strict.
    if (params.flag("orientation")
        && ((width > height && image.height() > image.width()) || (width < height && image.height() < image.width())))
        std::swap(width, height);
    const bool relative = params.flag("relative");
    // A relative length is added to the side: -50 pixels on a side of 800 give 750. The sum is
    // made in 64 bits, as two large ints could overflow, and then clamped.
    const auto side = [&](double length, int side) {
        return int(std::clamp<qint64>(
            qint64(lengthInPixels(length, unit, side, dpi)) + (relative ? side : 0), INT_MIN, INT_MAX));
    };
    return { side(width, image.width()), side(height, image.height()) };
}

void ProcessConvertCanvasResize::updateSize(ZOV_FILEINFO *info, const ProcessParams &params) const
{
    const QSize size = newSize({ info->width, info->height }, info->xDpi, params);
    info->width = size.width();
    info->height = size.height();
}

int ProcessConvertCanvasResize::run(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) const
{
    uchar color[4] = {};
    if (params.value("colorFlag").toBool()) {
        cornerColor(image, params.integer("colorAt"), color);
    } else {
        paintColor(image, params, "color", color);
        // The fourth byte comes from the "alpha" key, whatever alpha the color itself has. A color
        // taken from a corner keeps the bytes that cornerColor gives.
        color[3] = uchar(params.integer("alpha"));
    }
    const QSize size = newSize({ image->width, image->height }, image->xDpi, params);
    // A size is empty as soon as one side is zero or negative, as when a relative length takes
    // away more than the picture has.
    return size.isEmpty() ? ZOV_BAD_ARGUMENT
                          : resizeCanvasWithRegions(image, nullptr, size, color, params.integer("position"));
}

QByteArray ProcessConvertCanvasResize::commandLine(const ProcessParams &params) const
{
    const int unit = params.integer("unit");
    // Only pixels and percent can be written as arguments; for lengths the text is empty.
    if (unit > Percent)
        return QByteArray();
    const QString before = params.flag("relative") ? "#" : "", after = unit == Percent ? "%%%%" : "";
    const QString width = QString::number(params.integer(unit == Percent ? "width2" : "width"));
    const QString height = QString::number(params.integer(unit == Percent ? "height2" : "height"));
    uchar color[4];
    params.rgbaValue(color, "color");
    // A relative size has "#" before each number, so -50 is written "#-50". The calls of arg()
    // apply to the color part alone and leave the percent signs in the sizes as they are.
    const QString text = "-canvas " + before + width + after + " " + before + height + after + " "
        + positionArgument(params.integer("position"))
        + QString(" -bgcolor %1 %2 %3").arg(color[0]).arg(color[1]).arg(color[2]);
    return text.toLatin1();
}

// ---- Aspect ----

class DlgConvertAspectPad : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertAspectPadClass)

public:
    DlgConvertAspectPad()
    {
        // The names of the fields are the keys that padToAspect() reads, so both must change
        // together.
        addCombo("mode", tr("Orientation"), { tr("Landscape"), tr("Portrait") });
        addColor("color", tr("Background color"), Qt::black, true);
        addReal("ratio", tr("Ratio"), 0.1, 99.99, 0.1);
    }
};

// Extends one side until the picture has the wanted aspect. The other side stays, so nothing is
// cut off.
static int padToAspect(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4];
    paintColor(image, params, "color", color);
    const double ratio = params.real("ratio");
    // Written as a negation so that NaN is refused too, along with zero and negative ratios. The
    // divisions below rely on it.
    if (!(ratio > 0))
        return ZOV_BAD_ARGUMENT;
    // A ratio below 1 already names the other orientation.
    const bool portrait = (params.integer("mode") != 0) != (ratio < 1);
    // The ratio is first made 1 or more, then turned over for portrait. A ratio of 0.5 in
    // landscape mode gives portrait with an aspect of 0.5, and the same ratio in portrait mode
    // gives an aspect of 2.
    const double longer = ratio < 1 ? 1 / ratio : ratio, aspect = portrait ? 1 / longer : longer;
    double width = image->width, height = image->height;
    // With an aspect of 2, a picture of 800 x 600 is too narrow and grows to 1200 x 600. With 0.5
    // it is too wide and grows to 800 x 1600.
    if (aspect > width / height)
        width = height * aspect;
    else
        height = width / aspect;
    // Tested while still double, because converting a value that doesn't fit into an int is
    // undefined.
    if (width > INT_MAX || height > INT_MAX)
        return ZOV_NO_MEMORY;
    return resizeCanvasWithRegions(image, nullptr, { int(width), int(height) }, color, 4);
}

static const TableAction::Row rows[] = {
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Aspect Pad"), nullptr, newPanel<DlgConvertAspectPad>,
        padToAspect, nullptr },
};

// The order here does not decide the order in the menus, since the registry sorts the complete
// list by title. The registry also deletes these objects.
void addCanvas(ActionList &list)
{
    addAction(list, ProcessBase::Transform, new ProcessConvertCrop);
    addAction(list, ProcessBase::Transform, new ProcessConvertCanvasResize);
    addTableActions(list, rows);
}
