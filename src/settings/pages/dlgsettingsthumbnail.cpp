/*
 * Edits how thumbnails are made and drawn, against two shared records: LoadOptions through
 * bindLoadOptions() and MyThumbSettings through applyAppearance(). While the user works,
 * onWidgetChanged() applies the form to a copy of MyThumbSettings and emits that copy, so the
 * shared record is untouched until store(). The overlay boxes are built from a table whose order
 * gives each its bit, and they must exist before load() binds them, which is why the constructor
 * makes them.
 */
#include "settings/pages/dlgsettingsthumbnail.h"

#include "core/mythumbsettings.h"
#include "image/loadoptions.h"
#include "settings/dlgsettings.h"
#include "ui_dlgsettingsthumbnail.h"
#include "views/filelist/thumbpainting.h"

// By bit of ThumbAppearance::overlayIcons, from the lowest.
static const struct {
    // Entry i stands for bit 1 << i, so cbRating at index 9 is 512; a new entry in the middle
    // would shift the meaning of stored bits. QT_TRANSLATE_NOOP just marks the text, which tr()
    // looks up when the box is made.
    const char *objectName, *text;
} overlays[] = {
    { "cbShortcut", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Shortcut") },
    { "cbEmbedded", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Embedded thumbnail") },
    { "cbRotation", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Automatic rotation") },
    { "cbIPTC", "IPTC" },
    { "cbEXIF", "EXIF" },
    { "cbXMP", "XMP" },
    { "cbICC", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Color profile") },
    { "cbGPS", "GPS" },
    { "cbTag", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Tag") },
    { "cbRating", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Rating") },
    { "cbLabel", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Color label") },
    { "cbKeywords", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Has category") },
    { "cbFace", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Face tag") },
    { "cbSidecar", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Sidecar") },
    { "cbCompanion", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Companion") },
    { "cbCount", QT_TRANSLATE_NOOP("DlgSettingsThumbnail", "Frame's count") },
};

DlgSettingsThumbnail::DlgSettingsThumbnail(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsThumbnailClass)
{
    ui->setupUi(this);
    addOverlayBoxes();
    enableWith(ui->cbEmbeddedThumb, { ui->cbUseOrgForThumb });
    enableWith(ui->cbUseGamma, { ui->sbGamma });
    connect(ui->pbDb, &QPushButton::clicked, this, [this] { emit settingsRequested(DlgSettings::CatalogRequest); });
}

DlgSettingsThumbnail::~DlgSettingsThumbnail() = default;

QString DlgSettingsThumbnail::title() const
{
    return QCoreApplication::translate("DlgSettings", "Thumbnail");
}

void DlgSettingsThumbnail::addOverlayBoxes()
{
    // Two halves side by side, each with an icon and a box column. The 16 entries make 8 rows, so
    // entry 9 goes to row 1, columns 2 and 3.
    constexpr int rows = std::size(overlays) / 2;
    constexpr uint withoutMarker = ThumbAppearance::TagIcon | ThumbAppearance::RatingIcon
        | ThumbAppearance::ColorLabelIcon | ThumbAppearance::CategoryIcon | ThumbAppearance::FrameCountIcon;
    initThumbFramePixmaps();
    for (int i = 0; i < int(std::size(overlays)); ++i) {
        auto icon = new QLabel;
        // The shift binds tighter than the &, so this tests bit i. An entry without a marker still
        // gets its empty label in the grid.
        if (!(withoutMarker & 1 << i))
            icon->setPixmap(labelIconPixmap(1 << i));
        auto box = new QCheckBox(tr(overlays[i].text));
        box->setObjectName(overlays[i].objectName);
        ui->overlayGrid->addWidget(icon, i % rows, i / rows * 2);
        ui->overlayGrid->addWidget(box, i % rows, i / rows * 2 + 1);
        overlayBoxes.append({ box, 1 << i });
    }
}

void DlgSettingsThumbnail::bindLoadOptions(FormBinder form)
{
    // These options are not part of the preview: applyAppearance() does not come here.
    LoadOptions &options = *LoadOptions::instance();
    form.field(ui->cbHighQuality, options.useHighQuality);
    form.field(ui->cbEmbeddedThumb, options.useEmbeddedThumb);
    form.field(ui->cbUseOrgForThumb, options.useOrgIfSmaller);
    form.field(ui->cbUseAlpha, options.useAlpha);
    form.field(ui->cbSharpen, options.useSharpen);
    form.field(ui->cbUseGamma, options.useGamma);
    form.field(ui->sbGamma, options.gamma);
    form.field(ui->sbVideoFrame, options.videoFrameP);
}

// Kept apart from the rest of bindAppearance() so that reloadThemeColors() can refresh these
// fields and leave the other edits on the page alone.
void DlgSettingsThumbnail::bindThemeColors(FormBinder form, ThumbAppearance &appearance)
{
    form.field(ui->cbUseShadow, appearance.useShadow);
    form.field(ui->cpBorderColor, appearance.thumbBorderColor);
    form.field(ui->cpBackColor, appearance.thumbBackColor);
    form.field(ui->cpBorderColor2, appearance.borderColor);
    form.field(ui->cpDefaultColor, appearance.defaultLabelColor);
    form.field(ui->cpDefaultBackColor, appearance.defaultLabelBColor);
}

void DlgSettingsThumbnail::bindAppearance(FormBinder form, MyThumbSettings &settings)
{
    form.field(ui->cb4thumb, settings.use4Thumb);
    form.field(ui->cb4video, settings.use4VideoThumb);
    form.inverted(ui->cbFly, settings.view.onTheFly);
    // rwidth() and rheight() give references into the size, so the binder can write it in place.
    form.field(ui->sbCustomWidth, settings.customThumbSize.rwidth());
    form.field(ui->sbCustomHeight, settings.customThumbSize.rheight());

    ThumbAppearance &appearance = settings.appearance;
    form.field(ui->sbBorderSize, appearance.thumbBorderSize);
    form.field(ui->sbPadding, appearance.thumbPadding);
    form.field(ui->cbBackColor, appearance.useThumbBackColor);
    form.field(ui->sbSpacing, appearance.itemSpacing);
    form.field(ui->cbUseLabelSpacing, appearance.useLabelSpacing);
    form.field(ui->cbImageAlign, appearance.imageAlign);
    form.field(ui->cbTextAlign, appearance.labelAlign);
    form.field(ui->tbFont, appearance.labelFont);
    form.field(ui->gbColorFormat, appearance.useFormatColor);
    form.flags(appearance.overlayIcons, overlayBoxes);
    bindThemeColors(form, appearance);

    // The record has a size, but the box knows on or off: loading ticks it for any size but 0,
    // storing gives 1 or 0. Without the check for loading, just opening the page would turn a size
    // of 3 into 1.
    bool border = appearance.borderSize != 0;
    form.field(ui->cbBorder, border);
    if (!form.isLoading())
        appearance.borderSize = border;
}

// Shared by the preview and store(), so both turn the widgets into a record the same way. The
// labels are left out here and are written in store().
void DlgSettingsThumbnail::applyAppearance(MyThumbSettings &settings)
{
    bindAppearance(FormBinder::Store, settings);
    settings.appearance.labelLineHeight = -1;
    // The entries must be in the record before rebuildFormatColors(), which is given no list.
    settings.appearance.formatColors = ui->formatColors->entries();
    settings.appearance.rebuildFormatColors();
}

void DlgSettingsThumbnail::load()
{
    MyThumbSettings &settings = *MyThumbSettings::instance();
    bindLoadOptions(FormBinder::Load);
    bindAppearance(FormBinder::Load, settings);
    ui->labels->load(settings.appearance);
    ui->formatColors->load(settings.appearance);
    // Hooked up after the widgets are filled, so that loading sends no previews.
    onEveryChange({ ui->cbUseGamma, ui->cbUseShadow, ui->cbUseLabelSpacing, ui->cbBackColor, ui->cbBorder,
                      ui->sbSpacing, ui->sbPadding, ui->sbBorderSize, ui->cbTextAlign, ui->cbImageAlign,
                      ui->cpBorderColor, ui->cpBackColor, ui->cpBorderColor2, ui->tbFont },
        this, [this] { onWidgetChanged(); });
}

void DlgSettingsThumbnail::store()
{
    bindLoadOptions(FormBinder::Store);
    applyAppearance(*MyThumbSettings::instance());
    ui->labels->store(MyThumbSettings::instance()->appearance);
}

void DlgSettingsThumbnail::reloadThemeColors()
{
    // Blocks the page's own signals, not those of its widgets: a changed colour may still reach
    // onWidgetChanged(), but the settingsChanged emitted there goes nowhere. The block ends with
    // the function.
    const QSignalBlocker noPreview(this);
    bindThemeColors(FormBinder::Load, MyThumbSettings::instance()->appearance);
}

void DlgSettingsThumbnail::onWidgetChanged()
{
    // Starts from the shared record, so that settings without a widget here keep their values in
    // the preview.
    MyThumbSettings preview = *MyThumbSettings::instance();
    applyAppearance(preview);
    emit settingsChanged(preview);
}

#include "moc_dlgsettingsthumbnail.cpp"
