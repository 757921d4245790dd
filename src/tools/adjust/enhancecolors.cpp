/*
 * Offers the option rows for tone and colour, and turns their values into one operation on the
 * picture. The rows are split over two panels, which EnhanceOptions joins into a single set of
 * parameters. createEnhanceProcess() reads that set by name, bends some of the values with cubic()
 * and fills a BitmapProcessAdjust. Names and ranges therefore have to agree between the rows and
 * the process.
 */
#include "tools/adjust/enhancecolors.h"

#include "libzov/ops/zovops.h"
#include "tools/actions/fieldpanel.h"

#include <QHBoxLayout>
#include <QSlider>

// ---- The operation ----

static int cubic(int value, int range)
{
    // Single precision, as it always was: presets keep their effect.
    const float share = float(value + range) / range - 1;
    // The cube keeps the sign and both ends but flattens the middle. With range 127, 127 stays
    // 127, 64 gives 16, and values from -25 to 25 are cut to 0.
    return int(share * share * share * range);
}

class BitmapProcessAdjust : public LibraryProcess {
public:
    // None of these fields has a default; createEnhanceProcess() sets them all.
    int brightness, contrast;
    double gamma;
    int balance[4]; // red, green, blue
    int hue, lightness, saturation;
    int exposure, temperature, tint;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override
    {
        // Runs even with neutral values, since this step brings the picture from source to target.
        // The later ones work on the target, each on what the one before left, so their order
        // matters. Only the status of this step decides the outcome.
        if (int status = zovAdjust(source, target, area, brightness, contrast, gamma))
            return status;
        // A grey picture has no colours to change, but keeps its new tones.
        if (balance[0] || balance[1] || balance[2])
            zovColorBalance(target, nullptr, area, balance);
        if (exposure)
            zovExposure(target, nullptr, area, exposure);
        if (temperature)
            zovTemperature(target, nullptr, area, temperature);
        if (tint)
            zovTint(target, nullptr, area, tint);
        if (hue || lightness || saturation)
            zovAdjustHls(target, nullptr, area, hue, lightness, saturation);
        return ZOV_OK;
    }
};

std::unique_ptr<BitmapProcessBase> createEnhanceProcess(const ProcessParams &params)
{
    auto process = std::make_unique<BitmapProcessAdjust>();
    // The second argument repeats the limit of the slider, so that its end gives the full effect.
    // Gamma, hue, exposure, temperature and tint are passed on without the curve.
    process->brightness = cubic(params.integer("brightness"), 127);
    process->contrast = cubic(params.integer("contrast"), 127);
    process->gamma = params.real("gamma");
    process->balance[0] = cubic(params.integer("red"), 255);
    process->balance[1] = cubic(params.integer("green"), 255);
    process->balance[2] = cubic(params.integer("blue"), 255);
    process->balance[3] = 0;
    process->hue = params.integer("hue");
    process->lightness = cubic(params.integer("lightness"), 100);
    process->saturation = cubic(params.integer("saturation"), 100);
    process->exposure = params.integer("exposure");
    process->temperature = params.integer("temperature");
    process->tint = params.integer("tint");
    return process;
}

// ---- The options ----

namespace {

class ToneRows : public RowPanel {
    // tr() looks up its texts under this context instead of the class name, so another name here
    // would lose their translations.
    Q_DECLARE_TR_FUNCTIONS(DlgEnhanceColorsClass)

public:
    ToneRows()
    {
        // The names are the keys that createEnhanceProcess() reads. Renamed here alone, a slider
        // would lose its effect.
        addIntegerSlider("brightness", tr("Brightness"), -127, 127, 0);
        addIntegerSlider("contrast", tr("Contrast"), -127, 127, 0);
        addRealSlider("gamma", tr("Gamma"), 0.01, 5, 1, 0.1);
        addIntegerSlider("red", tr("Red"), -255, 255, 0);
        addIntegerSlider("green", tr("Green"), -255, 255, 0);
        addIntegerSlider("blue", tr("Blue"), -255, 255, 0);
    }
};

class ColorRows : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgEnhanceColorsClass)

public:
    ColorRows()
    {
        addIntegerSlider("temperature", tr("Temperature"), -100, 100, 0);
        addIntegerSlider("tint", tr("Tint"), -100, 100, 0);
        addIntegerSlider("exposure", tr("Exposure"), -100, 100, 0);
        addIntegerSlider("hue", tr("Hue"), 0, 100, 0);
        addIntegerSlider("lightness", tr("Lightness"), -100, 100, 0);
        addIntegerSlider("saturation", tr("Saturation"), -100, 100, 0);
    }
};

// Side by side, since twelve rows would leave no room for the previews.
class EnhanceOptions : public DlgConvertPanel {
public:
    EnhanceOptions()
    {
        auto *row = new QHBoxLayout(this);
        row->setContentsMargins(0, 0, 0, 0);
        for (DlgConvertPanel *half : halves) {
            // The layout makes this panel the parent of the half, and with that its owner.
            row->addWidget(half);
            for (QSlider *slider : half->findChildren<QSlider *>())
                slider->setMinimumWidth(130);
            // A change in either half is passed on as a change of the whole panel.
            connect(half, &DlgConvertPanel::settingsChanged, this, &DlgConvertPanel::settingsChanged);
        }
    }

    ProcessParams params() const override
    {
        ProcessParams all;
        // The two halves have no name in common, so neither hides a value of the other.
        for (const DlgConvertPanel *half : halves)
            all.params += half->params().params;
        return all;
    }

    void setParams(const ProcessParams &params) override
    {
        // Each half gets the full set, with the names of the other half in it.
        for (DlgConvertPanel *half : halves)
            half->setParams(params);
    }

private:
    // Created before the constructor body, which already lays them out.
    DlgConvertPanel *const halves[2] = { new ToneRows, new ColorRows };
};

} // namespace

DlgConvertPanel *createEnhanceOptions()
{
    return new EnhanceOptions;
}
