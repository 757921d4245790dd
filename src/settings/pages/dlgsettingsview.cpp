/*
 * Moves the viewer's options between the form and a ViewSettings record. bind() runs five group
 * methods, each working in both directions: load() and store() pass the shared record, while
 * onWidgetChanged() stores the whole form into a copy and emits it as a preview. An edit thus
 * stays out of the shared record until store(). Lists whose item index is not the stored value go
 * through the tables below.
 */
#include "settings/pages/dlgsettingsview.h"

#include "core/fileviewsettings.h"
#include "core/viewsettings.h"
#include "settings/dlgsettings.h"
#include "ui_dlgsettingsview.h"

#include <QTextEdit>

// The stored values, in the order of the lists' items.
static const QList<int> fitModes{ -1, 0, 2, 6, 1, 3, 4, 5, 8, 7 };
// Item 2 stores 0 and item 5 stores 8, so moving an item in the form means moving its number here
// too.
static const QList<int> pixelRatios{ 1, 2, 0, 3, 4, 8, 5, 9, 6, 7 };
// The first item stores -1, so each value is one less than the item's index.
static const QList<int> zoomFilters{ -1, 0, 1, 2, 3, 4, 5 };

DlgSettingsView::DlgSettingsView(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsViewClass)
{
    ui->setupUi(this);
    ui->cpCheckerColor1->alpha = ui->cpCheckerColor2->alpha = ui->cpInfoColor->alpha = true;
    ui->teViewInfo->setFileIndexEnabled(true);
    ui->teViewInfo->setXmpEnabled(true);
    ui->teViewInfo->setZoomEnabled(true);
    enableWith(ui->cbUseChecker, { ui->cpCheckerColor1, ui->cpCheckerColor2, ui->sbChecker });
    enableWith(ui->cbUseGamma, { ui->sbGamma });
    enableWith(ui->cbUseSharpen, { ui->sbSharpen });
    enableWith(ui->cbBorderLine, { ui->cpBorderLineColor });
    enableWith(ui->rbFilterCustom, { ui->wFilter });
    onEveryChange({ ui->cbZoomStep }, this, [this] { onZoomChanged(); });
    // Run once by hand: if load() sets the item that is current already, no change is signalled,
    // and the two step fields would not be sorted out.
    onZoomChanged();
}

DlgSettingsView::~DlgSettingsView() = default;

QString DlgSettingsView::title() const
{
    return QCoreApplication::translate("DlgSettings", "View");
}

int DlgSettingsView::tabForRequest(int request)
{
    return request == DlgSettings::ViewerRequest ? 0 : -1;
}

void DlgSettingsView::bindView(FormBinder form, ViewSettings &settings)
{
    form.choice(ui->cbImageSize, settings.defaultFit, fitModes);
    form.choice(ui->cbRatio, settings.ratio, pixelRatios);
    form.choice(ui->cbOutResizeFilter, settings.outZoomFilter, zoomFilters);
    form.choice(ui->cbInResizeFilter, settings.inZoomFilter, zoomFilters);
    form.field(ui->cbResetFit, settings.resetFit);
    form.field(ui->cpBackColor, settings.backColor);
    form.field(ui->cbUseChecker, settings.useChecker);
    form.field(ui->cpCheckerColor1, settings.checkerColor1);
    form.field(ui->cpCheckerColor2, settings.checkerColor2);
    form.field(ui->sbChecker, settings.checkBoardSize);
    form.field(ui->cbBorderLine, settings.useBorderLine);
    form.field(ui->cpBorderLineColor, settings.borderLineColor);
    form.field(ui->cbUseGamma, settings.useGamma);
    form.field(ui->sbGamma, settings.gamma);
    form.field(ui->cbUseSharpen, settings.useSharpen);
    form.field(ui->sbSharpen, settings.sharpen);
    form.field(ui->sbZoomStep, settings.zoomFixed);
    form.field(ui->dsbZoomStep, settings.zoomRelative);
    form.field(ui->cbCompensate, settings.hdpiPixel);
    form.field(ui->cbHighlight, settings.highlightSelection);
    form.field(ui->cbShowPan, settings.usePan);
    form.field(ui->cbShowRating, settings.showRating);
    form.inverted(ui->cbNoScroll, settings.hideScrollbar);
    form.field(ui->cbResetXY, settings.resetXY);

    // The list shows useZoom as an item: true is item 0, which goes with sbZoomStep, and false is
    // item 1, which goes with dsbZoomStep. On loading, the last line puts back the value just
    // read; on storing, it takes the chosen item.
    int stepItem = settings.useZoom ? 0 : 1;
    form.field(ui->cbZoomStep, stepItem);
    settings.useZoom = stepItem == 0;
}

void DlgSettingsView::bindFilter(FormBinder form, ViewSettings &settings)
{
    using Kind = FileViewSettings::Kind;
    form.either(ui->rbFilterCustom, ui->rbFilterBrowser, settings.useCustomFilter);
    form.flags(settings.viewFilter,
        { { ui->cbShowAudio, Kind::Audio }, { ui->cbShowVideo, Kind::Video }, { ui->cbShowText, Kind::Text },
            { ui->cbShowPDF, Kind::Documents }, { ui->cbExclude, Kind::Excluded }, { ui->cbInclude, Kind::Included } },
        Kind::Images);
}

void DlgSettingsView::bindMisc(FormBinder form, ViewSettings &settings)
{
    form.field(ui->cbSelection, settings.selectionGrid);
    form.field(ui->cbLoop, settings.loop);
    form.field(ui->cbAutoPlay, settings.autoPlay);
    form.field(ui->cbVideoLoop, settings.loopVideo);
    form.field(ui->cbReadAhead, settings.readAhead);
    form.field(ui->cbKeepCurrent, settings.cacheBehind);
    form.field(ui->sbDelay, settings.slideDelay);
    form.field(ui->cbDirection, settings.slideDir);
    form.inverted(ui->cbDisableAni, settings.useAnimation);
    form.field(ui->cbIconSnapshot, settings.iconSnapshot);

    // An empty size means that the box is off. The write below happens when box and record
    // disagree: ticking the box brings the default size, clearing it gives an empty QSize. While
    // they agree, a size such as 800 x 600 is kept, so loading changes nothing.
    bool twoPass = !settings.prevSize.isEmpty();
    form.field(ui->cbTwoPass, twoPass);
    if (twoPass == settings.prevSize.isEmpty())
        settings.prevSize = twoPass ? ViewSettings().prevSize : QSize();
}

void DlgSettingsView::bindInfo(FormBinder form, ViewSettings &settings)
{
    // Done by hand, since the editor's setText() also takes the default template, here from a
    // fresh ViewSettings.
    if (form.isLoading())
        ui->teViewInfo->setText(settings.infoTemplate, ViewSettings().infoTemplate);
    else
        settings.infoTemplate = ui->teViewInfo->text();
    form.field(ui->cbHtmlTags, settings.infoHTMLTags);
    form.field(ui->cbPosition, settings.infoPosition);
    form.field(ui->spInfoOpacity, settings.infoOpacity);
    form.field(ui->cpInfoColor, settings.infoColor);
    form.field(ui->cpInfoBackColor, settings.infoBackColor);
    form.field(ui->pbFont, settings.infoFont);
    form.field(ui->cbStretch, settings.infoStretch);
    form.field(ui->cbInfoFullscreen, settings.infoOnlyFullscreen);
}

void DlgSettingsView::bindFullscreen(FormBinder form, ViewSettings &settings)
{
    // Cuts the table to the length of this list, whose items must therefore be the first ones of
    // cbImageSize in the same order. With 8 items, the last two values, 8 and 7, would drop out.
    form.choice(ui->cbFullImageSize, settings.defaultFullscreenFit, fitModes.mid(0, ui->cbFullImageSize->count()));
    form.field(ui->cbShowPlaybar, settings.usePlaybar);
    form.field(ui->cbShowInfo, settings.useInfo);
    form.inverted(ui->cbFullNoScroll, settings.full2HideSB);
    form.inverted(ui->cbHideBar, settings.full2HideTB);
    form.field(ui->cbHideMouse, settings.fullHideMouse);
    form.field(ui->cpFullBackColor, settings.fullBackColor);
    form.field(ui->cbUseSecond, settings.full2Monitor);
    form.field(ui->cbFloating, settings.fullFloatView);
}

void DlgSettingsView::bind(FormBinder form, ViewSettings &settings)
{
    bindView(form, settings);
    bindFilter(form, settings);
    bindMisc(form, settings);
    bindInfo(form, settings);
    bindFullscreen(form, settings);
}

void DlgSettingsView::load()
{
    bind(FormBinder::Load, *ViewSettings::instance());
    // Hooked up after bind(), so that filling the form sends no previews. A field missing from
    // this list is still part of the preview, but shows up there with the next change that
    // triggers one.
    onEveryChange({ ui->cbNoScroll, ui->cbUseChecker, ui->cbUseGamma, ui->cbUseSharpen, ui->cbHtmlTags, ui->cbStretch,
                      ui->cpBackColor, ui->cpCheckerColor1, ui->cpCheckerColor2, ui->cpInfoBackColor, ui->cpInfoColor,
                      ui->sbChecker, ui->spInfoOpacity, ui->sbGamma, ui->cbRatio, ui->cbPosition, ui->pbFont },
        this, [this] { onWidgetChanged(); });
    // A second load() would connect this again and send each text preview twice, so load() must
    // run once per page.
    connect(ui->teViewInfo->textEdit(), &QTextEdit::textChanged, this, &DlgSettingsView::onWidgetChanged);
}

void DlgSettingsView::store()
{
    bind(FormBinder::Store, *ViewSettings::instance());
}

void DlgSettingsView::reloadThemeColors()
{
    // Keeps onWidgetChanged() from announcing a preview while the theme's colours are set. Fields
    // not set here keep what the user has entered.
    const QSignalBlocker noPreview(this);
    ui->cpBackColor->setCurrentColor(ViewSettings::instance()->backColor);
    ui->cpFullBackColor->setCurrentColor(ViewSettings::instance()->fullBackColor);
}

void DlgSettingsView::onWidgetChanged()
{
    // A copy, so the shared record needs no undo when the dialog is cancelled.
    ViewSettings preview = *ViewSettings::instance();
    bind(FormBinder::Store, preview);
    emit settingsChanged(preview);
}

void DlgSettingsView::onZoomChanged()
{
    // With no item chosen the index is -1, and both fields are hidden.
    ui->sbZoomStep->setHidden(ui->cbZoomStep->currentIndex() != 0);
    ui->dsbZoomStep->setHidden(ui->cbZoomStep->currentIndex() != 1);
}

#include "moc_dlgsettingsview.cpp"
