#include "settings/locationswidget.h"

#include "core/displaytext.h"
#include "platform/paths.h"
#include "settings/dlgsettingspanel.h"
#include "ui_locationswidget.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

constexpr int customItem = 2;

// Empty for the places that need no check.
static QString chosenFolder(int location, const QString &customFolder)
{
    if (location == AppOptions::ProgramFolder)
        return QCoreApplication::applicationDirPath();
    return location == AppOptions::CustomFolder ? customFolder : QString();
}

static bool canWriteIn(const QString &folder)
{
    QFileInfo nearest(QDir::cleanPath(folder));
    while (!nearest.exists() && !nearest.isRoot())
        nearest.setFile(nearest.absolutePath());
    return nearest.isDir() && nearest.isWritable();
}

LocationsWidget::LocationsWidget(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::LocationsWidget)
{
    ui->setupUi(this);
    ui->tbOpenIniFolder->hide();
    ui->tbOpenDBFolder->hide();
    enableWith(ui->rbIni, { ui->cbIni, ui->tbOpenIniFolder });
    offerCustomFolder(ui->cbDb, ui->tbDbFolder, edited.dbFolder);
    offerCustomFolder(ui->cbThumbDb, ui->tbThumbDbFolder, edited.dbThumbFolder);
    offerCustomFolder(ui->cbOther, ui->tbOtherFolder, edited.otherFolder);
    onEveryChange({ ui->cbIni, ui->cbDb, ui->cbThumbDb, ui->cbOther }, this, [this] { emit locationChanged(); });
    connect(ui->tbOpenIniFolder, &QToolButton::clicked, this, &LocationsWidget::openSettingsFolderRequested);
    connect(ui->tbOpenDBFolder, &QToolButton::clicked, this, &LocationsWidget::openCatalogFolderRequested);
}

LocationsWidget::~LocationsWidget() = default;

void LocationsWidget::offerCustomFolder(QComboBox *combo, QAbstractButton *button, QString &folder)
{
    // A path that is cut off reads like another folder's.
    combo->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    const auto showFolder = [=, &folder] {
        constexpr int shownLength = 24;
        combo->setItemText(customItem, folder.isEmpty() ? tr("Custom") : elidePath(folder, shownLength));
        // The hint alone doesn't widen a window that is open.
        combo->setMinimumWidth(combo->sizeHint().width());
        combo->setToolTip(plainToolTip(folder));
        button->setToolTip(plainToolTip(folder));
    };
    onEveryChange({ combo }, this, [=] {
        button->setEnabled(combo->currentIndex() == customItem);
        showFolder();
    });
    connect(button, &QAbstractButton::clicked, this, [=, &folder] {
        if (DlgSettingsPanel::chooseFolder(this, folder))
            showFolder();
    });
}

void LocationsWidget::bind(FormBinder form, StoreLocations &places) const
{
    const QList<int> usual{ AppOptions::UserFolder, AppOptions::ProgramFolder, AppOptions::CustomFolder };
    bool native = places.mode == AppOptions::NativeStore;
    form.either(ui->rbRegistry, ui->rbIni, native);
    form.choice(ui->cbIni, places.mode, usual);
    if (native)
        places.mode = AppOptions::NativeStore;
    form.choice(ui->cbDb, places.dbFlag, usual);
    form.choice(ui->cbOther, places.otherFlag, usual);
    form.choice(ui->cbThumbDb, places.dbThumbFlag,
        { AppOptions::SameAsCatalog, AppOptions::UserFolder, AppOptions::CustomFolder });
}

void LocationsWidget::showCurrent(const StoreLocations &current)
{
    initial = edited = current;
    ui->gbStore->setTitle(tr("Vistoria settings"));
    ui->tbOpenIniFolder->show();
    ui->tbOpenDBFolder->show();
    if (current.mode == AppOptions::CustomFolder)
        ui->cbIni->addItem(tr("Custom"));
    bind(FormBinder::Load, edited);
}

StoreLocations LocationsWidget::locations() const
{
    StoreLocations places = edited;
    bind(FormBinder::Store, places);
    return places;
}

bool LocationsWidget::confirmWritable()
{
    const StoreLocations now = locations();
    const QPair<QString, QString> changes[] = {
        { chosenFolder(initial.mode, {}), chosenFolder(now.mode, {}) },
        { chosenFolder(initial.dbFlag, initial.dbFolder), chosenFolder(now.dbFlag, now.dbFolder) },
        { chosenFolder(initial.dbThumbFlag, initial.dbThumbFolder), chosenFolder(now.dbThumbFlag, now.dbThumbFolder) },
        { chosenFolder(initial.otherFlag, initial.otherFolder), chosenFolder(now.otherFlag, now.otherFolder) },
    };
    for (const auto &[before, folder] : changes) {
        if (folder.isEmpty() || folder == before || askDisk([folder] { return canWriteIn(folder); }).value_or(false))
            continue;
        showMessage(this, tr("Paths"),
            tr("The folder \"%1\" cannot be written, so it will not be used.").arg(platform::nativePath(folder)));
        return false;
    }
    return true;
}

void LocationsWidget::retranslate()
{
    ui->retranslateUi(this);
}

#include "moc_locationswidget.cpp"
