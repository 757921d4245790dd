/*
 * Keeps the file list, the thumbnail settings, the tool bar and the menu in step when the way the
 * list is shown changes. Slider, quick search and rating are connected on construction; the public
 * commands are called from outside. A command stores the choice in MyThumbSettings or hands it to
 * the list, and where needed refits the film strip and updates the command states. The text filter
 * travels both ways between search field and model, with followsModel breaking the circle.
 */
#include "browser/viewcommands.h"

#include "browser/browserdocks.h"
#include "browser/browserlayout.h"
#include "browser/browsernavigation.h"
#include "browser/browserwindow.h"
#include "browser/commandstate.h"
#include "browser/mylittletoolbar.h"
#include "browser/selectiontools.h"
#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/myfolderview.h"
#include "views/folders/toolbarsearch.h"
#include "views/info/previewinfo.h"
#include "widgets/commands/mainmenu.h"

#include <QDockWidget>
#include <QScopedValueRollback>
#include <QSlider>

constexpr int allColors = -1;

// A size's position is its preset number, so the custom size has to stay at customThumbPreset, 8.
// If it equals a fixed size, thumbSizePreset() finds the fixed one first.
static QVector<QSize> presetSizes()
{
    return { { 64, 48 }, { 85, 64 }, { 92, 69 }, { 96, 72 }, { 128, 96 }, { 192, 144 }, { 384, 288 }, { 768, 576 },
        MyThumbSettings::instance()->customThumbSize };
}

int thumbSizePreset(const QSize &size)
{
    return presetSizes().indexOf(size);
}

// Tool bar and file list must exist already, as both calls connect to them.
ViewCommands::ViewCommands(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    connectSlider();
    connectQuickFilters();
}

void ViewCommands::connectSlider()
{
    QSlider *slider = parts.toolBar->thumbSlider;
    connect(slider, &QSlider::sliderPressed, parts.files, &MyThumbView::setThumbSizeStart);
    connect(slider, &QSlider::sliderReleased, parts.files, &MyThumbView::setThumbSizeEnd);
    connect(slider, &QSlider::valueChanged, this, [this, slider](int value) {
        parts.files->setThumbSize(value);
        // The wheel and the keys move it without a release.
        if (MyThumbSettings::instance()->useThumbSize && !slider->isSliderDown())
            MyThumbSettings::instance()->thumbSize = parts.files->currentThumbSize();
        parts.layout->fitFilmStrip();
    });
    connect(parts.toolBar, &MyLittleToolBar::sliderModeChanged, this, [this](bool sizeMode) {
        MyThumbSettings::instance()->useThumbSize = sizeMode;
        parts.files->setSliderMode(true);
        parts.layout->fitFilmStrip();
    });
}

void ViewCommands::connectQuickFilters()
{
    ToolbarSearch *search = parts.toolBar->quickSearch;
    ItemModel *model = parts.files->model();
    connect(search, &QLineEdit::textChanged, this, [this](const QString &text) {
        if (followsModel)
            return;
        parts.info->checkChanges();
        parts.files->setFilter(text);
    });
    // setText() emits textChanged at once, and the handler above returns while followsModel is
    // set, so the model isn't filtered a second time. The comparison spares the field a setText()
    // that would move the cursor to the end while the user types.
    const auto followModel = [this, search, model] {
        const QScopedValueRollback guard(followsModel, true);
        if (search->text() != model->textFilter())
            search->setText(model->textFilter());
    };
    connect(model, &ItemModel::filterChanged, this, followModel);
    connect(model, &ItemModel::modelReset, this, followModel);
    connect(search, &ToolbarSearch::fullSearch, this, [this](const QString &text) { parts.tools->searchFiles(text); });
    connect(parts.toolBar, &MyLittleToolBar::ratingChanged, model, &ItemModel::setQuickRatingFilter);
}

void ViewCommands::setViewMode(int mode)
{
    parts.files->setViewAs(mode);
    parts.layout->fitFilmStrip();
    parts.commandState->update();
}

void ViewCommands::nextViewMode()
{
    // Mode 6 comes between 0 and 1. From 6 (position 1) it goes to 1, from 5 (position 6) back to
    // 0; a mode that isn't listed has indexOf() -1 and leads to 0 too.
    static const QVector<int> cycle = { 0, 6, 1, 2, 3, 4, 5 };
    setViewMode(cycle[(cycle.indexOf(MyThumbSettings::instance()->view.viewAs) + 1) % cycle.size()]);
}

void ViewCommands::setThumbSize(int preset)
{
    MyThumbSettings *settings = MyThumbSettings::instance();
    if (!std::exchange(settings->useThumbSize, true))
        parts.files->setSliderMode(false);
    const QVector<QSize> sizes = presetSizes();
    // A number out of range gives the first size: 4 is 128 x 96, but -1 is 64 x 48.
    settings->thumbSize = sizes.value(preset, sizes.first());
    parts.files->applyThumbSize(settings->thumbSize.width(), settings->thumbSize.height(), true);
    parts.toolBar->setSliderMode(true);
    parts.layout->fitFilmStrip();
}

void ViewCommands::applyCheckedFilter()
{
    const int type = parts.menu->checkedValue("filter");
    parts.files->setFilterFlags(type < 0 ? allFiles : type, parts.menu->checkedValue("filterC"));
}

void ViewCommands::setFilter(int type)
{
    parts.files->setFilterFlags(type, allColors);
    // Read back from the list, so that the menu shows the type the list reports.
    parts.menu->setCheckedValue("filter", parts.files->filterType());
    parts.menu->setCheckedValue("filterC", allColors);
}

void ViewCommands::toggleQuickSearchFocus()
{
    if (parts.toolBar->quickSearch->hasFocus())
        return parts.navigation->focusList();
    parts.toolBar->quickSearch->setFocus(Qt::OtherFocusReason);
    parts.toolBar->quickSearch->selectAll();
}

void ViewCommands::setShowHidden(bool show)
{
    if (std::exchange(MyThumbSettings::instance()->view.showHiddenFiles, show) == show)
        return;
    parts.files->updateHiddenFiles();
    parts.folders->setShowHiddenFolder(show);
}

void ViewCommands::newFolder()
{
    if (parts.files->model()->mode() != ItemModel::SubfoldersMode)
        return parts.files->newFolder();
    // The list shows no folders then: the tree takes the name.
    parts.docks->dock(BrowserDocks::Folders)->show();
    // A dock that shares its place with others as a tab can be shown and still lie behind them.
    parts.docks->dock(BrowserDocks::Folders)->raise();
    parts.folders->newFolderAtCurrent();
}

void ViewCommands::toggleSubfolders()
{
    const int mode = parts.files->model()->mode();
    // Any mode but these two stays as it is, though the command states are updated even then.
    if (mode == ItemModel::FolderMode || mode == ItemModel::SubfoldersMode)
        parts.files->setRecursive(mode == ItemModel::FolderMode ? ItemModel::SubfoldersMode : ItemModel::FolderMode);
    parts.commandState->update();
}

void ViewCommands::toggleTagBoxes()
{
    parts.files->showTagBox(!(MyThumbSettings::instance()->appearance.overlayIcons & ThumbAppearance::TagIcon));
}

void ViewCommands::applySettings(const MyThumbSettings &settings)
{
    // Asked before the settings are replaced: if customThumbSize goes from 100 x 75 to 200 x 150,
    // a list that uses it must get the new size below.
    const bool hadCustomSize = parts.menu->checkedValue("thumbs") == customThumbPreset;
    if (&settings != MyThumbSettings::instance())
        *MyThumbSettings::instance() = settings;
    // If there was a text, this emits textChanged, which clears the list's filter as well.
    parts.toolBar->quickSearch->clear();
    parts.files->updateHiddenFiles();
    parts.folders->setShowHiddenFolder(settings.view.showHiddenFiles);
    parts.menu->updateLabelActions();
    if (hadCustomSize)
        setThumbSize(customThumbPreset);
    parts.toolBar->applyToolbarFlags();
    parts.layout->fitFilmStrip();
    parts.commandState->update();
}
