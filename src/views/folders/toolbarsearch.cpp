/*
 * A line edit with two embedded buttons: one opens a menu of search fields and recent searches,
 * the other asks for the full search with the current text. The ticked fields live in the shared
 * MyThumbSettings::searchFlags, while the recent searches belong to this box and are read at
 * construction and written by save(). The menu is built anew at each opening, so it shows the
 * flags and the history as they are then. A text enters the history on Enter, on loss of focus or
 * when it is picked from the menu.
 */
#include "views/folders/toolbarsearch.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "widgets/themedmenu.h"

#include <QWidgetAction>

static const char historyKey[] = "toolbarSearch/recentSearches";
static const char maximumKey[] = "toolbarSearch/maximumSaved";

// The texts are only marked for translation here and go through tr() when the menu is built, so
// the context has to stay the name of the class.
static const struct {
    const char *text;
    uint bit; // of MyThumbSettings::searchFlags
} searchFields[] = {
    { QT_TRANSLATE_NOOP("ToolbarSearch", "IPTC fields"), 0x2 },
    { QT_TRANSLATE_NOOP("ToolbarSearch", "Embedded comment"), 0x4 },
    { QT_TRANSLATE_NOOP("ToolbarSearch", "Description"), 0x8 },
    { QT_TRANSLATE_NOOP("ToolbarSearch", "Categories (catalog)"), 0x20000 },
    { QT_TRANSLATE_NOOP("ToolbarSearch", "Thumbnail's labels"), 0x40000 },
};

ToolbarSearch::ToolbarSearch(QWidget *parent)
    : SearchLineEdit(parent)
    , searchInMenu(new ThemedMenu(this))
{
    searchInMenu->setWindowFlag(Qt::FramelessWindowHint);
    connect(searchInMenu, &QMenu::aboutToShow, this, &ToolbarSearch::aboutToShowMenu);
    connect(searchInMenu, &QMenu::triggered, this, &ToolbarSearch::triggeredMenuAction);
    connect(this, &QLineEdit::returnPressed, this, &ToolbarSearch::addToHistory);

    QToolButton *magnifier = addButton(LeadingPosition);
    magnifier->setIcon(namedIcon("search.png"));
    magnifier->setToolTip(tr("Search in"));
    magnifier->setMenu(searchInMenu);
    magnifier->setPopupMode(QToolButton::InstantPopup);

    QToolButton *advanced = addButton(TrailingPosition);
    advanced->setText("...");
    advanced->setToolTip(tr("Advanced search"));
    connect(advanced, &QToolButton::clicked, this, [this] { emit fullSearch(text()); });

    const QSettings &settings = AppSettings::instance()->settings();
    history = settings.value(historyKey).toStringList();
    // The member's initial value serves as the default when no maximum is stored.
    maximumSaved = settings.value(maximumKey, maximumSaved).toInt();
}

ToolbarSearch::~ToolbarSearch()
{
    // The history is otherwise kept only in memory, so this is the last chance to write it.
    save();
}

QToolButton *ToolbarSearch::addButton(ActionPosition side)
{
    auto *button = new QToolButton;
    // The button sits inside a line edit and would otherwise inherit its text cursor.
    button->setCursor(Qt::ArrowCursor);
    // A click on the button leaves the keyboard focus where it is.
    button->setFocusPolicy(Qt::NoFocus);
    button->setAutoRaise(true);
    // A QWidgetAction lets the line edit hold a real tool button with a menu or a text. The action
    // owns the button, and the box owns the action.
    auto *holder = new QWidgetAction(this);
    holder->setDefaultWidget(button);
    addAction(holder, side);
    return button;
}

void ToolbarSearch::clearHistory()
{
    history.clear();
}

void ToolbarSearch::save()
{
    // At the end of the run the store may be gone before the last window.
    if (const AppSettings *store = AppSettings::existingInstance()) {
        store->settings().setValue(historyKey, history);
        store->settings().setValue(maximumKey, maximumSaved);
    }
}

void ToolbarSearch::addToHistory()
{
    if (text().isEmpty())
        return;
    // A repeated search moves to the top instead of being listed twice.
    history.removeOne(text());
    history.prepend(text());
    if (history.size() >= maximumSaved)
        history.removeLast();
}

void ToolbarSearch::addMenuHeader(const QString &text)
{
    QAction *header = searchInMenu->addAction(text);
    QFont bold = searchInMenu->font();
    bold.setBold(true);
    header->setFont(bold);
    // A disabled entry cannot be chosen, so a header never reaches triggeredMenuAction().
    header->setEnabled(false);
}

void ToolbarSearch::aboutToShowMenu()
{
    selectAll();
    searchInMenu->clear();
    addMenuHeader(tr("Search in"));
    for (const auto &field : searchFields) {
        QAction *action = searchInMenu->addAction(tr(field.text));
        action->setCheckable(true);
        action->setChecked(MyThumbSettings::instance()->searchFlags & field.bit);
        // The bit goes along with the action, so that the handler need not know which row of the
        // table it came from.
        action->setData(field.bit);
    }
    searchInMenu->addSeparator();
    if (history.isEmpty()) {
        searchInMenu->addAction(tr("No Recent Searches"));
        return;
    }
    addMenuHeader(tr("Recent Searches"));
    // The label is altered for display, so the data holds the exact text to search for again.
    for (const QString &entry : qAsConst(history))
        searchInMenu->addAction(withoutAccessKey(entry))->setData(entry);
    searchInMenu->addSeparator();
    searchInMenu->addAction(tr("Clear Recent Searches"), this, &ToolbarSearch::clearHistory);
}

void ToolbarSearch::triggeredMenuAction(QAction *action)
{
    const QVariant value = action->data();
    // Fields and recent searches both carry data, so being checkable is what tells them apart. "No
    // Recent Searches" and "Clear Recent Searches" carry none and fall through both branches.
    if (action->isCheckable()) {
        uint &flags = MyThumbSettings::instance()->searchFlags;
        // The action has already toggled when this runs, so isChecked() is the new state. With
        // flags of 0x6, unticking 0x4 leaves 0x2, and ticking 0x8 instead gives 0xE.
        flags = action->isChecked() ? flags | value.toUInt() : flags & ~value.toUInt();
        // The text itself is the same, so the line edit would not send this signal on its own. An
        // empty box has nothing to filter by.
        if (!text().isEmpty())
            emit textChanged(text()); // the list is filtered anew
    } else if (value.isValid()) {
        setText(value.toString());
        addToHistory();
    }
}

void ToolbarSearch::mousePressEvent(QMouseEvent *event)
{
    // The back and forward buttons are kept from the line edit here and act on release.
    if (event->button() != Qt::BackButton && event->button() != Qt::ForwardButton)
        SearchLineEdit::mousePressEvent(event);
}

void ToolbarSearch::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::BackButton)
        emit backButtonPressed();
    else if (event->button() == Qt::ForwardButton)
        emit forwardButtonPressed();
    else
        SearchLineEdit::mouseReleaseEvent(event);
}

void ToolbarSearch::focusOutEvent(QFocusEvent *event)
{
    SearchLineEdit::focusOutEvent(event);
    // Leaving the box counts as a finished search, just as Enter does; addToHistory() ignores an
    // empty box.
    addToHistory();
}

#include "moc_toolbarsearch.cpp"
