/*
 * Joins a text entry, a bar of saved layouts and the list of category panels, and passes what the
 * user asks for on to InfoCategoryView. Requests leave as signals or through assignTyped; the
 * states come back through onCategoryUpdated and onCategoryChanged, which hand them to the panels.
 * While the widget is hidden only the history follows assignments, and showEvent brings the other
 * panels up to date. When the sets change, the panels are thrown away and built anew, with their
 * order and the history carried across as saved states. A layout is a named copy of such an order,
 * kept in the settings.
 */
#include "views/categories/categorysets.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/recordstream.h"
#include "items/categories/categorycompletermodel.h"
#include "items/categories/categorymanager.h"
#include "items/categories/mylineedit.h"
#include "views/categories/categorysetpanels.h"
#include "views/categories/categorysetpanelview.h"
#include "views/categories/dlgcategorysetssettings.h"
#include "views/categories/infocategoryview.h"

#include <QInputDialog>

// The item ids beside those of the stored sets.
static constexpr int assignedId = -1;
// Like the others, this id is written into saved panel orders through ownerData. With a new value
// applyOrder would miss the stored place and put the panel last.
static constexpr int historyId = -2;
static constexpr int suggestedId = -3;

// A new number makes storedLayouts return nothing for the old data, and the next changeLayouts
// then writes over it.
static constexpr qint32 layoutsVersion = 1;

static QSettings &appSettings()
{
    return AppSettings::instance()->settings();
}

CategorySets::CategorySets(QWidget *parent)
    : QWidget(parent)
    , panelView(new CategorySetPanelView(this))
{
    const bool barOnTop = appSettings().value("CatSets/TopLayoutBar", false).toBool();
    // Must be read before createLayoutBar, which fills its box from them.
    layouts = storedLayouts();
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(createEntryRow());
    column->addWidget(panelView);
    // The entry row is at 0 and the list at 1, so 1 puts the bar between them and 2 puts it below
    // the list.
    column->insertLayout(barOnTop ? 1 : 2, createLayoutBar(barOnTop));
    onSettingsChanged();

    const CategoryManager *manager = CategoryManager::instance();
    // Once the user has moved a panel, the order is no longer that of the chosen layout. Going to
    // entry 0 restores nothing, so the move stays.
    connect(panelView, &CategorySetPanelView::layoutChanged, this, [this] { layoutCombo->setCurrentIndex(0); });
    connect(manager, &CategoryManager::itemChanged, this, &CategorySets::onCategoryEdited);
    connect(manager, &CategoryManager::itemRemoved, this, &CategorySets::onCategoryRemoved);
}

QBoxLayout *CategorySets::createEntryRow()
{
    entry = new MyLineEdit(false, this);
    entry->setPlaceholderText(InfoCategoryView::tr("Type a category"));
    // Stays off until onCategoryUpdated reports states for selected files.
    entry->setEnabled(false);
    auto *settingsButton = new QToolButton(this);
    settingsButton->setText("...");
    // textEdited, unlike textChanged, is silent when the program sets the text, so onTextChanged
    // can call setText without being called again.
    connect(entry, &QLineEdit::textEdited, this, &CategorySets::onTextChanged);
    connect(entry, &QLineEdit::returnPressed, this, &CategorySets::onTextReturnPressed);
    connect(entry->completer(), qOverload<const QModelIndex &>(&QCompleter::activated), this,
        &CategorySets::onTextActivated);
    connect(settingsButton, &QToolButton::clicked, this, &CategorySets::onSettings);

    auto *row = new QHBoxLayout;
    row->setContentsMargins(3, 0, 3, 0);
    row->addWidget(entry);
    row->addWidget(settingsButton);
    return row;
}

QBoxLayout *CategorySets::createLayoutBar(bool onTop)
{
    layoutCombo = new QComboBox(this);
    connect(layoutCombo, qOverload<int>(&QComboBox::currentIndexChanged), this, &CategorySets::onLayout);

    auto *row = new QHBoxLayout;
    row->setContentsMargins(3, 0, 3, 0);
    row->addWidget(new QLabel(tr("Layout"), this));
    row->addWidget(layoutCombo);
    const auto addButton = [&](const char *text, const QString &tip, void (CategorySets::*slot)()) {
        auto *button = new QToolButton(this);
        button->setText(text);
        button->setToolTip(tip);
        button->setMinimumWidth(24);
        button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
        connect(button, &QToolButton::clicked, this, slot);
        row->addWidget(button);
        return button;
    };
    // The two buttons that act on a stored layout are kept, since updateLayoutButtons turns them
    // on and off.
    removeLayoutButton = addButton("-", tr("Remove this layout"), &CategorySets::onRemoveLayout);
    addButton("+", tr("Save the layout"), &CategorySets::onSaveLayout);
    renameLayoutButton = addButton("~", tr("Rename this layout"), &CategorySets::onRenameLayout);
    // The stretch goes before the controls of a bar on top, which pushes them to the right, and
    // after them otherwise.
    row->insertStretch(onTop ? 0 : -1);
    // Comes last because it also updates both buttons, which must exist by then.
    listLayouts(0);
    return row;
}

void CategorySets::setSelectionModel(ItemModel *, QItemSelectionModel *selectionModel)
{
    if (selection)
        selection->disconnect(entry);
    selection = selectionModel;
    // A half-typed category was meant for the files selected before, so a new selection clears it.
    if (selection)
        connect(selection, &QItemSelectionModel::selectionChanged, entry, &QLineEdit::clear);
}

void CategorySets::setCategoryView(InfoCategoryView *view)
{
    categoryView = view;
    connect(view, &InfoCategoryView::settingsChanged, this, &CategorySets::onSettingsChanged);
    connect(view, &InfoCategoryView::categoryUpdated, this, &CategorySets::onCategoryUpdated);
    connect(view, &InfoCategoryView::filesCleared, this, &CategorySets::onFilesCleared);
    connect(view, &InfoCategoryView::categoryChanged, this, &CategorySets::onCategoryChanged);
    connect(this, &CategorySets::categoryRequested, view, &InfoCategoryView::setCategory);
    connect(this, &CategorySets::categorySetRequested, view, &InfoCategoryView::assignCategorySet);
    // A widget that is already visible gets no showEvent to fetch the states of the new view. A
    // hidden one waits for it.
    if (isVisible())
        onUpdatePanel();
}

void CategorySets::restoreState(QSettings &settings)
{
    // Until buildPanels has made the history panel, its bytes wait in historyState.
    historyState = settings.value("CatSets/history").toByteArray();
    if (historyPanel)
        historyPanel->restoreState(std::exchange(historyState, {}));
    panelView->restoreState(settings.value("CatSets/panel").toByteArray());
}

void CategorySets::saveState(QSettings &settings) const
{
    // If the panels were never built, nothing here can have changed, and the stored values are
    // left as they are.
    if (!historyPanel)
        return;
    settings.setValue("CatSets/history", historyPanel->saveState());
    settings.setValue("CatSets/panel", panelView->saveState());
}

void CategorySets::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    onUpdatePanel();
}

// Brings the panels in line with the view, building them first if need be. Without a view, or when
// it has no states to give, they are shown as for no files.
void CategorySets::onUpdatePanel()
{
    if (panels.isEmpty())
        buildPanels();
    QHash<int, int> states;
    if (categoryView && categoryView->currentStates(states))
        onCategoryUpdated(states);
    else
        onFilesCleared();
}

ActionPanelItem *CategorySets::addPanel(CategorySetPanel *panel, const QString &title, int id)
{
    panels.append(panel);
    connect(panel, &CategorySetPanel::categoryRequested, this, &CategorySets::categoryRequested);
    connect(panel, &CategorySetPanel::categorySetRequested, this, &CategorySets::categorySetRequested);
    auto *item = new ActionPanelItem(title, panel);
    // This id ties the item to its entry in a saved order.
    item->ownerData = id;
    item->setCheckBoxVisible(false);
    item->setDeleteButtonVisible(false);
    item->setMoveButtonsVisible(false);
    return item;
}

void CategorySets::buildPanels()
{
    QList<ActionPanelItem *> items;
    for (const TextNumber &set : CDB::instance()->getTagSets()) {
        auto *panel = new CategorySetPanel;
        panel->loadSet(set.number);
        items.append(addPanel(panel, set.text, set.number));
    }
    items.append(addPanel(assignedPanel = new AssignedSetPanel, tr("Assigned"), assignedId));
    items.append(addPanel(historyPanel = new HistorySetPanel, tr("History"), historyId));
    items.append(addPanel(new SuggestedSetPanel, tr("Suggested"), suggestedId));
    historyPanel->restoreState(std::exchange(historyState, {}));
    // The slot rebuilds the panels, the sender among them, so it is queued to run after the
    // emitting code has returned.
    connect(assignedPanel, &AssignedSetPanel::createSetRequested, this, &CategorySets::onCreateSetRequested,
        Qt::QueuedConnection);
    // Uses up the order that restoreState left in the view, so that must have been called before.
    panelView->applyOrder(items);
}

// The order of steps matters. The states are taken while the old items still exist, and the order
// is restored only after clearItems: the empty view then keeps it for applyOrder, where a filled
// one would spend it on the old items. Clearing panels is what makes onUpdatePanel build new ones.
void CategorySets::rebuildPanels()
{
    const QByteArray order = panelView->saveState();
    appSettings().setValue("CatSets/panel", order);
    if (historyPanel)
        historyState = historyPanel->saveState();
    panelView->clearItems();
    panels.clear();
    panelView->restoreState(order);
    onUpdatePanel();
}

void CategorySets::setPanelsEnabled(bool enabled)
{
    entry->setEnabled(enabled);
    for (CategorySetPanel *panel : qAsConst(panels))
        panel->setEnabled(enabled);
}

// onCategoryUpdated enables the panels, so they are disabled after it. While the widget is hidden
// it does nothing, but the disabling still takes effect.
void CategorySets::onFilesCleared()
{
    onCategoryUpdated({});
    setPanelsEnabled(false);
}

// Skipped while hidden, since showEvent asks for the current states anyway.
void CategorySets::onCategoryUpdated(const QHash<int, int> &states)
{
    if (!isVisible())
        return;
    setPanelsEnabled(true);
    for (CategorySetPanel *panel : qAsConst(panels))
        panel->updateCategories(states);
}

// The history learns of assignments from this call alone, as its updateCategories does nothing. So
// the panels are built even for a widget that was never shown, and the history is told while
// hidden; the others catch up in showEvent.
void CategorySets::onCategoryChanged(int id, bool set)
{
    if (panels.isEmpty())
        buildPanels();
    for (CategorySetPanel *panel : qAsConst(panels)) {
        if (isVisible() || panel == historyPanel)
            panel->setCategoryState(id, set);
    }
}

void CategorySets::onCategoryEdited(const CategoryNode *node)
{
    for (CategorySetPanel *panel : qAsConst(panels))
        panel->setCategoryText(node->tagId, node->label);
}

// A category that moves leaves the tree too, so the catalog is asked once things have settled.
void CategorySets::onCategoryRemoved()
{
    // Removing many categories at once calls this for each of them; the flag folds the calls into
    // one check.
    if (std::exchange(removalPending, true))
        return;
    QTimer::singleShot(0, this, [this] {
        removalPending = false;
        for (CategorySetPanel *panel : qAsConst(panels)) {
            // Starts with the panel's ids and strikes out those that the catalog still knows. If
            // the panel shows 3, 5 and 8 and the catalog returns 3 and 8, only the button of 5
            // goes.
            QList<int> gone = panel->categoryIds();
            for (const TagRow &category : CDB::instance()->getTags(gone))
                gone.removeOne(category.tagId);
            for (int id : qAsConst(gone))
                panel->removeCategory(id);
        }
    });
}

void CategorySets::onSettingsChanged()
{
    // The match mode goes straight to the completer, while hideAssigned is kept for onTextChanged.
    entry->completions()->matchMode = appSettings().value("Preview/searchMode", 0).toInt();
    hideAssigned = appSettings().value("Preview/hideAssigned", false).toBool();
}

void CategorySets::onSettings()
{
    if (DlgCategorySetsSettings::run(this))
        rebuildPanels();
}

void CategorySets::onCreateSetRequested(const QList<int> &ids)
{
    const QString name
        = QInputDialog::getText(this, tr("Enter a name for this set"), tr("Name:"), QLineEdit::Normal, tr("New name"));
    // Cancelling the dialog gives an empty name too.
    if (name.isEmpty())
        return;
    CDB::instance()->createTagSet(name, ids);
    rebuildPanels();
}

void CategorySets::onTextChanged(const QString &text)
{
    // A comma ends a category: "cats,dogs" assigns "cats" and leaves "dogs" in the entry. Only the
    // first comma counts in one edit, so after pasting "a,b,c" the entry holds "b,c". A comma at
    // the very start ends nothing.
    if (const int comma = text.indexOf(','); comma > 0) {
        entry->closePopup();
        entry->setText(text.mid(comma + 1));
        if (categoryView)
            categoryView->assignTyped(text.left(comma));
    }
    // Reads the entry again rather than the argument, because the part before a comma may have
    // been taken off. Before the panels exist there is no assigned list to hide.
    entry->completions()->setCategories(
        entry->text(), true, hideAssigned && assignedPanel ? assignedPanel->categoryIds() : QList<int>());
}

// A suggestion with a node is an existing category and is requested by id; one without goes to
// assignTyped by its label. If there is no view to take that label, it stays in the entry.
void CategorySets::onTextActivated(const QModelIndex &index)
{
    const CategoryNode *node = CategoryCompleterModel::nodeAt(index);
    const QString label = CategoryCompleterModel::labelAt(index);
    entry->closePopup();
    entry->setText(node || categoryView ? QString() : label);
    if (node)
        emit categoryRequested(node->tagId, true);
    else if (categoryView)
        categoryView->assignTyped(label);
}

void CategorySets::onTextReturnPressed()
{
    const QString label = entry->text();
    entry->clear();
    if (categoryView)
        categoryView->assignTyped(label);
}

CategorySets::Layouts CategorySets::storedLayouts()
{
    RecordStream stream(appSettings().value("CatSets/layout").toByteArray());
    qint32 version = 0, count = 0;
    stream >> version >> count;
    Layouts stored;
    Layout layout;
    // The count read above is the one QList writes ahead of its elements in changeLayouts. A
    // layout that can't be read whole ends the loop and is not added.
    while (version == layoutsVersion && stored.size() < count && (stream >> layout).status() == QDataStream::Ok)
        stored.append(layout);
    return stored;
}

// Another tab may have changed the stored ones since they were read here.
void CategorySets::changeLayouts(const std::function<void(Layouts &)> &change)
{
    // The change is made to a fresh copy, so positions known before may be off; callers find their
    // layout again by value and then call listLayouts.
    layouts = storedLayouts();
    change(layouts);
    QByteArray bytes;
    RecordStream(&bytes) << layoutsVersion << layouts;
    appSettings().setValue("CatSets/layout", bytes);
}

// Entry 0 of the box is the unsaved layout.
void CategorySets::listLayouts(int current)
{
    // Refilling the box would otherwise call onLayout and rearrange the panels. As that call is
    // blocked, the buttons are updated by hand below.
    const QSignalBlocker blocker(layoutCombo);
    layoutCombo->clear();
    layoutCombo->addItem(tr("<Unsaved Layout>"));
    for (const Layout &layout : qAsConst(layouts))
        layoutCombo->addItem(layout.first);
    layoutCombo->setCurrentIndex(current);
    updateLayoutButtons();
}

void CategorySets::updateLayoutButtons()
{
    for (QToolButton *button : { removeLayoutButton, renameLayoutButton })
        button->setEnabled(layoutCombo->currentIndex() > 0);
}

void CategorySets::onLayout(int index)
{
    updateLayoutButtons();
    // Box entry 2 is layouts[1]. This holds because listLayouts refills the box after each
    // changeLayouts.
    if (index > 0)
        panelView->restoreState(layouts[index - 1].second);
}

QString CategorySets::askLayoutName(const QString &proposal)
{
    return QInputDialog::getText(this, tr("Enter a name for this layout"), tr("Name:"), QLineEdit::Normal, proposal);
}

void CategorySets::onSaveLayout()
{
    const QString name = askLayoutName(tr("layout"));
    if (name.isEmpty())
        return;
    // For entry 0 the index is -1 and value() gives an empty layout.
    const Layout shown = layouts.value(layoutCombo->currentIndex() - 1);
    changeLayouts([&](Layouts &stored) { stored.append({ name, panelView->saveState() }); });
    // The box stays on the layout it showed rather than going to the new one. With A and B stored
    // and B shown, saving C gives 1 + 1 = 2, still B. A layout that isn't found gives -1 + 1 = 0.
    listLayouts(layouts.indexOf(shown) + 1);
}

void CategorySets::onRenameLayout()
{
    Layout shown = layouts.value(layoutCombo->currentIndex() - 1);
    const QString name = askLayoutName(shown.first);
    if (name.isEmpty())
        return;
    // The layout is looked up by name and order as they were before the dialog. If it is no longer
    // stored, nothing is renamed. Afterwards shown carries the new name, so that indexOf below
    // finds the renamed entry.
    changeLayouts([&](Layouts &stored) {
        const int index = stored.indexOf(shown);
        shown.first = name;
        if (index >= 0)
            stored[index] = shown;
    });
    listLayouts(layouts.indexOf(shown) + 1);
}

void CategorySets::onRemoveLayout()
{
    const Layout shown = layouts.value(layoutCombo->currentIndex() - 1);
    changeLayouts([&](Layouts &stored) { stored.removeOne(shown); });
    // The panels keep their places, but that order now counts as unsaved.
    listLayouts(0);
}

#include "moc_categorysets.cpp"
