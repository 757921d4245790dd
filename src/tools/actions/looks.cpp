// Actions that give a picture one of several prepared looks.
#include "core/programfile.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/clut.h"
#include "tools/actions/dlgconvertfilm.h"
#include "tools/actions/effectgallery.h"
#include "widgets/fields/decimalspinbox.h"

#include <QCoreApplication>
#include <QGroupBox>
#include <QListWidget>

// ---- Fantasy ----

static int makeXRay(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    // Without a target the source itself turns grey. With one, the target receives the grey
    // picture.
    const int status = zovDesaturate(source, target, nullptr);
    // The second step works in place on the bitmap that the first has filled, and is left out if
    // the first failed.
    return status ? status : zovNegate(target ? target : source, nullptr, nullptr);
}

// Scripts store the number of the row.
static const struct {
    // A label for the gallery. "Pop" and "Night vision" occur twice with different arguments, so a
    // row can't be told by its name.
    const char *name;
    // A null target means that the source is changed in place, which is how the action calls it.
    // Answers a status, 0 for success.
    int (*apply)(ZOV_BITMAP *source, ZOV_BITMAP *target);
} fantasies[] = {
    { "PhotoBar", zovPhotoBar },
    { "Pop", [](ZOV_BITMAP *source, ZOV_BITMAP *target) { return zovPop(source, target, 4); } },
    { "Pop", [](ZOV_BITMAP *source, ZOV_BITMAP *target) { return zovPop(source, target, 0); } },
    { "Hope", zovHope },
    { "Stamp", [](ZOV_BITMAP *source, ZOV_BITMAP *target) { return zovStamp(source, target, 10); } },
    { "Charcoal", zovCharcoal },
    { "Thermal 1",
        [](ZOV_BITMAP *source, ZOV_BITMAP *target) { return zovThermal(source, target, 2 * source->width / 100); } },
    { "Thermal 2", zovThermal2 },
    { "Tritone", zovTritone },
    { "Silver", zovSilver },
    { "XRay", makeXRay },
    { "Mars", zovMars },
    { "Night vision",
        [](ZOV_BITMAP *source, ZOV_BITMAP *target) { return zovNightVision(source, target, false, 0, 0); } },
    { "Night vision",
        [](ZOV_BITMAP *source, ZOV_BITMAP *target) { return zovNightVision(source, target, true, 1.4, 1.3); } },
};

static int applyFantasyEffect(ZOV_BITMAP *source, ZOV_BITMAP *target, int effect)
{
    // The number can come from stored settings, so it is checked before it becomes an index. With
    // 14 rows, 0 to 13 are valid.
    if (effect < 0 || effect >= int(std::size(fantasies)))
        return ZOV_BAD_ARGUMENT;
    return fantasies[effect].apply(source, target);
}

class DlgConvertFantasy : public RowPanel {
public:
    DlgConvertFantasy()
    {
        QStringList names;
        for (const auto &fantasy : fantasies)
            names << fantasy.name;
        // The names keep the order of the table, so the gallery's number for a look is also the
        // row that applyFantasyEffect takes.
        gallery = new EffectGallery(names, applyFantasyEffect, this);
        addWide(gallery);
        connect(gallery, &EffectGallery::effectChanged, this, &DlgConvertPanel::settingsChanged);
    }

    ProcessParams params() const override
    {
        ProcessParams params;
        params["effect"] = gallery->effect();
        return params;
    }

    void setParams(const ProcessParams &params) override { gallery->setEffect(params.integer("effect")); }

private:
    EffectGallery *gallery;
};

// ---- Retro ----

constexpr int retroCount = 12;

static int applyRetroEffect(ZOV_BITMAP *source, ZOV_BITMAP *target, int effect)
{
    // The retro call takes a single bitmap, so with a target the source is cloned first and the
    // clone gets the look. Without a target the status is 0 and the source is changed itself.
    if (int status = target ? zovCloneBitmap(source, target) : 0)
        return status;
    return zovRetro(target ? target : source, effect);
}

class DlgConvertRetro : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertRetro)

public:
    DlgConvertRetro()
    {
        QStringList names;
        for (int i = 0; i < retroCount; ++i)
            names << QString("Retro %1").arg(i);
        gallery = new EffectGallery(names, applyRetroEffect, this);
        addWide(gallery);
        connect(gallery, &EffectGallery::effectChanged, this, &DlgConvertPanel::settingsChanged);

        vignette = new QGroupBox(tr("Vignette"), this);
        // A checkable group box starts checked, so a new panel asks for a vignette of power 1
        // until the user switches it off.
        vignette->setCheckable(true);
        auto *row = new QHBoxLayout(vignette);
        power = new DecimalSpinBox(vignette);
        power->setMinimum(0.01);
        power->setSingleStep(0.1);
        power->setValue(1);
        row->addWidget(new QLabel(tr("Power"), vignette));
        row->addWidget(power);
        row->addStretch();
        addWide(vignette);
        connect(vignette, &QGroupBox::toggled, this, &DlgConvertPanel::settingsChanged);
        connect(power, qOverload<double>(&QDoubleSpinBox::valueChanged), this, &DlgConvertPanel::settingsChanged);
    }

    ProcessParams params() const override
    {
        ProcessParams params;
        params["effect"] = gallery->effect();
        // There is no separate flag for the vignette: a power of 0 tells makeRetro to leave it
        // out.
        params["power"] = vignette->isChecked() ? power->value() : 0.0;
        return params;
    }

    void setParams(const ProcessParams &params) override
    {
        gallery->setEffect(params.integer("effect"));
        const double value = params.real("power");
        // The same limit as in makeRetro. A stored 0 unchecks the box and puts 1 into the field,
        // so that checking it again gives a usable power.
        vignette->setChecked(value > 0.01);
        power->setValue(value > 0.01 ? value : 1);
    }

private:
    EffectGallery *gallery;
    QGroupBox *vignette;
    QDoubleSpinBox *power;
};

// Both steps work in place and take no notice of the region, so the whole picture changes even if
// a rectangle was asked for.
static int makeRetro(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    if (int status = applyRetroEffect(image, nullptr, params.integer("effect")))
        return status;
    const double power = params.real("power");
    const uchar black[4] = {};
    // The vignette lies over the finished look. The panel's power is multiplied by 4, so 1 reaches
    // the library as 4 and 0.5 as 2.
    return power > 0.01 ? zovVignette(image, nullptr, power * 4, 1.4, 0, 0, black) : 0;
}

// ---- Film ----

DlgConvertFilm::DlgConvertFilm()
    : films(new QListWidget(this))
{
    films->setViewMode(QListView::IconMode);
    films->setResizeMode(QListView::Adjust);
    films->setMovement(QListView::Static);
    films->setIconSize(QSize(96, 72));
    films->setGridSize(QSize(108, 100));
    films->setMinimumHeight(210);
    showFolder(colorTableFolder());
    addWide(films);
    intensity = addIntegerSlider("intensity", tr("Intensity"), 0, 100, 100);
    // Connected after showFolder has filled the list and chosen its first row, so building the
    // panel announces no change through this signal.
    connect(films, &QListWidget::currentRowChanged, this, &DlgConvertPanel::settingsChanged);
}

void DlgConvertFilm::showFolder(const QString &folder)
{
    films->clear();
    for (const QString &path : colorTablesIn(folder))
        addFilm(path);
    // In an empty folder there is no such row. Then no item is current and params stores an empty
    // path.
    films->setCurrentRow(0);
}

int DlgConvertFilm::currentFilm() const
{
    return films->currentRow();
}

void DlgConvertFilm::setCurrentFilm(int row)
{
    films->setCurrentRow(row);
}

int DlgConvertFilm::findFilm(const QString &fileName) const
{
    for (int row = 0; row < films->count(); ++row) {
        // Compares the part after the last slash, with case: "/tables/a.png" is found as "a.png".
        // The first match wins, and -1 means none.
        if (films->item(row)->data(Qt::UserRole).toString().section('/', -1) == fileName)
            return row;
    }
    return -1;
}

void DlgConvertFilm::setIntensity(int percent)
{
    intensity->setValue(percent);
}

ProcessParams DlgConvertFilm::params() const
{
    ProcessParams params = RowPanel::params();
    // The full path is stored rather than the row, as rows depend on what the folder holds. The
    // intensity comes from the base class.
    params["clut"] = films->currentItem() ? films->currentItem()->data(Qt::UserRole).toString() : QString();
    return params;
}

void DlgConvertFilm::setParams(const ProcessParams &params)
{
    RowPanel::setParams(params);
    // The stored path goes through programFile here as in simulateFilm, so the panel selects the
    // same file that the action loads.
    const QString path = programFile(params.text("clut"));
    if (path.isEmpty()) {
        films->setCurrentItem(nullptr);
        return;
    }
    QListWidgetItem *chosen = nullptr;
    for (int i = 0; i < films->count() && !chosen; ++i) {
        if (films->item(i)->data(Qt::UserRole) == path)
            chosen = films->item(i);
    }
    // A table from outside the folder shown gets an item of its own at the end. Otherwise the
    // panel would lose the stored choice.
    films->setCurrentItem(chosen ? chosen : addFilm(path));
    // Scrolling waits for the event loop, when the list has had a chance to lay out a new item.
    // With the list as context, the call is dropped if the list is gone by then.
    QTimer::singleShot(0, films, [this] { films->scrollToItem(films->currentItem()); });
}

QListWidgetItem *DlgConvertFilm::addFilm(const QString &path)
{
    // Passing the list as parent appends the item and makes the list its owner, so nobody else may
    // delete it while it is there.
    auto *item = new QListWidgetItem(QIcon(colorTablePreview(path)), colorTableName(path), films);
    item->setData(Qt::UserRole, path);
    return item;
}

static int simulateFilm(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    ColorTable table;
    return table.load(programFile(params.text("clut"))) ? table.apply(image, nullptr, params.integer("intensity"))
                                                        : ZOV_CANNOT_OPEN;
}

// A TableAction keeps a reference to its row and no copy, so this table has to live as long as the
// actions do.
static const TableAction::Row rows[] = {
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Fantasy"), nullptr, newPanel<DlgConvertFantasy>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return applyFantasyEffect(image, nullptr, params.integer("effect"));
        },
        nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Film Simulation"), nullptr, newPanel<DlgConvertFilm>,
        simulateFilm, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Retro"), nullptr, newPanel<DlgConvertRetro>, makeRetro,
        nullptr },
};

void addLooks(ActionList &list)
{
    addTableActions(list, rows);
}
