#include "views/files/options/writesettingswidget.h"

#include "core/knownformats.h"
#include "image/savesettings.h"
#include "ui_writesettingswidget.h"
#include "views/files/options/panels/writepanels.h"
#include "widgets/forms.h"

#include <QTabWidget>

WriteSettingsWidget::WriteSettingsWidget(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::WriteSettingsWidget)
{
    ui->setupUi(this);
}

WriteSettingsWidget::~WriteSettingsWidget() = default;

void WriteSettingsWidget::init(int formatIndex, bool usesScrollButtons)
{
    allFormats = formatIndex == -1;
    if (allFormats)
        showAllFormats(usesScrollButtons);
    else
        showFormat(formatIndex);
    alignFields(this);
    moveToEndOfTabOrder({ ui->cbEXIF, ui->cbIPTC, ui->cbXMP, ui->cbICC });
}

void WriteSettingsWidget::showAllFormats(bool usesScrollButtons)
{
    auto tabs = new QTabWidget;
    tabs->setUsesScrollButtons(usesScrollButtons);
    panels = createWritePanels();
    for (DlgWriteSettingsPanel *panel : qAsConst(panels))
        tabs->addTab(panel, panel->windowTitle());
    ui->column->insertWidget(0, tabs, 1);
}

void WriteSettingsWidget::showFormat(int formatIndex)
{
    if (DlgWriteSettingsPanel *panel = createWritePanel(formatIndex)) {
        panel->layout()->setContentsMargins({});
        ui->column->insertWidget(0, panel, 1);
        panels << panel;
    }

    using namespace KnownFormat;
    const auto is = [formatIndex](Id id) { return knownFormatIndex(id) == formatIndex; };
    const bool keepsIptc = is(Jpeg) || is(Jpegli) || is(Png) || is(Tiff);
    ui->cbIPTC->setHidden(!keepsIptc);
    for (QCheckBox *box : { ui->cbEXIF, ui->cbXMP, ui->cbICC })
        box->setHidden(!keepsIptc && !is(WebP));
}

void WriteSettingsWidget::bindKeepBoxes(FormBinder form, SaveSettings &options) const
{
    form.field(ui->cbEXIF, options.keepEXIF);
    form.field(ui->cbIPTC, options.keepIPTC);
    form.field(ui->cbXMP, options.keepXMP);
    form.field(ui->cbICC, options.keepICC);
}

void WriteSettingsWidget::setOptions(const SaveSettings &options)
{
    SaveSettings shown = options;
    bindKeepBoxes(FormBinder::Load, shown);
    for (DlgWriteSettingsPanel *panel : qAsConst(panels))
        panel->setOptions(options);
}

void WriteSettingsWidget::getOptions(SaveSettings &options) const
{
    for (DlgWriteSettingsPanel *panel : panels)
        panel->getOptions(options);
    bindKeepBoxes(FormBinder::Store, options);
}
