#include "settings/pages/dlgsettingsbrowser.h"

#include "core/mythumbsettings.h"
#include "settings/dlgsettings.h"
#include "ui_dlgsettingsbrowser.h"

DlgSettingsBrowser::DlgSettingsBrowser(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsBrowserClass)
{
    ui->setupUi(this);
    ui->teTooltips->setXmpEnabled(true);
    enableWith(ui->cbUseTooltips, { ui->teTooltips });
}

DlgSettingsBrowser::~DlgSettingsBrowser() = default;

QString DlgSettingsBrowser::title() const
{
    return QCoreApplication::translate("DlgSettings", "Browser");
}

int DlgSettingsBrowser::tabForRequest(int request)
{
    return request == DlgSettings::BrowserRequest ? 0 : -1;
}

void DlgSettingsBrowser::bind(FormBinder form)
{
    MyThumbSettings &settings = *MyThumbSettings::instance();
    form.field(ui->cpBackColor, settings.prevBackColor);
    form.field(ui->cbUseRating, settings.useRating);
    form.field(ui->cbScrollThumb, settings.scrollPerThumb);
    form.field(ui->cbUseTooltips, settings.view.useTooltips);
    form.field(ui->cbTag, settings.tagReset);
    form.field(ui->cbChangeEXIF, settings.rotationChangeExif);
    form.field(ui->cbUseLossless, settings.rotationUseLossless);
    form.flags(settings.toolbarFlags,
        { { ui->cbTBFavorites, 0x1 }, { ui->cbTBSearch, 0x2 }, { ui->cbTBSort, 0x4 }, { ui->cbTBFilter, 0x8 },
            { ui->cbTBViewas, 0x10 }, { ui->cbTBScaling, 0x20 }, { ui->cbTBRating, 0x40 }, { ui->cbTBView1, 0x10000 },
            { ui->cbTBView2, 0x20000 }, { ui->cbTBView3, 0x40000 }, { ui->cbTBView4, 0x80000 },
            { ui->cbTBView5, 0x100000 }, { ui->cbTBView6, 0x200000 }, { ui->cbTBView7, 0x400000 } });
}

void DlgSettingsBrowser::load()
{
    bind(FormBinder::Load);
    ui->teTooltips->setText(MyThumbSettings::instance()->view.tooltips, FileViewSettings().tooltips);
}

void DlgSettingsBrowser::store()
{
    bind(FormBinder::Store);
    MyThumbSettings::instance()->view.tooltips = ui->teTooltips->text();
}

void DlgSettingsBrowser::reloadThemeColors()
{
    ui->cpBackColor->setCurrentColor(MyThumbSettings::instance()->prevBackColor);
}

#include "moc_dlgsettingsbrowser.cpp"
