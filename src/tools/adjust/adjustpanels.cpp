/*
 * Builds the dialog for one adjustment. createAdjustmentDialog finds the adjustment in one of two
 * tables, or handles it as a special case, and joins a panel with a title and a settings group.
 * The panel turns its current values into a BitmapProcessBase through createProcess. For the rows
 * of optionsRows, ProcessParams carries the values between the option widgets, the create
 * functions and the saved state, so the same keys must be used in all of them.
 */
#include "tools/adjust/adjustpanels.h"

#include "core/recordstream.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionregistry.h"
#include "tools/actions/dlgconvertcurves.h"
#include "tools/actions/dlgconvertfilm.h"
#include "tools/actions/dlgconvertlevels.h"
#include "tools/actions/simplepanels.h"
#include "tools/adjust/dlgfilmpanel.h"
#include "tools/adjust/dlgprocess.h"
#include "tools/adjust/dlgprocesspanel.h"
#include "tools/adjust/enhancecolors.h"
#include "tools/adjust/tonepanels.h"
#include "views/edit/bitmapprocesses.h"

namespace {

using ProcessPtr = std::unique_ptr<BitmapProcessBase>;

// One value of the saved state. The name is its key in ProcessParams, and the kind decides which
// type is written and read. The stream holds neither, so after a change of kind or order older
// states would be misread.
struct Field {
    enum Kind { Integer, Real, Flag, Color };

    const char *name;
    Kind kind;
    int since = 1; // which version of the stored state; before it counts as 0
};

// A new field goes at the end with a higher since, because the since of the last field is the
// version of the whole row.
struct OptionsRow {
    Adjustment adjustment;
    const char *title;
    const char *settingsGroup;
    QList<Field> fields; // in the order of the stored state
    ProcessPtr (*create)(const ProcessParams &params);
    DlgConvertPanel *(*createOptions)() = nullptr; // null: those of the batch action with this title
};

ProcessPtr createAutoCrop(const ProcessParams &params)
{
    auto process = std::make_unique<BitmapProcessAutoCrop>();
    process->method = params.integer("method");
    process->position = params.integer("position");
    process->color = toColor(params.value("color"));
    process->tolerance = params.integer("tolerance");
    process->direction = params.integer("direction");
    return process;
}

ProcessPtr createOffset(const ProcessParams &params)
{
    auto process = std::make_unique<BitmapProcessOffset>();
    process->horz = params.integer("horz");
    process->vert = params.integer("vert");
    process->color = toColor(params.value("color"));
    process->method = params.integer("method");
    return process;
}

ProcessPtr createOldCamera(const ProcessParams &params)
{
    auto process = std::make_unique<BitmapProcessOldCamera>();
    process->power = params.real("power");
    process->sepia = params.flag("sepia");
    process->shadow = params.flag("shadow");
    return process;
}

ProcessPtr createShadowHighlight(const ProcessParams &params)
{
    auto process = std::make_unique<BitmapProcessShadowHighlight>();
    process->shadow = params.integer("shadow");
    process->highlight = params.integer("highlight");
    return process;
}

ProcessPtr createVignetting(const ProcessParams &params)
{
    auto process = std::make_unique<BitmapProcessVignetting>();
    process->power = params.real("power");
    process->radius = params.real("radius");
    process->xoffset = params.integer("xoffset");
    process->yoffset = params.integer("yoffset");
    process->color = toColor(params.value("color"));
    return process;
}

ProcessPtr createWhiteBalance(const ProcessParams &params)
{
    auto process = std::make_unique<BitmapProcessWhiteBalance>();
    process->value = params.integer("value");
    return process;
}

// Runs up to two steps. The values are read before the lambda is made and captured by copy,
// because it runs later, when params may be gone.
ProcessPtr createConbright(const ProcessParams &params)
{
    const double gamma = params.real("gamma");
    const int amount = params.integer("conbright");
    return std::make_unique<ZovBitmapProcess>([=](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) {
        // A gamma within 0.001 of 1 is skipped, but the target must still be filled, so a plain
        // copy takes its place. Gamma 1 with amount 20 copies and then adjusts; gamma 2 with
        // amount 0 does only the first step.
        const bool hasGamma = gamma < 0.999 || gamma > 1.001;
        const int status
            = hasGamma ? zovGammaSaturation(source, target, area, gamma) : zovCloneBitmap(source, target, nullptr);
        // The second step works on target itself, so that it builds on the result of the first.
        return status || !amount ? status : zovContrastBrightness(target, nullptr, area, amount);
    });
}

// The strength of the automatic balance; the batch action of this name has other options.
DlgConvertPanel *createBalanceOptions()
{
    auto *options = new DlgConvertIntValue(QString(), 0, 100);
    ProcessParams params;
    params.add("value", 5);
    options->setParams(params);
    return options;
}

class ConbrightOptions : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConbrightPanelClass)

public:
    ConbrightOptions()
    {
        addIntegerSlider("conbright", tr("Conbright"), -127, 127, 0);
        addRealSlider("gamma", tr("Gammasat"), 0.01, 5, 1, 0.1);
    }
};

// The field lists define the saved format, so their order matters even where it differs from the
// create function: Offset stores vert before horz. Enhance colors has fields of three versions,
// exposure from version 2, temperature and tint from version 3, so its states begin with 3 while
// those of the other rows begin with 1.
const OptionsRow optionsRows[] = {
    { Adjustment::AutoCrop, QT_TRANSLATE_NOOP("Convert", "Automatic crop"), "AutoCropDlg",
        { { "method", Field::Integer }, { "position", Field::Integer }, { "color", Field::Color },
            { "tolerance", Field::Integer }, { "direction", Field::Integer } },
        createAutoCrop },
    { Adjustment::Offset, QT_TRANSLATE_NOOP("Convert", "Offset"), "OffsetDlg",
        { { "vert", Field::Integer }, { "horz", Field::Integer }, { "color", Field::Color },
            { "method", Field::Integer } },
        createOffset },
    { Adjustment::OldCamera, QT_TRANSLATE_NOOP("Convert", "Old camera"), "OldCameraDlg",
        { { "power", Field::Real }, { "sepia", Field::Flag }, { "shadow", Field::Flag } }, createOldCamera },
    { Adjustment::ShadowHighlight, QT_TRANSLATE_NOOP("Convert", "Shadow-Highlight"), "ShadowHighlightDlg",
        { { "shadow", Field::Integer }, { "highlight", Field::Integer } }, createShadowHighlight },
    { Adjustment::Vignetting, QT_TRANSLATE_NOOP("Convert", "Vignetting"), "VignettingDlg",
        { { "power", Field::Real }, { "radius", Field::Real }, { "xoffset", Field::Integer },
            { "yoffset", Field::Integer }, { "color", Field::Color } },
        createVignetting },
    { Adjustment::WhiteBalance, QT_TRANSLATE_NOOP("Convert", "White Balance"), "WhiteBalanceDlg",
        { { "value", Field::Integer } }, createWhiteBalance, createBalanceOptions },
    { Adjustment::Conbright, "Conbright-Gammasat", "ConbrightDlg",
        { { "gamma", Field::Real }, { "conbright", Field::Integer } }, createConbright,
        []() -> DlgConvertPanel * { return new ConbrightOptions; } },
    { Adjustment::EnhanceColors, QT_TRANSLATE_NOOP("Convert", "Enhance colors"), "EnhanceColorDlg",
        { { "brightness", Field::Integer }, { "contrast", Field::Integer }, { "gamma", Field::Real },
            { "red", Field::Integer }, { "green", Field::Integer }, { "blue", Field::Integer },
            { "hue", Field::Integer }, { "lightness", Field::Integer }, { "saturation", Field::Integer },
            { "exposure", Field::Integer, 2 }, { "temperature", Field::Integer, 3 }, { "tint", Field::Integer, 3 } },
        createEnhanceProcess, createEnhanceOptions },
};

// Without a function of its own, a row borrows the panel of the batch action that its title names,
// so such a title must match a registered action whose widget is a DlgConvertPanel. The registry
// lives only during this call.
DlgConvertPanel *createOptions(const OptionsRow &row)
{
    if (row.createOptions)
        return row.createOptions();
    const ActionRegistry registry;
    // Script names have underscores for spaces: "Old camera" is looked up as "Old_camera".
    const ProcessBase *action = registry.findByScriptName(QString(row.title).replace(' ', '_'));
    auto *options = static_cast<DlgConvertPanel *>(action->createWidget());
    // Cropping looks at the picture's corner and an offset fills with a colour. A batch begins with other methods.
    if (ProcessParams params = options->params(); params.contains("method")) {
        params["method"] = 0;
        // No scanner and no JPEG gives a border of a single colour.
        if (params.contains("tolerance"))
            params["tolerance"] = 10;
        // Sets back all the values that were read, so the options not named here keep what the
        // panel chose.
        options->setParams(params);
    }
    return options;
}

class OptionsPanel : public DlgProcessPanel {
public:
    explicit OptionsPanel(const OptionsRow &row)
        : DlgProcessPanel(nullptr, createOptions(row))
        , row(row)
    {
    }

    std::unique_ptr<BitmapProcessBase> createProcess() const override { return row.create(options->params()); }

    // Writes the version and then the bare values in the order of the fields. For Offset that is
    // 1, vert, horz, color, method.
    QByteArray saveState() const override
    {
        const ProcessParams params = options->params();
        QByteArray state;
        RecordStream stream(&state);
        stream << version();
        for (const Field &field : row.fields) {
            switch (field.kind) {
            case Field::Integer:
                stream << params.integer(field.name);
                break;
            case Field::Real:
                stream << params.real(field.name);
                break;
            case Field::Flag:
                stream << params.flag(field.name);
                break;
            case Field::Color:
                stream << toColor(params.value(field.name));
                break;
            }
        }
        return state;
    }

    // Nothing reaches the panel until all fields are read, and a refused state leaves it as it
    // was.
    bool restoreState(const QByteArray &state) override
    {
        RecordStream stream(state);
        const int stored = read<int>(stream);
        // An empty state fails here as well, since no version can be read from it. A newer version
        // is refused because its extra fields are unknown.
        if (stream.status() != QDataStream::Ok || stored < 1 || stored > version())
            return false;
        ProcessParams params;
        for (const Field &field : row.fields) {
            // An older state has no bytes for this field, so nothing may be read. A version 2
            // state of Enhance colors gives exposure its stored value, and temperature and tint 0.
            if (field.since > stored) {
                params.add(field.name, 0);
                continue;
            }
            switch (field.kind) {
            case Field::Integer:
                params.add(field.name, read<int>(stream));
                break;
            case Field::Real:
                params.add(field.name, read<double>(stream));
                break;
            case Field::Flag:
                params.add(field.name, read<bool>(stream));
                break;
            case Field::Color:
                params.add(field.name, read<QColor>(stream));
                break;
            }
        }
        options->setParams(params);
        return true;
    }

private:
    // Relies on a row having at least one field and on since never decreasing along the list.
    int version() const { return row.fields.last().since; }

    template <class Value>
    static Value read(QDataStream &stream)
    {
        Value value{};
        stream >> value;
        return value;
    }

    const OptionsRow &row;
};

struct SliderRow {
    Adjustment adjustment;
    const char *title;
    const char *settingsGroup;
    int minimum, maximum, first;
    int (*function)(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area, int value);
};

const SliderRow sliderRows[] = {
    { Adjustment::Posterize, QT_TRANSLATE_NOOP("Convert", "Posterize"), "PosterizeDlg", 2, 256, 8, zovPosterize },
    { Adjustment::Sepia, QT_TRANSLATE_NOOP("Convert", "Sepia"), "SepiaDlg", 0, 100, 50, zovSepia },
    { Adjustment::Solarize, QT_TRANSLATE_NOOP("Convert", "Solarize"), "SolarizeDlg", 0, 255, 128, zovSolarize },
};

class SliderPanel : public Dlg1SliderPanel {
public:
    explicit SliderPanel(const SliderRow &row)
        : Dlg1SliderPanel(row.minimum, row.maximum, row.first)
        , row(row)
    {
    }

    std::unique_ptr<BitmapProcessBase> createProcess() const override
    {
        // Captures the function and the slider's value now, so moving the slider later doesn't
        // affect a process that is already made, nor does the process need the panel.
        return std::make_unique<ZovBitmapProcess>(
            [function = row.function, value = value()](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) {
                return function(source, target, area, value);
            });
    }

private:
    const SliderRow &row;
};

} // namespace

// Looks in the tables first. Whatever is in neither and is not Film or Levels becomes Curves, so a
// new adjustment without a row or a branch would open the curves dialog.
DlgProcess *createAdjustmentDialog(QWidget *parent, Adjustment adjustment)
{
    // The tables hold untranslated titles, which are translated only here, when the dialog is
    // built, in the context "Convert".
    const auto create = [parent](DlgProcessPanel *panel, const auto &row) {
        return new DlgProcess(parent, panel, QCoreApplication::translate("Convert", row.title), row.settingsGroup);
    };
    for (const OptionsRow &row : optionsRows) {
        if (row.adjustment != adjustment)
            continue;
        // The loop variable is a reference to the table entry, which is what the panel keeps; a
        // copy would be gone when the function returns.
        DlgProcess *dialog = create(new OptionsPanel(row), row);
        if (adjustment == Adjustment::AutoCrop)
            dialog->setUnchangedText(DlgProcess::tr("There is nothing to crop."));
        return dialog;
    }
    for (const SliderRow &row : sliderRows) {
        if (row.adjustment == adjustment)
            return create(new SliderPanel(row), row);
    }
    const auto title = [](const char *text) { return QCoreApplication::translate("Convert", text); };
    if (adjustment == Adjustment::Film)
        return new DlgProcess(parent, new DlgFilmPanel(new DlgConvertFilm), title("Film simulation"), "FilmDlg");
    if (adjustment == Adjustment::Levels)
        return new DlgProcess(parent, new DlgLevelsPanel(new DlgConvertLevels), title("Levels"), "LevelsDlg");
    auto *dialog = new DlgProcess(parent, new DlgCurvesPanel(new DlgConvertCurves), title("Curves"), "CurvesDlg");
    dialog->setPanelExpanding();
    dialog->resize(400, 480);
    return dialog;
}
