// The action that gives a picture another number of pixels.
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/resamplings.h"
#include "tools/actions/sizepanel.h"
#include "views/edit/bitmapprocesses.h"
#include "widgets/fields/decimalspinbox.h"
#include "widgets/formbinder.h"

#include <QCoreApplication>

#include <cmath>
#include <optional>

// Batch scripts store these numbers.
enum ResizeMode {
    Fit = 0,
    LongestSide = 1,
    ShortestSide = 2,
    Megapixels = 3,
    Fill = 4,
    FixedWidth = 5,
    FixedHeight = 6
};
// In the order of the panel's list.
static const ResizeMode modes[] = { Fit, Fill, LongestSide, ShortestSide, Megapixels, FixedWidth, FixedHeight };

enum EnlargePolicy { Always, ReduceOnly, EnlargeOnly };

struct Resampling {
    const char *name;
    int method;
    const char *argument; // of the command-line converter
};

static const Resampling resamplings[] = {
    { QT_TRANSLATE_NOOP("DlgConvertResizeClass", "Nearest Neighbour"), ZOV_RESIZE_NEAREST, "quick" },
    { QT_TRANSLATE_NOOP("DlgConvertResizeClass", "Bilinear"), ZOV_RESIZE_TRIANGLE, "linear" },
    { "Hermite", ZOV_RESIZE_HERMITE, "hermite" },
    { "Gaussian", ZOV_RESIZE_GAUSSIAN, "gaussian" },
    { "Bell", ZOV_RESIZE_BELL, "bell" },
    { "BSpline", ZOV_RESIZE_BSPLINE, "bspline" },
    { "Mitchell", ZOV_RESIZE_MITCHELL, "mitchell" },
    { "Lanczos", ZOV_RESIZE_LANCZOS, "lanczos" },
    { "Hanning", ZOV_RESIZE_HANNING, "hanning" },
    { "Cubic", ZOV_RESIZE_CUBIC, "quick" },
    { "Lanczos2", ZOV_RESIZE_LANCZOS2, "lanczos2" },
};

static const Resampling &resamplingAt(int index)
{
    return resamplings[index >= 0 && index < int(std::size(resamplings)) ? index : 0];
}

static const Resampling &resamplingOf(const ProcessParams &params)
{
    return resamplingAt(params.integer("resample"));
}

QStringList resamplingNames()
{
    QStringList names;
    for (const Resampling &resampling : resamplings)
        names << QCoreApplication::translate("DlgConvertResizeClass", resampling.name);
    return names;
}

int resamplingMethod(int index)
{
    return resamplingAt(index).method;
}

// ---- The panel ----

class DlgConvertResize : public SizePanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertResizeClass)

public:
    DlgConvertResize();
    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

private:
    ResizeMode mode() const { return modes[std::max(0, modeBox->currentIndex())]; }
    // One number instead of width and height.
    bool hasSingleSize() const { return mode() == LongestSide || mode() == ShortestSide || mode() == Megapixels; }
    bool heightFollows() const
    {
        return (mode() == Fit || mode() == Fill) && units->currentIndex() == Percent && ratio->isChecked();
    }
    void showWhatCounts();

    QComboBox *modeBox;
    QLabel *sizeLabel, *megapixelsLabel;
    SizeBox *size;
    QDoubleSpinBox *megapixels;
    QComboBox *enlarge, *resample;
    QCheckBox *ratio, *orientation, *gamma;
};

DlgConvertResize::DlgConvertResize()
    : modeBox(new QComboBox(this))
    , sizeLabel(new QLabel(tr("Size"), this))
    , megapixelsLabel(new QLabel(tr("Image size"), this))
    , size(new SizeBox(1024, this))
    , megapixels(new DecimalSpinBox(this))
    , enlarge(new QComboBox(this))
    , resample(new QComboBox(this))
    , ratio(new QCheckBox(tr("Keep ratio"), this))
    , orientation(new QCheckBox(tr("Follow orientation"), this))
    , gamma(new QCheckBox(tr("Use gamma correction"), this))
{
    modeBox->addItems(
        { tr("Fit"), tr("Fill"), tr("Longest side"), tr("Shortest side"), tr("Mpixels"), tr("Width"), tr("Height") });
    addRow(tr("Mode"), modeBox);
    megapixels->setRange(0.1, 99.99);
    megapixels->setValue(1);
    addSizeRows({ { sizeLabel, size }, { megapixelsLabel, megapixels } });
    ratio->setChecked(true);
    addWide(ratio);
    addWide(orientation);
    enlarge->addItems({ tr("Always"), tr("Reduce only"), tr("Enlarge only") });
    addRow(tr("Enlarge/Reduce"), enlarge);
    resample->addItems(resamplingNames());
    resample->setMaxVisibleItems(20);
    resample->setCurrentIndex(defaultResampling);
    addRow(tr("Resample"), resample);
    addWide(gamma);

    connect(units, qOverload<int>(&QComboBox::currentIndexChanged), size, &SizeBox::setUnit);
    for (QComboBox *combo : { modeBox, units })
        connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgConvertResize::showWhatCounts);
    connect(ratio, &QCheckBox::toggled, this, &DlgConvertResize::showWhatCounts);
    showWhatCounts();

    connect(size, &SizeBox::changed, this, &DlgConvertPanel::settingsChanged);
    onEveryChange({ modeBox, megapixels, enlarge, resample, ratio, orientation, gamma }, this,
        [this] { emit settingsChanged(); });
}

void DlgConvertResize::showWhatCounts()
{
    const bool hasBox = mode() == Fit || mode() == Fill;
    const std::pair<bool, QWidgetList> groups[] = {
        { hasBox || mode() == FixedWidth, { widthLabel, width } },
        { hasBox || mode() == FixedHeight, { heightLabel, height } },
        { hasSingleSize() && mode() != Megapixels, { sizeLabel, size } },
        { mode() == Megapixels, { megapixelsLabel, megapixels } },
        { mode() != Megapixels, { units } },
        { hasBox, { ratio, orientation } },
    };
    for (const auto &[visible, widgets] : groups) {
        for (QWidget *widget : widgets)
            widget->setVisible(visible);
    }
    placeUnitsBeside(hasSingleSize() ? size : mode() == FixedHeight ? height : width);
    presets->setEnabled(hasBox);
    height->setEnabled(!heightFollows());
    heightLabel->setEnabled(!heightFollows());
}

ProcessParams DlgConvertResize::params() const
{
    const int unit = units->currentIndex();
    const auto valueOf = [unit](const SizeBox *box) {
        return unit == Pixels ? QVariant(box->pixels->value())
                              : QVariant((unit == Percent ? box->percent : box->length)->value());
    };
    ProcessParams params;
    params["mode"] = int(mode());
    if (hasSingleSize()) {
        params["width"] = valueOf(size);
        params["height"] = unit == Pixels ? QVariant(0) : QVariant(0.0);
    } else {
        params["width"] = valueOf(width);
        params["height"] = valueOf(heightFollows() ? width : height);
    }
    if (mode() == Megapixels)
        params["sizeM"] = megapixels->value();
    params["unit"] = unit;
    params["ratio"] = ratio->isChecked();
    params["orientation"] = orientation->isChecked();
    params["enlarge"] = enlarge->currentIndex();
    params["resample"] = resample->currentIndex();
    params["gamma_correct"] = gamma->isChecked();
    return params;
}

void DlgConvertResize::setParams(const ProcessParams &params)
{
    const int unit = params.integer("unit");
    const auto setValue = [&](SizeBox *box, const char *name) {
        if (unit == Pixels)
            box->pixels->setValue(params.integer(name));
        else
            (unit == Percent ? box->percent : box->length)->setValue(params.real(name));
    };
    const auto *stored = std::find(std::begin(modes), std::end(modes), params.integer("mode"));
    modeBox->setCurrentIndex(stored == std::end(modes) ? 0 : int(stored - modes));
    units->setCurrentIndex(unit);
    if (mode() == Megapixels) {
        megapixels->setValue(params.real("sizeM"));
    } else if (hasSingleSize()) {
        setValue(size, "width");
    } else {
        setValue(width, "width");
        setValue(height, "height");
    }
    ratio->setChecked(params.flag("ratio"));
    orientation->setChecked(params.flag("orientation"));
    enlarge->setCurrentIndex(params.integer("enlarge"));
    resample->setCurrentIndex(params.integer("resample"));
    gamma->setChecked(params.flag("gamma_correct"));
}

// ---- The new size ----

// A side that follows the other one, so that the picture keeps its shape.
static int followingSide(int side, int ownSide, int otherSide)
{
    // Single precision, as it always was: the names of files may hold the size.
    const double length = float(qint64(side) * ownSide) / float(otherSide) + 0.5;
    return int(qBound(1.0, length, double(INT_MAX)));
}

static QSize fittingSize(const QSize &box, const QSize &image, bool keepRatio, bool fill)
{
    int width = box.width(), height = box.height();
    if (!keepRatio)
        return { width <= 0 && height > 0 ? image.width() : width, height <= 0 && width > 0 ? image.height() : height };
    if (width <= 0 && height > 0)
        width = followingSide(height, image.width(), image.height());
    if (width <= 0)
        return { width, height };
    const int following = followingSide(width, image.height(), image.width());
    if (height <= 0 || (fill ? following >= height : following <= height))
        return { width, following };
    return { followingSide(height, image.width(), image.height()), height };
}

// Nothing when the picture stays as it is.
static std::optional<QSize> newSize(const QSize &image, int dpi, const ProcessParams &params)
{
    const int mode = params.integer("mode"), unit = params.integer("unit");
    double width = unit == Pixels ? params.integer("width") : params.real("width");
    double height = unit == Pixels ? params.integer("height") : params.real("height");
    const bool isBox = mode == Fit || mode == Fill;
    if (isBox && params.flag("orientation") && (unit != Pixels || (width && height))
        && ((width > height && image.height() > image.width()) || (width < height && image.height() < image.width())))
        std::swap(width, height);
    if (mode == LongestSide || mode == ShortestSide)
        height = width;

    QSize size(lengthInPixels(width, unit, image.width(), dpi), lengthInPixels(height, unit, image.height(), dpi));
    const auto keepWidth = [&] { size.setHeight(followingSide(size.width(), image.height(), image.width())); };
    const auto keepHeight = [&] { size.setWidth(followingSide(size.height(), image.width(), image.height())); };
    switch (mode) {
    case LongestSide:
        image.width() > image.height() ? keepWidth() : keepHeight();
        break;
    case ShortestSide:
        image.width() < image.height() ? keepWidth() : keepHeight();
        break;
    case Megapixels: {
        const double shape = double(image.height()) / image.width();
        size.setWidth(int(qBound(1.0, std::sqrt(params.real("sizeM") * 1000000 / shape), double(INT_MAX))));
        size.setHeight(int(std::clamp<qint64>(qint64(size.width()) * image.height() / image.width(), 1, INT_MAX)));
        break;
    }
    case FixedWidth:
        keepWidth();
        break;
    case FixedHeight:
        keepHeight();
        break;
    default:
        size = fittingSize(size, image, params.flag("ratio"), mode == Fill);
    }

    const int policy = params.integer("enlarge");
    if (policy == ReduceOnly && size.width() >= image.width() && size.height() >= image.height())
        return std::nullopt;
    if (policy == EnlargeOnly && size.width() <= image.width() && size.height() <= image.height())
        return std::nullopt;
    return size;
}

// ---- The action ----

class ProcessConvertResize : public LibraryAction {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "Resize"); }
    const char *iconName() const override { return "cmd_resize.png"; }
    QWidget *createWidget() const override { return new DlgConvertResize; }
    bool changesSize() const override { return true; }
    void updateSize(ZOV_FILEINFO *info, const ProcessParams &params) const override;
    QByteArray commandLine(const ProcessParams &params) const override;

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) const override;
};

void ProcessConvertResize::updateSize(ZOV_FILEINFO *info, const ProcessParams &params) const
{
    if (info->width <= 0 || info->height <= 0)
        return;
    if (const auto size = newSize({ info->width, info->height }, info->xDpi, params)) {
        info->width = size->width();
        info->height = size->height();
    }
}

int ProcessConvertResize::run(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) const
{
    const auto size = newSize({ image->width, image->height }, image->xDpi, params);
    if (!size)
        return ZOV_OK;
    if (size->isEmpty())
        return ZOV_BAD_ARGUMENT;
    const int method = resamplingOf(params).method;
    const QSize before(image->width, image->height);
    const auto resize = params.flag("gamma_correct") ? zovResizeInLinearLight : zovResize;
    const int status = resize(image, nullptr, size->width(), size->height(), method);
    if (!status)
        placeRegions(image, before, QRectF({}, *size));
    return status;
}

static QString sizeArguments(const ProcessParams &params)
{
    const int unit = params.integer("unit");
    if (unit > Percent)
        return QString();
    // The arguments go to a command file, where a percent sign is doubled.
    const QString sign = unit == Percent ? "%%" : "";
    const QString width = QString::number(params.integer("width")) + sign;
    const QString height = QString::number(params.integer("height")) + sign;
    switch (params.integer("mode")) {
    case LongestSide:
        return "-resize longest " + width + " ";
    case ShortestSide:
        return "-resize shortest " + width + " ";
    case FixedWidth:
        return "-resize " + width + " " + (unit == Pixels ? "0" : height) + " ";
    case FixedHeight:
        return "-resize " + (unit == Pixels ? "0" : width) + " " + height + " ";
    default:
        return "-resize " + width + " " + height + " ";
    }
}

QByteArray ProcessConvertResize::commandLine(const ProcessParams &params) const
{
    QString text = params.flag("ratio") ? "-ratio " : "";
    text += QString("-rtype %1 ").arg(resamplingOf(params).argument);
    const int policy = params.integer("enlarge");
    if (policy == ReduceOnly || policy == EnlargeOnly)
        text += policy == ReduceOnly ? "-rflag decr " : "-rflag incr ";
    if (params.flag("orientation"))
        text += "-rflag orient ";
    return (text + sizeArguments(params)).toLatin1();
}

void addResize(ActionList &list)
{
    addAction(list, ProcessBase::Transform, new ProcessConvertResize);
}
