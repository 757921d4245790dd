/*
 * Connects the widgets of the Interface page with the live settings records. The bind functions
 * name each pair of widget and field once, and the FormBinder passed in decides whether values go
 * into the widgets or back to the records. Tool bars, context menus and shortcuts have editors of
 * their own, which load() and store() call besides. Tab settings are also announced while the user
 * changes them, straight from the widgets. tabForRequest() has to run before load(), as it notes
 * whether the request concerns the viewer.
 */
#include "settings/interface/dlgsettingsinterface.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "settings/dlgsettings.h"
#include "ui_dlgsettingsinterface.h"
#include "views/folders/purgehistories.h"

#include <QStandardItemModel>

// Also the positions of cbWidthMax's items and the indexes of lastTabWidths.
enum TabWidthUnit { Characters, Pixels };
constexpr int duplicateTabItem = 2;
static const char iconSetKey[] = "Start/toolbarIcons";
static const char largeIconSet[] = "Toolbar-48";

// By TabWidthUnit: what comes back when the user returns to a unit.
static int lastTabWidths[] = { 20, 150 };

// The stored choice, since the icons in use change only with a restart.
static bool wantsLargeIcons()
{
    return AppSettings::instance()->settings().value(iconSetKey) == largeIconSet;
}

DlgSettingsInterface::DlgSettingsInterface(QWidget *parent)
    : DlgSettingsPanel(parent)
    , ui(new Ui::DlgSettingsInterfaceClass)
{
    ui->setupUi(this);
    // Acts at once, whether or not the dialog is confirmed later.
    connect(ui->tbPurgeNow, &QToolButton::clicked, this, [] { purgeHistories(AppSettings::instance()->settings()); });
}

DlgSettingsInterface::~DlgSettingsInterface() = default;

QString DlgSettingsInterface::title() const
{
    return QCoreApplication::translate("DlgSettings", "Interface");
}

int DlgSettingsInterface::tabForRequest(int request)
{
    viewerContext = request == DlgSettings::ViewerRequest || request == DlgSettings::ViewerToolBarRequest;
    if (request == DlgSettings::ViewerToolBarRequest || request == DlgSettings::BrowserToolBarRequest)
        return ui->tabWidget->indexOf(ui->tab_2);
    return request == DlgSettings::TabsRequest ? ui->tabWidget->indexOf(ui->tab_4) : -1;
}

void DlgSettingsInterface::bindInterface(FormBinder form)
{
    AppSettings &app = *AppSettings::instance();
    form.field(ui->cbSync, app.sync);
    form.field(ui->cbSingle, app.singleView);
    form.field(ui->sbMaxRecent, app.maxRecent);
    form.field(ui->cbPurgeRecent, app.purgeRecent);
    form.field(ui->cbMultipleView, ViewSettings::instance()->multipleView);
    form.field(ui->leVTitleBar->lineEdit, ViewSettings::instance()->titleTemplate);
    form.field(ui->leBTitleBar->lineEdit, MyThumbSettings::instance()->view.titleBarTemplate);
}

void DlgSettingsInterface::bindTabs(FormBinder form)
{
    AppSettings &app = *AppSettings::instance();
    form.field(ui->cbHideTab1, ViewSettings::instance()->hideTab1);
    form.field(ui->sbMaxTab, ViewSettings::instance()->maxViewTab);
    form.field(ui->cbCloseTab, app.lastTab);
    form.field(ui->cbDblClickTab, app.tabDoubleClick);
    form.field(ui->cbCloseButton, app.tabClose);
    form.field(ui->cbThumbnail, app.tabThumb);
    form.choice(ui->cbWidthMax, app.tabMax, { Characters, Pixels });
    // Must stand between unit and width: with the character range still set, a stored 150 pixels
    // would be cut to 99.
    setTabWidthRange();
    form.field(ui->sbWidthMax, app.tabWidthMax);
}

void DlgSettingsInterface::bindStatusBars(FormBinder form)
{
    MyThumbSettings &browser = *MyThumbSettings::instance();
    // Each box stands for one bit: file name and file size checked give 1 + 8 = 9.
    form.flags(browser.statusBarFlags,
        { { ui->cbBStFilename, 1 }, { ui->cbBStProperties, 2 }, { ui->cbBStPrintSize, 4 }, { ui->cbBStFileSize, 8 },
            { ui->cbBStFileDate, 16 }, { ui->cbBStComment, 32 }, { ui->cbBStDescription, 64 } });
    form.field(ui->cbBStDate, browser.statusBarDate);

    ViewSettings &viewer = *ViewSettings::instance();
    form.flags(viewer.statusBarFlags,
        { { ui->cbVStFilename, 1 }, { ui->cbVStProperties, 2 }, { ui->cbVStPrintSize, 4 }, { ui->cbVStFileSize, 8 },
            { ui->cbVStFileDate, 16 }, { ui->cbVStComment, 32 }, { ui->cbVStDescription, 64 },
            { ui->cbVStZoom, 128 } });
    form.field(ui->cbVStDate, viewer.statusBarDate);
}

void DlgSettingsInterface::bindKeyboard(FormBinder form)
{
    AppSettings &app = *AppSettings::instance();
    form.field(ui->cbLeftK, ViewSettings::instance()->lKeyLR);
    form.field(ui->cbUpK, ViewSettings::instance()->lKeyUD);
    form.field(ui->cbSpaceKey, ViewSettings::instance()->spaceKey);
    // Both boxes checked give 3.
    form.flags(app.escKeyMode2, { { ui->cbEscBrowser, 1 }, { ui->cbEscViewer, 2 } });
    form.field(ui->cbDblClick, app.dblMode);
    form.field(ui->cbMiddleClick, app.midMode);
    form.field(ui->cbEnter, app.enterMode);
}

void DlgSettingsInterface::bindMouse(FormBinder form)
{
    ViewSettings &view = *ViewSettings::instance();
    // The values behind the combo boxes' items, in their order. They begin with -1, so each is one
    // less than its item's index.
    const QList<int> actions{ -1, 0, 1, 2, 3, 4 };
    form.choice(ui->cbLeft, view.lButtonAction, actions);
    form.choice(ui->cbLeftCtrl, view.lButtonCtrlAction, actions);
    form.choice(ui->cbLeftAlt, view.lButtonAltAction, actions);
    form.choice(ui->cbLeftShift, view.lButtonShiftAction, actions);
    form.choice(ui->cbRight, view.rButtonAction, actions);
    form.choice(ui->cbRightCtrl, view.rButtonCtrlAction, actions);
    form.choice(ui->cbRightAlt, view.rButtonAltAction, actions);
    form.choice(ui->cbRightShift, view.rButtonShiftAction, actions);
    form.choice(ui->cbWheel, view.wheelAction, actions);
    form.choice(ui->cbWheelCtrl, view.wheelCtrlAction, actions);
    form.choice(ui->cbWheelAlt, view.wheelAltAction, actions);
    form.choice(ui->cbWheelShift, view.wheelShiftAction, actions);
    form.choice(ui->cbMiddle, view.mButtonAction, actions);
}

void DlgSettingsInterface::bind(FormBinder form)
{
    bindInterface(form);
    bindTabs(form);
    bindStatusBars(form);
    bindKeyboard(form);
    bindMouse(form);
}

void DlgSettingsInterface::load()
{
    bind(FormBinder::Load);
    ui->toolBars->load(viewerContext);
    ui->contextMenus->load(viewerContext);
    ui->shortcuts->load(viewerContext);
    ui->cbLargeIcons->setChecked(wantsLargeIcons());

    // Applied once by hand, since the connection follows below. The double-click choice must be
    // loaded by now, because this may reset it.
    onMultipleView(ui->cbMultipleView->isChecked());
    connect(ui->cbMultipleView, &QCheckBox::toggled, this, &DlgSettingsInterface::onMultipleView);
    // Connected after bind(), so that filling the widgets announces no changes.
    onEveryChange({ ui->cbWidthMax }, this, [this] { onTabMaxChanged(); });
    onEveryChange({ ui->sbWidthMax, ui->cbThumbnail, ui->cbCloseButton }, this, [this] { onTabSettingsChanged(); });
}

void DlgSettingsInterface::store()
{
    bind(FormBinder::Store);
    ui->contextMenus->store();
    ui->toolBars->store();
    ui->shortcuts->store();

    // Compared with the stored choice, so that the restart notice appears just when this box was
    // changed.
    if (ui->cbLargeIcons->isChecked() != wantsLargeIcons()) {
        showRestartNotice();
        const QString iconSet = ui->cbLargeIcons->isChecked() ? largeIconSet : "";
        ToolBarManager::instance()->setIconSet(iconSet);
        AppSettings::instance()->settings().setValue(iconSetKey, iconSet);
    }
}

void DlgSettingsInterface::setTabWidthRange()
{
    if (ui->cbWidthMax->currentIndex() == Characters)
        ui->sbWidthMax->setRange(4, 99);
    else
        ui->sbWidthMax->setRange(64, 300);
}

void DlgSettingsInterface::onTabMaxChanged()
{
    const int unit = ui->cbWidthMax->currentIndex();
    // The spin box still holds the width in the unit just left. Going from 20 characters to pixels
    // keeps 20 under Characters, sets the range to 64 to 300 and brings back 150. Read after
    // setTabWidthRange(), the 20 would already have been raised to 64.
    lastTabWidths[unit == Characters ? Pixels : Characters] = ui->sbWidthMax->value();
    setTabWidthRange();
    ui->sbWidthMax->setValue(lastTabWidths[unit]);
    // Needed although the spin box announces its own changes: if the remembered width equals the
    // current one, such as 70 in both units, its value stays the same while the unit does not.
    onTabSettingsChanged();
}

void DlgSettingsInterface::onTabSettingsChanged()
{
    // Taken from the widgets, because the records keep their old values until store().
    emit tabSettingsChanged(ui->sbWidthMax->value(), ui->cbWidthMax->currentIndex() == Characters,
        ui->cbCloseButton->isChecked(), ui->cbThumbnail->currentIndex());
}

void DlgSettingsInterface::onMultipleView(bool on)
{
    // The cast relies on QComboBox's default model, a QStandardItemModel, which lets single items
    // be disabled.
    static_cast<QStandardItemModel *>(ui->cbDblClickTab->model())->item(duplicateTabItem)->setEnabled(on);
    // Disabling an item does not deselect it, so the choice moves to the first one.
    if (!on && ui->cbDblClickTab->currentIndex() == duplicateTabItem)
        ui->cbDblClickTab->setCurrentIndex(0);
}

#include "moc_dlgsettingsinterface.cpp"
