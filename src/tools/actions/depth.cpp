// Actions that change how colours are stored, and those that look for one colour.
#include "core/icons.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/dlgconvertcolors.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/paintable.h"
#include "tools/actions/simplepanels.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/formbinder.h"
#include "widgets/forms.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QRadioButton>

// ---- Colour depth ----

DlgConvertColors::DlgConvertColors(QWidget *parent)
    : RowPanel(parent)
    , ditherLabel(new QLabel(tr("Dithering"), this))
    , dither(new QComboBox(this))
    , greyCounts(new QComboBox(this))
    , colorCounts(new QComboBox(this))
    , alphaRow(new QWidget(this))
    , alpha(new QSpinBox(this))
    , replaceAlpha(new QCheckBox(tr("Replace alpha for 32bits images"), this))
    , background(new MyColorButton(this))
{
    const auto addMethod = [this](Method method, const QString &text, QWidget *control) {
        auto *button = new QRadioButton(text, this);
        methods.append({ button, method });
        addRow(button, control);
        // A switch toggles two buttons, the old one off and the new one on. Acting only on the one
        // that is now checked runs onMethodChanged() once.
        connect(button, &QRadioButton::toggled, this, [this](bool checked) {
            if (checked)
                onMethodChanged();
        });
    };
    // Each entry carries its number as data too; params() reads that, and setParams() finds the
    // entry by it.
    for (int count : { 4, 8, 16, 32, 64, 128, 256 })
        greyCounts->addItem(QString::number(count), count);
    for (int count : { 8, 16, 32, 64, 128, 216, 256 })
        colorCounts->addItem(QString::number(count), count);
    // Both boxes start at their last entry, 256.
    for (QComboBox *counts : { greyCounts, colorCounts })
        counts->setCurrentIndex(counts->count() - 1);
    background->setCurrentColor(Qt::white);
    background->setToolTip(tr("Background color to use if image has an alpha channel"));
    alpha->setRange(0, 255);
    alpha->setValue(255);
    auto *row = new QHBoxLayout(alphaRow);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(new QLabel(tr("Alpha"), this));
    row->addWidget(alpha);

    dither->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    // Binary has nothing to set but the dithering, so an empty widget takes the place of the
    // control.
    addMethod(Binary, tr("Binary"), new QWidget(this));
    addMethod(Greys, tr("Grayscale"), greyCounts);
    addMethod(Colors, tr("Colors"), colorCounts);
    addRow(ditherLabel, dither);
    addMethod(Rgb, tr("24 bits"), background);
    addMethod(Rgba, tr("32 bits"), alphaRow);
    addWide(replaceAlpha);
    // The indexes follow the addMethod() calls above, so 3 is Rgb; a method put in between shifts
    // them here and in the tab order below. Ticking the button runs onMethodChanged(), which sets
    // up the enabled states for the first time.
    methods[3].first->setChecked(true);
    moveToEndOfTabOrder({ methods[0].first, methods[1].first, greyCounts, methods[2].first, colorCounts, dither,
        methods[3].first, background, methods[4].first, alpha, replaceAlpha });

    onEveryChange(
        { dither, greyCounts, colorCounts, alpha, replaceAlpha, background }, this, [this] { emit settingsChanged(); });
}

DlgConvertColors::Method DlgConvertColors::method() const
{
    for (const auto &[button, method] : methods) {
        if (button->isChecked())
            return Method(method);
    }
    return Rgb;
}

// Null for the methods that have no number of colours to choose, so callers must check.
QComboBox *DlgConvertColors::countBox() const
{
    return method() == Greys ? greyCounts : method() == Colors ? colorCounts : nullptr;
}

// Refills the dithering box with the kinds that suit the method and goes back to the usual one, so
// a choice made earlier is lost. Rgb and Rgba have no kinds: the box stays empty and disabled.
void DlgConvertColors::onMethodChanged()
{
    const QString none = QCoreApplication::translate("Convert", "None");
    QList<QPair<QString, int>> kinds;
    int usual = -1;
    if (method() == Binary) {
        kinds = { { none, ZOV_DITHER_NONE }, { QCoreApplication::translate("Convert", "Pattern"), ZOV_DITHER_ORDERED },
            { "Floyd-Steinberg", ZOV_DITHER_FLOYD_STEINBERG }, { "HalfTone 45", ZOV_DITHER_HALFTONE_45 },
            { "HalfTone 90", ZOV_DITHER_HALFTONE_90 } };
        usual = ZOV_DITHER_FLOYD_STEINBERG;
    } else if (method() == Greys) {
        kinds = { { none, ZOV_DITHER_NONE }, { "Bayer", ZOV_DITHER_ORDERED } };
        usual = ZOV_DITHER_ORDERED;
    } else if (method() == Colors) {
        kinds = { { none, ZOV_DITHER_NONE }, { "Bayer", ZOV_DITHER_ORDERED },
            { "Floyd-Steinberg", ZOV_DITHER_FLOYD_STEINBERG } };
        usual = ZOV_DITHER_FLOYD_STEINBERG;
    }
    {
        // Clearing and filling would send a change for intermediate states. With the box silent,
        // listeners get the one signal at the end, when all controls agree.
        const QSignalBlocker blocker(dither);
        dither->clear();
        for (const auto &[text, kind] : kinds)
            dither->addItem(text, kind);
        dither->setCurrentIndex(dither->findData(usual));
    }
    ditherLabel->setEnabled(!kinds.isEmpty());
    dither->setEnabled(!kinds.isEmpty());
    greyCounts->setEnabled(method() == Greys);
    colorCounts->setEnabled(method() == Colors);
    background->setEnabled(method() == Rgb);
    alphaRow->setEnabled(method() == Rgba);
    replaceAlpha->setEnabled(method() == Rgba);
    emit settingsChanged();
}

ProcessParams DlgConvertColors::params() const
{
    ProcessParams params;
    params["method"] = int(method());
    // An empty box is stored as -1, and so is the count of a method without one. changeDepth()
    // raises a dithering of -1 to 0 before it calls the library.
    params["dither"] = dither->count() ? dither->currentData().toInt() : -1;
    params["ncompo"] = countBox() ? countBox()->currentData().toInt() : -1;
    params["alpha"] = alpha->value();
    params["replace_alpha"] = replaceAlpha->isChecked();
    params["back_color"] = background->currentColor();
    return params;
}

void DlgConvertColors::setParams(const ProcessParams &params)
{
    // A value that the box does not offer, such as the -1 stored for a method without dithering,
    // leaves the current choice.
    const auto choose = [](QComboBox *combo, int value) {
        const int index = combo->findData(value);
        if (index >= 0)
            combo->setCurrentIndex(index);
    };
    // The method has to be set before the rest: a change of method refills the dithering box with
    // its usual kind, and countBox() depends on it too. A number outside Binary..Rgba counts as
    // Rgb.
    const int wanted = params.integer("method");
    for (const auto &[button, method] : qAsConst(methods))
        button->setChecked(method == (wanted >= Binary && wanted <= Rgba ? wanted : Rgb));
    choose(dither, params.integer("dither"));
    const int count = params.integer("ncompo");
    if (countBox())
        choose(countBox(), count);
    alpha->setValue(params.integer("alpha"));
    replaceAlpha->setChecked(params.flag("replace_alpha"));
    const QColor color = toColor(params.required("back_color"));
    background->setCurrentColor(color.isValid() ? color : QColor(Qt::white));
}

// Turns a method and a number of colours into one of the library's modes. It counts on the modes
// of a family following one another in the order of the lists, so 32 colours are ZOV_TO_8_COLORS +
// 2.
int depthModeOf(int method, int colorCount)
{
    const auto place = [colorCount](std::initializer_list<int> counts) {
        // A number that is not in the list gives the length of the list, the mode just after the
        // last one listed. That is how 256 is reached: place 6 for colours and 7 for greys. Any
        // other unlisted number ends there as well.
        return int(std::find(counts.begin(), counts.end(), colorCount) - counts.begin());
    };
    switch (method) {
    case DlgConvertColors::Binary:
        return ZOV_TO_BINARY;
    case DlgConvertColors::Colors:
        return ZOV_TO_8_COLORS + place({ 8, 16, 32, 64, 128, 216 });
    case DlgConvertColors::Greys:
        return ZOV_TO_4_GREYS + place({ 4, 8, 16, 32, 64, 128, 216 });
    case DlgConvertColors::Rgba:
        return ZOV_TO_RGBA;
    default:
        return ZOV_TO_RGB;
    }
}

static int changeDepth(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    const int mode = depthModeOf(params.integer("method"), params.integer("ncompo"));
    const bool isTransparent = zovTrueColorDepth(image) == ZOV_TO_RGBA;
    // Alpha is written only if the picture has none yet or the user asked to replace it. An RGBA
    // picture that is to keep its own goes on to the depth change at the end.
    if (mode == ZOV_TO_RGBA && (!isTransparent || params.flag("replace_alpha")))
        return zovAddAlpha(image, nullptr, params.integer("alpha"));
    // Colour maps have a transparent colour; with the others, the colours below transparent pixels would show.
    if (isTransparent && (mode == ZOV_TO_RGB || mode <= ZOV_TO_256_GREYS)) {
        // The chosen background counts for 24 bits only, as the panel enables that button for no
        // other method; binary and grey pictures are laid on white. Flattening must come before
        // the change of depth, which would otherwise see the colours under transparent pixels.
        const QColor chosen = mode == ZOV_TO_RGB ? paintColor(image, params, "back_color") : QColor();
        const QColor color = chosen.isValid() ? chosen : QColor(Qt::white);
        const uchar rgb[4] = { uchar(color.red()), uchar(color.green()), uchar(color.blue()), 0 };
        if (int status = zovFlattenAlpha(image, nullptr, rgb))
            return status;
    }
    // The panel stores -1 when the method has no dithering, and 0 takes its place here.
    return zovChangeColorDepth(image, nullptr, mode, std::max(0, params.integer("dither")));
}

static QString depthArguments(const ProcessParams &params)
{
    const int kind = params.integer("dither");
    // For greys and colours the text tells only that there is dithering, not which kind; binary
    // names the kind instead.
    const QString dithering = kind ? "-dither " : "";
    switch (params.integer("method")) {
    case DlgConvertColors::Binary: {
        static const char *const names[] = { "nodither", "pattern", "halft45", "halft90", "pattern", "floyd" };
        // The kind is the index into the names, and one out of range, such as -1, falls back to
        // "pattern". For Rgba the function gives an empty text.
        return QString("-binary %1 ").arg(names[kind >= 0 && kind < int(std::size(names)) ? kind : 1]);
    }
    case DlgConvertColors::Colors:
        return dithering + QString("-colors %1").arg(params.integer("ncompo"));
    case DlgConvertColors::Greys:
        return dithering + QString("-grey %1").arg(params.integer("ncompo"));
    case DlgConvertColors::Rgb:
        return "-truecolors ";
    default:
        return QString();
    }
}

// ---- One colour ----

// A colour as a button, and as three numbers beside it.
static MyColorButton *createColorFields(
    QWidget *panel, QGridLayout *grid, int firstRow, const QStringList &names, const QColor &color)
{
    auto *button = new MyColorButton(panel);
    QList<QSpinBox *> boxes;
    for (int i = 0; i < 3; ++i) {
        auto *box = new QSpinBox(panel);
        box->setRange(0, 255);
        grid->addWidget(new QLabel(names[i], panel), firstRow + i, 0);
        grid->addWidget(box, firstRow + i, 1);
        boxes.append(box);
    }
    grid->addWidget(button, firstRow + 1, 2);
    // Button and boxes keep each other up to date. The boxes are silent while they are set,
    // otherwise the first would report a colour made of the new red and the old green and blue,
    // and push that back into the button.
    QObject::connect(button, &MyColorButton::colorChanged, panel, [boxes](const QColor &color) {
        const int values[] = { color.red(), color.green(), color.blue() };
        for (int i = 0; i < 3; ++i) {
            const QSignalBlocker blocker(boxes[i]);
            boxes[i]->setValue(values[i]);
        }
    });
    for (QSpinBox *box : boxes) {
        QObject::connect(box, qOverload<int>(&QSpinBox::valueChanged), button,
            [=] { button->setCurrentColor(QColor(boxes[0]->value(), boxes[1]->value(), boxes[2]->value())); });
    }
    // Set after the connections are made, so that colorChanged can carry the starting colour into
    // the boxes.
    button->setCurrentColor(color);
    return button;
}

class DlgConvertReplaceColor : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertReplaceColorClass)

public:
    DlgConvertReplaceColor()
    {
        auto *colors = new QWidget(this);
        auto *layout = new QGridLayout(colors);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setColumnStretch(3, 1);
        const QStringList names = { tr("Red"), tr("Green"), tr("Blue") };
        // The grid is shared: the colour to find takes rows 0 to 2, the arrow row 3, and the new
        // colour rows 4 to 6. Column 3 is empty and takes the spare width.
        MyColorButton *from = createColorFields(colors, layout, 0, names, Qt::black);
        auto *arrow = new QLabel(colors);
        arrow->setPixmap(namedIcon("arrow_bottom.png").pixmap(16));
        arrow->setAlignment(Qt::AlignCenter);
        layout->addWidget(arrow, 3, 1);
        MyColorButton *to = createColorFields(colors, layout, 4, names, Qt::white);
        addWide(colors);
        addField("src_color", from);
        addField("dst_color", to);
        addInteger("tolerance", tr("Tolerance"), 0, 255, 0);
    }
};

class DlgConvertRemoveColor : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertRemoveColor)

public:
    DlgConvertRemoveColor()
    {
        auto *colors = new QWidget(this);
        auto *layout = new QGridLayout(colors);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setColumnStretch(3, 1);
        addWide(colors);
        addField("color", createColorFields(colors, layout, 0, { tr("Red"), tr("Green"), tr("Blue") }, Qt::white));
        addInteger("tolerance", tr("Tolerance"), 0, 100, 0);
    }
};

static int replaceColor(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar from[4], to[4];
    // The colour to look for is read as it stands, while the new one goes through paintColor(),
    // which is also given the picture.
    params.rgbaValue(from, "src_color");
    paintColor(image, params, "dst_color", to);
    return zovReplaceColor(image, from, to, params.integer("tolerance"));
}

// Writes both colours without their fourth value, then the tolerance. Black to white with
// tolerance 0 gives "-replace_ex 0 0 0 255 255 255 0".
static QString replaceArguments(const ProcessParams &params)
{
    uchar from[4], to[4];
    params.rgbaValue(from, "src_color");
    params.rgbaValue(to, "dst_color");
    QString text = "-replace_ex";
    for (int value : { from[0], from[1], from[2], to[0], to[1], to[2] })
        text += QString(" %1").arg(value);
    return text + QString(" %1").arg(params.integer("tolerance"));
}

static int makeTransparent(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4];
    params.rgbaValue(color, "color");
    const int tolerance = params.integer("tolerance");
    // The loop below steps through four bytes for each pixel, so any other layout is converted
    // first. If that fails, its status is returned and no pixel is touched.
    if (image->type != ZOV_RGBA || image->bitsPerComponent != 8) {
        if (int status = zovChangeColorDepth(image, nullptr, ZOV_TO_RGBA))
            return status;
    }
    for (int y = 0; y < image->height; ++y) {
        // The length of a row is computed in 64 bits, so that a very wide picture does not
        // overflow an int.
        uchar *pixel = zovRow(image, y), *end = pixel + qint64(image->width) * 4;
        for (; pixel < end; pixel += 4) {
            const int red = pixel[0] - color[0], green = pixel[1] - color[1], blue = pixel[2] - color[2];
            const int distance = red * red + green * green + blue * blue;
            // Compares squares, which spares a root. The limit itself is outside: with tolerance
            // 10 and white, 250, 250, 250 has 75 and becomes transparent, while 249, 249, 249 has
            // 108 and stays. An exact match is tested apart, because with tolerance 0 nothing is
            // below the limit. Only alpha changes; the colour stays in the pixel.
            if (distance == 0 || distance < tolerance * tolerance)
                pixel[3] = 0;
        }
    }
    return ZOV_OK;
}

// Each row joins a panel with the function that reads its values, so the two must agree on the
// names of the fields. Rows without a function that writes arguments end in null.
static const TableAction::Row rows[] = {
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Change color depth"), "cmd_changeColorDepth.png",
        newPanel<DlgConvertColors>, changeDepth, depthArguments },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Clear transparent pixels"), nullptr,
        newPanel<DlgConvertEmpty>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &) {
            return zovClearTransparentPixels(image, nullptr);
        },
        nullptr },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Replace color"), nullptr, newPanel<DlgConvertReplaceColor>,
        replaceColor, replaceArguments },
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Transparent color"), nullptr,
        newPanel<DlgConvertRemoveColor>, makeTransparent, nullptr },
};

void addDepth(ActionList &list)
{
    addTableActions(list, rows);
}
