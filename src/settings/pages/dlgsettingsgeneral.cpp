#include "settings/pages/dlgsettingsgeneral.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/policies.h"
#include "core/product.h"
#include "core/viewsettings.h"
#include "image/loadoptions.h"
#include "platform/filestamp.h"
#include "settings/dlgedit.h"
#include "settings/dlgsettings.h"
#include "ui_dlgsettingsgeneral.h"
#include "widgets/theme/theme.h"

static const QList<int> themes{ Theme::Default, Theme::Light, Theme::Dark, Theme::Black, Theme::Custom };
constexpr int autoCorrectTab = 4;
// The bit of AppOptions::showAgain that lasts only until this page is stored.
constexpr uint temporaryMessage = 0x80;

DlgSettingsGeneral::DlgSettingsGeneral(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsGeneralClass)
{
    ui->setupUi(this);
    for (FileEditWidget *edit : { ui->leProfile, ui->leDefProfile }) {
        edit->caption = tr("Load profile");
        edit->filter = "*.icm *.icc";
    }
    // The box adds only the creation time to what every copy keeps.
    ui->cbDateCopy->setVisible(platform::canSetCreationTime);
    enableWith(ui->rbStartCustom, { ui->leStartCustom, ui->tbStartCustom });
    enableWith(ui->rbIccSystem, { ui->leDefIcc });
    enableWith(ui->rbIccCustom, { ui->leProfile });
    enableWith(ui->rbOther, { ui->leDefProfile });
    enableWith(ui->rbOther2, { ui->leDefProfile2 });
    connect(ui->pbReset, &QPushButton::clicked, this, [] { AppSettings::instance()->showAgain = 0; });
    connect(ui->tbStartCustom, &QToolButton::clicked, this, &DlgSettingsGeneral::onChooseStartFolder);
    // The desktop may be slow to name the profile, so it is asked only for the tab that shows it.
    connect(ui->tabWidget, &QTabWidget::currentChanged, this, [this] {
        if (ui->tabWidget->currentWidget() == ui->tab_3)
            ui->leDefIcc->setText(AppSettings::displayProfile());
    });
}

DlgSettingsGeneral::~DlgSettingsGeneral() = default;

QString DlgSettingsGeneral::title() const
{
    return QCoreApplication::translate("DlgSettings", "General");
}

int DlgSettingsGeneral::tabForRequest(int request)
{
    return request == DlgSettings::AutoCorrectRequest ? autoCorrectTab : -1;
}

void DlgSettingsGeneral::bindGeneral(FormBinder form)
{
    form.field(ui->cbDisplayAll, AppSettings::instance()->allFormats);
    form.field(ui->cbOneInst, AppSettings::instance()->oneInstance);
    form.field(ui->cbLogs, AppSettings::instance()->useAnonymousLogs);
    form.field(ui->cbExifRotate, LoadOptions::instance()->useEXIFRotation);
    form.field(ui->cbExifDpi, LoadOptions::instance()->useEXIFDpi);
    form.field(ui->cbAdjustZoom, ViewSettings::instance()->adjustZoomDpi);
    form.field(ui->cbPrintUnit, ViewSettings::instance()->printSizeUnit);
}

void DlgSettingsGeneral::bindStartup(FormBinder form)
{
    AppSettings &app = *AppSettings::instance();
    form.choice(ui->cbStartFullscreen, app.startInFull, { 0, 1, 3, 2 });
    form.choice(app.startupType, { { ui->rbStartLast, 1 }, { ui->rbStartNone, 0 }, { ui->rbStartCustom, 2 } });
    form.field(ui->gbStartBrowser, app.startBrowser);
    form.field(ui->leStartCustom, app.customPath);
    form.field(ui->cbLastFilename, app.restoreLastFilename);
}

void DlgSettingsGeneral::bindFileOperations(FormBinder form)
{
    AppSettings &app = *AppSettings::instance();
    ViewSettings &view = *ViewSettings::instance();
    form.field(ui->cbSaveCopy, view.saveCopy);
    form.field(ui->cbUseOrgPath, view.saveUseOrg);
    form.field(ui->cbUseOrgFormat, view.saveasUseFormat);
    form.field(ui->cbAutoSave, app.savingChanges);
    form.field(ui->cbConfirmDel, app.confirmDel);
    form.field(ui->cbRecycleBin, app.useRecycleBin);
    form.choice(ui->cbDuplicate, app.copyTemplate, { 0, 2, 3, 4, 1 });
    form.field(ui->cbRenameDialog, app.renameDialog);
    form.field(ui->cbLosslessRotation, app.lrotateBackup);
    form.field(ui->cbLosslessCrop, app.lcropBackup);
    form.field(ui->cbLosslessOther, app.lotherBackup);
    form.field(ui->cbDateSave, app.savingKeepDate);
    form.field(ui->cbDateCopy, app.copyingKeepDate);
    form.field(ui->cbDateMetadata, app.metaKeepDate);
    form.field(ui->cbDateLossless, MyThumbSettings::instance()->rotationKeepDate);
}

void DlgSettingsGeneral::bindColorManagement(FormBinder form)
{
    LoadOptions &options = *LoadOptions::instance();
    form.either(ui->rbIccSystem, ui->rbIccCustom, options.useSystemICC);
    form.choice(options.ICCRGBDefault, { { ui->rbNone, 0 }, { ui->rbRGB, 1 }, { ui->rbOther, 2 } });
    form.choice(options.ICCCMYKDefault, { { ui->rbNone2, 0 }, { ui->rbRGB2, 1 }, { ui->rbOther2, 2 } });
    form.field(ui->leProfile->lineEdit, options.ICCProfile);
    form.field(ui->leDefProfile->lineEdit, options.ICCRGBDefaultProfile);
    form.field(ui->leDefProfile2->lineEdit, options.ICCCMYKDefaultProfile);
    form.field(ui->cbRendering, options.ICCIntent);
    form.field(ui->cbBPC, options.ICCBPC);
    form.field(ui->gbUseIcc, options.useICCProfile);
}

void DlgSettingsGeneral::bind(FormBinder form)
{
    bindGeneral(form);
    bindStartup(form);
    bindFileOperations(form);
    bindColorManagement(form);
}

void DlgSettingsGeneral::load()
{
    const QSettings &store = AppSettings::instance()->settings();
    ui->cbLanguage->fillLanguages(store.value("Start/language").toString());
    ui->cbSession->setCurrentIndex(store.value("Start/sessionFlag").toInt());
    bool prescribed = false;
    ui->cbUpdate->setCurrentIndex(updateCheckFrequency(&prescribed));
    ui->cbUpdate->setDisabled(prescribed);
    for (QWidget *widget : std::initializer_list<QWidget *>{ ui->label_5, ui->cbUpdate })
        widget->setVisible(!product::address(product::UpdateServer).isEmpty());
    loadedStyle = store.value("Start/style").toInt();
    ui->cbTheme->setCurrentIndex(qMax(0, themes.indexOf(loadedStyle)));
    bind(FormBinder::Load);
    ui->autoCorrect->load();

    onEveryChange({ ui->cbTheme }, this, [this] { onStyle(); });
    enableWith(ui->gbStartBrowser, { ui->rbStartNone, ui->rbStartLast, ui->rbStartCustom, ui->cbLastFilename });
}

void DlgSettingsGeneral::store()
{
    AppSettings &app = *AppSettings::instance();
    QSettings &store = app.settings();
    const QString language = ui->cbLanguage->currentLanguage();
    if (language != store.value("Start/language").toString() || ui->cbDisplayAll->isChecked() != app.allFormats
        || ui->cbOneInst->isChecked() != app.oneInstance) {
        store.setValue("Start/language", language);
        showRestartNotice();
    }
    if (chosenTheme() != loadedStyle)
        showRestartNotice();
    app.showAgain &= ~temporaryMessage;
    store.setValue("Start/sessionFlag", ui->cbSession->currentIndex());
    store.setValue("Start/checkFreq", ui->cbUpdate->currentIndex());

    const bool rotationChanges = ui->cbExifRotate->isChecked() != LoadOptions::instance()->useEXIFRotation;
    bind(FormBinder::Store);
    ui->autoCorrect->store();
    if (rotationChanges)
        emit thumbnailsMustBeRefreshed(0);
}

int DlgSettingsGeneral::chosenTheme() const
{
    return themes.value(ui->cbTheme->currentIndex());
}

void DlgSettingsGeneral::onStyle()
{
    const int theme = chosenTheme();
    QSettings &store = AppSettings::instance()->settings();
    const bool isCustom = !applyTheme(theme);
    if (isCustom && !editCustomStyle(this)) {
        const int before = store.value("Start/style").toInt();
        const QSignalBlocker blocker(ui->cbTheme);
        ui->cbTheme->setCurrentIndex(qMax(0, themes.indexOf(before)));
        applyTheme(before);
        return;
    }
    store.setValue("Start/style", theme);
    // A style sheet says nothing of what is behind pictures. The user's own colours stay unless they clash.
    const bool darkPictures = QColor(MyThumbSettings::instance()->prevBackColor).lightness() < 128;
    if (isCustom && darkPictures == isDarkInterface())
        return;
    applyThemeColors();
    emit themeChanged();
    emit settingsChanged(*ViewSettings::instance());
    emit settingsChanged(*MyThumbSettings::instance());
}

void DlgSettingsGeneral::onChooseStartFolder()
{
    QString folder = ui->leStartCustom->text();
    if (getFolder(folder))
        ui->leStartCustom->setText(folder);
}

#include "moc_dlgsettingsgeneral.cpp"
