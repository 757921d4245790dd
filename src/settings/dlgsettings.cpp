/*
 * Shows the settings pages beside a list with one row for each tab, and carries out OK and Cancel.
 * Pages are built when first needed and loaded when first shown; after OK the loaded ones store
 * their values and the records are saved. Cancel puts back the thumbnail settings that previews
 * may have changed. Either way the settings are announced, so that the windows end up showing what
 * is in force.
 */
#include "settings/dlgsettings.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/settingshelper.h"
#include "core/viewsettings.h"
#include "image/loadoptions.h"
#include "settings/dlgsettingspanel.h"
#include "settings/pagetable.h"
#include "settings/storedrecords.h"
#include "ui_dlgsettings.h"
#include "widgets/forms.h"
#include "widgets/theme/theme.h"

#include <QScreen>
#include <QTabWidget>

// Index of the page in settingsPages(), and of the tab within that page.
enum RowRole { PageRole = Qt::UserRole, TabRole };

// Used when no page answers the request.
constexpr int startupRow = 1;
static const char geometryKey[] = "Settings/geometry";

// Where the dialog was last confirmed, for ViewerRequest and BrowserRequest.
static int rememberedRows[] = { -1, -1 };
// Tells of the latest save alone: one that works clears it again.
static bool toldOfUnsavedSettings = false;

// The request is used as an index into rememberedRows, so these two values must be 0 and 1.
static bool remembersRow(int request)
{
    return request == DlgSettings::ViewerRequest || request == DlgSettings::BrowserRequest;
}

// Every page needs a layout whose first item is its QTabWidget, with the tabs in the order of
// SettingsPageInfo::tabs, since a row's TabRole is used as the tab's index.
static QTabWidget *tabsOf(const DlgSettingsPanel *page)
{
    return qobject_cast<QTabWidget *>(page->layout()->itemAt(0)->widget());
}

template <class Widget>
static bool hasText(const QWidget *tab, const QString &text)
{
    const QList<Widget *> widgets = tab->findChildren<Widget *>();
    return std::any_of(widgets.begin(), widgets.end(),
        [&](const Widget *widget) { return widget->text().contains(text, Qt::CaseInsensitive); });
}

DlgSettings::DlgSettings(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgSettingsClass)
    , pages(settingsPages().size())
{
    ui->setupUi(this);
    const QSize windowFrame(16, 48);
    // Leaves room for the window's frame: on a free area of 1366 x 728 the dialog gets at most
    // 1350 x 680.
    resize(size().boundedTo(screen()->availableSize() - windowFrame));
    QFont heading = font();
    heading.setPointSize(14);
    heading.setBold(true);
    ui->title->setFont(heading);
    fillList();
    connect(ui->lwList, &QListWidget::currentItemChanged, this, &DlgSettings::onSelectionChanged);
    connect(ui->leFilter, &QLineEdit::textChanged, this, &DlgSettings::onFilter);
    ui->leFilter->installEventFilter(this);
    // Queued, so the pages reload their colors from the event loop and not in the middle of the
    // palette change.
    connect(qApp, &QGuiApplication::paletteChanged, this, &DlgSettings::reloadThemeColors, Qt::QueuedConnection);
}

DlgSettings::~DlgSettings() = default;

void DlgSettings::fillList()
{
    int widest = 0;
    for (int index = 0; index < pages.size(); ++index) {
        const SettingsPageInfo &info = settingsPages()[index];
        for (int tab = 0; tab < info.tabs.size(); ++tab) {
            const QString text = QCoreApplication::translate(info.context, info.tabs[tab]);
            auto row = new QListWidgetItem(tab == 0 ? text : "      " + text, ui->lwList);
            QFont rowFont = ui->lwList->font();
            rowFont.setBold(tab == 0);
            row->setFont(rowFont);
            row->setData(PageRole, index);
            row->setData(TabRole, tab);
            // Measured in the row's own font, as the bold first tab is wider. The added letters
            // leave some spare room.
            widest = std::max(widest, QFontMetrics(rowFont).horizontalAdvance(row->text() + "XXXXXX"));
        }
    }
    ui->lwList->setMinimumWidth(widest);
}

// Builds the page at its first use but does not load it, so the filter can search pages whose
// values were never read. The stack becomes the page's parent and destroys it.
DlgSettingsPanel *DlgSettings::page(int index)
{
    if (pages[index])
        return pages[index];
    DlgSettingsPanel *page = pages[index] = settingsPages()[index].create();
    ui->swPanel->addWidget(page);
    tabsOf(page)->tabBar()->hide();
    tabsOf(page)->setFocusPolicy(Qt::NoFocus); // or the Tab key stops at the hidden bar
    tabsOf(page)->setDocumentMode(true);
    // In line with the title above and the buttons below.
    for (int tab = 0; tab < tabsOf(page)->count(); ++tab)
        tabsOf(page)->widget(tab)->layout()->setContentsMargins(0, 6, 0, 0);
    // Pages also learn from the request which window the dialog was opened for.
    page->tabForRequest(openingRequest);

    using Panel = DlgSettingsPanel;
    connect(page, qOverload<const ViewSettings &>(&Panel::settingsChanged), this,
        qOverload<const ViewSettings &>(&DlgSettings::settingsChanged));
    connect(page, qOverload<const MyThumbSettings &>(&Panel::settingsChanged), this,
        qOverload<const MyThumbSettings &>(&DlgSettings::settingsChanged));
    connect(page, &Panel::tabSettingsChanged, this, &DlgSettings::tabSettingsChanged);
    connect(page, &Panel::thumbnailsMustBeRefreshed, this, &DlgSettings::thumbnailsMustBeRefreshed);
    connect(page, &Panel::filesUpdateRequested, this, &DlgSettings::filesUpdateRequested);
    connect(page, &Panel::settingsRequested, this, &DlgSettings::onSettingsRequested);
    connect(page, &Panel::themeChanged, this, [this] {
        themeWasChosen = true;
        reloadThemeColors();
    });
    return page;
}

void DlgSettings::reloadThemeColors()
{
    for (DlgSettingsPanel *shown : loadedPages())
        shown->reloadThemeColors();
}

// Built is not enough: a page made for the filter or a request has never had load(), and storing
// it would write the form's initial values over the settings.
QVector<DlgSettingsPanel *> DlgSettings::loadedPages() const
{
    QVector<DlgSettingsPanel *> loaded;
    std::copy_if(pages.begin(), pages.end(), std::back_inserter(loaded),
        [](const DlgSettingsPanel *page) { return page && page->loaded; });
    return loaded;
}

// Rows follow the table's order, one for each tab. If the pages before have 3 tabs in all and the
// page names tab 2, the row is 3 + 2 = 5. The page is built to answer this; -1 means no page knows
// the request.
int DlgSettings::rowForRequest(int request)
{
    int firstRow = 0;
    for (int index = 0; index < pages.size(); ++index) {
        if (settingsPages()[index].requests.contains(request))
            return firstRow + page(index)->tabForRequest(request);
        firstRow += settingsPages()[index].tabs.size();
    }
    return -1;
}

void DlgSettings::onSettingsRequested(int panel)
{
    const int row = rowForRequest(panel);
    if (row < 0)
        return;
    // Clearing the filter runs onFilter(), which shows the rows again before one is made current.
    if (ui->lwList->item(row)->isHidden())
        ui->leFilter->clear();
    ui->lwList->setCurrentRow(row);
}

void DlgSettings::onSelectionChanged()
{
    const QListWidgetItem *row = ui->lwList->currentItem();
    if (!row)
        return;
    DlgSettingsPanel *shown = page(row->data(PageRole).toInt());
    // Loaded once, so returning to a page keeps what the user has changed there.
    if (!shown->loaded) {
        shown->load();
        shown->loaded = true;
        alignFields(shown);
        // The widgets of a new page join the end of the tab order, so the buttons have to move
        // behind them.
        moveToEndOfTabOrder({ ui->buttonBox });
    }
    ui->title->setText(row->text().trimmed());
    tabsOf(shown)->setCurrentIndex(row->data(TabRole).toInt());
    ui->swPanel->setCurrentWidget(shown);
    ui->lwList->scrollToItem(row);
}

// The row's title is tried first, because looking into the tab may have to build its page. An
// empty text matches every title, so clearing the filter builds none.
bool DlgSettings::matchesFilter(const QListWidgetItem *row, const QString &text)
{
    if (row->text().contains(text, Qt::CaseInsensitive))
        return true;
    const QWidget *tab = tabsOf(page(row->data(PageRole).toInt()))->widget(row->data(TabRole).toInt());
    return hasText<QLabel>(tab, text) || hasText<QCheckBox>(tab, text);
}

void DlgSettings::onFilter(const QString &text)
{
    for (int i = 0; i < ui->lwList->count(); ++i)
        ui->lwList->item(i)->setHidden(!matchesFilter(ui->lwList->item(i), text));

    const QListWidgetItem *current = ui->lwList->currentItem();
    if (current && current->isHidden()) {
        ui->title->clear();
        // The current row stays current while hidden. When it matches again, the other branch
        // brings its page back.
        ui->swPanel->setCurrentWidget(ui->page);
    } else {
        onSelectionChanged();
    }
}

// From the filter, Return and the arrow go to what was found. While it is empty, Return presses OK.
bool DlgSettings::eventFilter(QObject *, QEvent *event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    const bool isReturn = key == Qt::Key_Return || key == Qt::Key_Enter;
    // False passes the event on. Return with an empty filter thus reaches the dialog's default
    // button.
    if (key != Qt::Key_Down && (!isReturn || ui->leFilter->text().isEmpty()))
        return false;
    // Keeps the current row if it is visible, else finds the first visible one. With row 4 current
    // and rows 0, 1 and 4 hidden, row goes 0, 1, 2 and stops at 2.
    int row = qMax(ui->lwList->currentRow(), 0);
    for (int i = 0; i < ui->lwList->count() && ui->lwList->item(row)->isHidden(); ++i)
        row = i;
    if (!ui->lwList->item(row)->isHidden()) {
        ui->lwList->setCurrentRow(row);
        ui->lwList->setFocus();
    }
    // Swallowed even when no row matched, so Return does not close the dialog in the middle of a
    // search.
    return true;
}

bool DlgSettings::execAndApply(int request)
{
    if (AppSettings::instance()->policy & AppOptions::NoSettings)
        return false;
    // Set before a row is chosen, because building a page hands it this request.
    openingRequest = request;
    restoreDialogSize(this, AppSettings::instance()->settings().value(geometryKey).toByteArray());
    const int row
        = remembersRow(request) && rememberedRows[request] >= 0 ? rememberedRows[request] : rowForRequest(request);
    ui->lwList->setCurrentRow(row >= 0 ? row : startupRow);
    // The scroll made on selection comes before the dialog has its final layout, so it is repeated
    // once the event loop runs.
    QTimer::singleShot(0, this, [this] { ui->lwList->scrollToItem(ui->lwList->currentItem()); });

    const MyThumbSettings beforePreviews = *MyThumbSettings::instance();
    const LoadOptions optionsBefore = *LoadOptions::instance();
    // The dialog can be destroyed while exec() runs. After that no member may be touched, hence
    // the early return.
    const QPointer<QDialog> alive(this);
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    AppSettings::instance()->settings().setValue(geometryKey, saveGeometry());

    if (accepted) {
        if (remembersRow(request))
            rememberedRows[request] = ui->lwList->currentRow();
        for (DlgSettingsPanel *shown : loadedPages())
            shown->store();
    } else {
        // The browser shows a preview by taking it into the live record. A theme stays.
        *MyThumbSettings::instance() = beforePreviews;
        // Follows the assignment above, which would otherwise overwrite what this sets in the
        // record.
        if (themeWasChosen)
            applyThemeColors();
    }
    // After Cancel this ends the previews.
    emit settingsChanged(*ViewSettings::instance());
    emit settingsChanged(*MyThumbSettings::instance());
    // Compared with the state before exec(), so listeners are not told of a change that makes no
    // difference to reading.
    if (!optionsBefore.readLike(*LoadOptions::instance()))
        emit loadOptionsChanged();
    if (accepted)
        saveRecords();
    return accepted;
}

bool DlgSettings::hasToldOfUnsavedSettings()
{
    return toldOfUnsavedSettings;
}

void DlgSettings::saveRecords()
{
    QSettings &store = AppSettings::instance()->settings();
    toldOfUnsavedSettings = !saveSettingsRecords(store);
    // The dialog is closed by now, so the warning belongs to its parent.
    if (toldOfUnsavedSettings)
        warnAboutUnsavedFile(parentWidget(), store.fileName());
}

#include "moc_dlgsettings.cpp"
