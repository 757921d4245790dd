/*
 * Builds the bar above the thumbnails and fits it to its width. The create methods make the
 * widgets and register the optional ones with a flag in optionalParts; buildLayout() then places
 * them in nested layouts. applyToolbarFlags() shows or hides them, and arrangeRows() turns the
 * layouts' directions to get one, two or three rows. The rating filter and the slider mode are the
 * bar's own state, reported by signals.
 */
#include "browser/mylittletoolbar.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "views/filelist/ratingwidget.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/toolbarsearch.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/fields/foldercompleter.h"
#include "widgets/mytoolbutton.h"

#include <QToolTip>

namespace {

// Bits of the "toolbarFlags" setting, so a changed value alters what an existing setting shows.
// The seven view buttons take the bits from 0x10000 up to 0x400000.
enum ToolbarFlag {
    FavoritesFlag = 0x1,
    SearchFlag = 0x2,
    SortFlag = 0x4,
    FilterFlag = 0x8,
    ViewMenuFlag = 0x10,
    SliderFlag = 0x20,
    RatingFlag = 0x40,
    FirstViewButtonFlag = 0x10000,
};

class LittleToolbarLineEdit : public QLineEdit {
public:
    using QLineEdit::QLineEdit;

protected:
    void focusInEvent(QFocusEvent *event) override
    {
        QLineEdit::focusInEvent(event);
        // The click that brought the focus would undo a selection made now.
        if (event->reason() != Qt::PopupFocusReason)
            QTimer::singleShot(0, this, &QLineEdit::selectAll);
    }
};

} // namespace

// The order matters: buildLayout() places widgets that the create methods have made,
// applyToolbarFlags() needs the finished layouts, and setSliderMode() needs the slider and its
// button.
MyLittleToolBar::MyLittleToolBar(MainMenu *commands, QWidget *parent)
    : QWidget(parent)
    , commands(commands)
{
    createPathBar();
    createFavoritesButton();
    createRatingFilter();
    createSlider();
    buildLayout();
    applyToolbarFlags();
    setSliderMode(MyThumbSettings::instance()->useThumbSize);
}

// The button takes its text, icon and enabled state from the command's action and follows its
// changes. For an unknown name it stays an empty button.
QToolButton *MyLittleToolBar::commandButton(const char *name)
{
    auto *button = new MyToolButton(this);
    if (QAction *action = commands->action(name))
        button->setDefaultAction(action);
    return button;
}

void MyLittleToolBar::createPathBar()
{
    pathCombo = new QComboBox(this);
    pathCombo->setLineEdit(new LittleToolbarLineEdit(pathCombo));
    pathCombo->setAccessibleName(tr("Folder"));
    pathCombo->setMinimumContentsLength(20);
    // The width hint follows the 20 characters set above, not the longest path in the list.
    pathCombo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    pathCombo->setInsertPolicy(QComboBox::NoInsert);
    // An editable combo box can bring a completer of its own. It is removed here, and
    // FolderCompleter takes its place only if the setting is on.
    pathCombo->setCompleter(nullptr);
    if (AppSettings::instance()->settings().value("Browser/UseCompleter").toBool())
        pathCombo->setCompleter(new FolderCompleter(pathCombo->lineEdit(), FolderCompleter::FilesToo));

    quickSearch = new ToolbarSearch(this);
    quickSearch->setAccessibleName(tr("Quick filter"));
    quickSearch->setMinimumWidth(130);
    quickSearch->setMaximumWidth(180);
    optionalParts.append({ SearchFlag, quickSearch });
}

void MyLittleToolBar::createFavoritesButton()
{
    addFavoriteAction = new QAction(QCoreApplication::translate("BrowserWindow", "Add Favorite..."), this);
    BookmarksMenu *favorites = BookmarksManager::instance()->createMenu(this);
    favorites->setInitialActions({ addFavoriteAction });
    connect(favorites, &BookmarksMenu::open, this, &MyLittleToolBar::favoriteChosen);

    favoritesButton = new MyToolButton(this);
    favoritesButton->setIcon(namedIcon("fav.png"));
    favoritesButton->setToolTip(QCoreApplication::translate("BrowserWindow", "Add to Favorites"));
    // The arrow opens the menu by itself, so clicked comes from the main part of the button only.
    favoritesButton->setPopupMode(QToolButton::MenuButtonPopup);
    favoritesButton->setMenu(favorites);
    connect(favoritesButton, &QToolButton::clicked, this, [this] {
        // trigger() would run the action even while it is greyed, as in an archive.
        if (addFavoriteAction->isEnabled())
            addFavoriteAction->trigger();
        else
            favoritesButton->showMenu();
    });
    optionalParts.append({ FavoritesFlag, favoritesButton });
}

void MyLittleToolBar::createRatingFilter()
{
    ratingOperatorButton = new MyToolButton(this);
    ratingOperatorButton->setObjectName("RatingOp");
    connect(ratingOperatorButton, &QToolButton::pressed, this, &MyLittleToolBar::onRatingFlag);
    ratingWidget = new RatingWidget(this);
    // The operator is read when the signal comes, so a rating goes out with the operator shown at
    // that time.
    connect(ratingWidget, &RatingWidget::ratingChanged, this,
        [this](int rating) { emit ratingChanged(ratingOperator, rating); });
    clearRatingFilter();
    optionalParts.append({ RatingFlag, ratingOperatorButton });
    optionalParts.append({ RatingFlag, ratingWidget });
}

void MyLittleToolBar::createSlider()
{
    thumbSlider = new QSlider(Qt::Horizontal, this);
    thumbSlider->setObjectName("thumbSlider");
    thumbSlider->setAccessibleName(tr("Thumbnail size"));
    thumbSlider->setFixedWidth(200);
    connect(thumbSlider, &QSlider::valueChanged, this,
        [](int value) { QToolTip::showText(QCursor::pos(), QString::number(value)); });
    connect(thumbSlider, &QSlider::sliderReleased, this, &QToolTip::hideText);

    sliderModeButton = new MyToolButton(this);
    sliderModeButton->setToolTip(tr("Toggle slider function: thumbnail size [pixels] or thumbnails per column"));
    connect(sliderModeButton, &QToolButton::clicked, this, [this] {
        // The mode is switched before the signal, so receivers get the new mode and find the
        // slider's range already changed.
        setSliderMode(!sliderSizeMode);
        emit sliderModeChanged(sliderSizeMode);
    });
    optionalParts.append({ SliderFlag, thumbSlider });
    optionalParts.append({ SliderFlag, sliderModeButton });
}

// Needs the rating widgets to exist already. The returned row has no parent yet; buildLayout()
// must add it to a layout.
QBoxLayout *MyLittleToolBar::createButtons()
{
    constexpr int gap = 4;
    auto *row = new QHBoxLayout;
    row->setSpacing(gap);
    const auto addOptional = [&](const char *name, int flag) {
        optionalParts.append({ flag, commandButton(name) });
        row->addWidget(optionalParts.last().second);
    };

    for (const char *name : { "cmd_historyPrev", "cmd_historyNext" })
        row->addWidget(commandButton(name));
    row->addSpacing(gap);
    for (const char *name : { "cmd_newFolder", "cmd_renameFile", "cmd_deleteFile" })
        row->addWidget(commandButton(name));
    row->addSpacing(gap);
    addOptional("cmd_viewAs", ViewMenuFlag);
    row->addSpacing(gap);
    // Gives "cmd_viewAs1" the flag 0x10000, "cmd_viewAs2" 0x20000 and so on up to "cmd_viewAs7".
    for (int i = 0; i < 7; ++i)
        addOptional("cmd_viewAs" + QByteArray::number(i + 1), FirstViewButtonFlag << i);
    row->addSpacing(gap);
    addOptional("cmd_sortBy", SortFlag);
    addOptional("cmd_filterBy", FilterFlag);
    row->addWidget(ratingOperatorButton);
    row->addWidget(ratingWidget);
    return row;
}

void MyLittleToolBar::buildLayout()
{
    // The setting decides which row gets the buttons. Beside the path, they push the quick search
    // down to the second row; otherwise the search stays in the first row and the buttons go
    // below.
    const bool buttonsBesidePath = MyThumbSettings::instance()->littleBarVersion != 0;
    QBoxLayout *buttons = createButtons();

    auto *firstRow = new QHBoxLayout;
    firstRow->setSpacing(2);
    firstRow->addWidget(commandButton("cmd_upFolder"));
    if (buttonsBesidePath)
        firstRow->addLayout(buttons);
    firstRow->addWidget(pathCombo, 1);
    firstRow->addWidget(favoritesButton);

    auto *left = new QHBoxLayout;
    auto *right = new QHBoxLayout;
    right->addStretch();
    if (buttonsBesidePath) {
        right->addWidget(quickSearch);
    } else {
        firstRow->addWidget(quickSearch);
        left->addLayout(buttons);
    }
    left->addStretch();
    right->addWidget(thumbSlider);
    right->addWidget(sliderModeButton);

    secondRow = new QHBoxLayout;
    secondRow->setSpacing(4);
    secondRow->addLayout(left);
    secondRow->addLayout(right);

    // arrangeRows() finds the parts by position: the first row is item 0 of rows, and left and
    // right are items 0 and 1 of secondRow. Keep that order when adding layouts.
    rows = new QVBoxLayout(this);
    rows->setSpacing(0);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->addLayout(firstRow);
    rows->addLayout(secondRow);
    // A minimum width of its own keeps the layout from imposing a larger one, so the bar's
    // contents do not stop the window from getting narrow.
    setMinimumWidth(16);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
}

void MyLittleToolBar::applyToolbarFlags()
{
    const int flags = MyThumbSettings::instance()->toolbarFlags;
    // A part shows if its bit is set: 0x42 shows the quick search and both rating widgets. Hidden
    // widgets take no room in a layout, so visibility is settled before arrangeRows() measures.
    for (const auto &[flag, part] : qAsConst(optionalParts))
        part->setVisible(flags & flag);
    arrangeRows();
}

void MyLittleToolBar::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    // The arrangement depends on the width alone. A new arrangement may change the height, and
    // that resize then emits heightChanged without arranging again.
    if (event->size().width() != event->oldSize().width())
        arrangeRows();
    if (event->size().height() != event->oldSize().height())
        emit heightChanged();
}

void MyLittleToolBar::arrangeRows()
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    const int ratingWidth = settings->toolbarFlags & RatingFlag ? 200 : 0;
    // With a large font or more buttons, one row needs more than the usual width.
    const int needed = rows->itemAt(0)->minimumSize().width() + secondRow->itemAt(0)->sizeHint().width()
        + secondRow->itemAt(1)->sizeHint().width();
    // Without the rating filter, a width up to 500 gives three rows, up to 790 two, and above that
    // one if needed is smaller too. The filter moves these limits to 700 and 990, so a bar 900
    // wide drops from one row to two.
    const bool oneRow = width() > qMax(790 + ratingWidth, needed) && !settings->toolBar2Lines;
    const bool threeRows = width() <= 500 + ratingWidth;
    rows->setDirection(oneRow ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    // In one row, the part with the path takes the spare width; stacked, it gets no extra height.
    rows->setStretch(0, oneRow);
    secondRow->setDirection(threeRows ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight);
}

void MyLittleToolBar::setSliderMode(bool sizeMode)
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    // A new range or value would emit valueChanged, which shows a tooltip and reaches whoever else
    // listens to the slider.
    const QSignalBlocker quiet(thumbSlider);
    sliderSizeMode = sizeMode;
    sliderModeButton->setIcon(namedIcon(sizeMode ? "thumbnail_size.png" : "thumbnails_in_row.png"));
    if (sizeMode) {
        thumbSlider->setRange(32, 1000);
        // A thumbnail width of 720 gives 1000, then 750, then 686. The slider limits results
        // outside its range: a width of 36 comes out negative and becomes 32.
        thumbSlider->setValue(int(settings->thumbSize.width() * 1000 / 720 / 1.33333 - 64));
    } else {
        thumbSlider->setRange(1, 16);
        thumbSlider->setValue(settings->thumbsPerColumn);
    }
}

void MyLittleToolBar::setRatingOperator(int op)
{
    ratingOperator = op;
    ratingOperatorButton->setIcon(namedIcon(op > 0 ? "op_more.png" : op < 0 ? "op_less.png" : "op_equal.png"));
    ratingOperatorButton->setToolTip(op > 0 ? tr("At least") : op < 0 ? tr("At most") : tr("Exactly"));
}

void MyLittleToolBar::onRatingFlag()
{
    // Goes round from at least (1) to at most (-1) to exactly (0) and back to 1.
    setRatingOperator(ratingOperator == 1 ? -1 : ratingOperator + 1);
    emit ratingChanged(ratingOperator, ratingWidget->rating());
}

void MyLittleToolBar::clearRatingFilter()
{
    setRatingOperator(1);
    ratingWidget->setRating(0);
}

#include "moc_mylittletoolbar.cpp"
