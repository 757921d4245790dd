/*
 * Turns the visible widgets of a window into places, each of which can show its entries to a
 * visitor, be pressed, or both. Finding commands opens every place and notes names and paths of
 * labels; giving one builds the places anew, picks those with the noted name and follows the
 * labels to an action. Both ways share the same labelling, so a change to it affects what is found
 * and what can be given alike. The search for ambiguous keys goes over the same widgets, but opens
 * nothing.
 */
#include "tests/app/commands/commandwalk.h"

#include "tests/support/testing.h"
#include "widgets/commands/mainmenu.h"

#include <QActionGroup>
#include <QHeaderView>
#include <QMenuBar>
#include <QShortcut>
#include <QToolBar>

using testing::Command;
using testing::Outcome;

namespace {

using Actions = QList<QAction *>;
using Visit = std::function<void(const Actions &)>;

// Set on a context menu when it is caught and not taken off again, so isWalkedMenu() also knows it
// after it has closed.
const char walkedProperty[] = "walked";

// A place has entries, or is a command itself, or both like a split button.
struct Place {
    // Need not be unique. testing::give() tries places of the same name in turn.
    QString name;
    std::function<void(const Visit &)> open = nullptr;
    std::function<Outcome::Result()> press = nullptr;
    bool hasKeys = false; // the keys of its entries work while it is closed
};

// Some context menus are shown by exec(), so the visit has to come from the event loop.
class MenuCatcher : public QObject {
public:
    explicit MenuCatcher(const Visit &visit)
        : visit(visit)
    {
        qApp->installEventFilter(this);
    }

private:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // Catches one menu only: the filter removes itself at the first that is shown.
        if (auto *menu = event->type() == QEvent::Show ? qobject_cast<QMenu *>(watched) : nullptr) {
            qApp->removeEventFilter(this);
            menu->setProperty(walkedProperty, true);
            // The visitor is copied, as the catcher may be gone when the timer fires, and the menu
            // as context cancels the call if it is deleted before. The menu closes first, so that
            // a command given by the visitor does not run below an open popup.
            QTimer::singleShot(0, menu, [menu, visit = visit] {
                menu->close();
                visit(menu->actions());
            });
        }
        return false;
    }

    const Visit visit;
};

} // namespace

// Climbs from Qt's own classes to the first ancestor whose class name does not begin with Q: a
// QTreeView inside a MyFolderView answers "MyFolderView". Without such an ancestor, the topmost
// object gives its name.
static QString ownClassName(const QObject *object)
{
    while (object->parent() && *object->metaObject()->className() == 'Q')
        object = object->parent();
    return object->metaObject()->className();
}

// Parents come before their children, and the branch below a rejected child is not entered. The
// order decides that of the places.
static QList<QWidget *> visibleWidgets(QWidget *widget)
{
    QList<QWidget *> found = { widget };
    for (QWidget *child : widget->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly)) {
        // A dock behind another's tab is "visible", but lies outside the window.
        if (child->isVisible() && !child->isWindow() && child->geometry().intersects(widget->rect()))
            found += visibleWidgets(child);
    }
    return found;
}

// Lets the handlers fill or update the menu without showing it. The actions must be read after the
// signal.
static Actions entriesOf(QMenu *menu)
{
    emit menu->aboutToShow();
    return menu->actions();
}

// What each entry is called in a path. Separators, sliders and hidden commands are left out.
static QVector<QPair<QString, QAction *>> labelled(const Actions &actions)
{
    QVector<QPair<QString, QAction *>> entries;
    QHash<QString, int> seen;
    for (QAction *action : actions) {
        if (action->isSeparator() || !action->isVisible()
            || (action->inherits("QWidgetAction") && action->text().isEmpty()))
            continue;
        // A "cmd_" object name does not depend on the language or on a changing text, so it goes
        // before the text.
        QString label = action->objectName().startsWith("cmd_") ? action->objectName() : action->text().remove('&');
        // Recent files and folders would otherwise name a command after the machine's paths.
        // Several of them become "(path)", "(path) #2" and so on.
        if (QDir::isAbsolutePath(action->data().toString()))
            label = "(path)";
        // Counts from 1, so the first keeps its plain label and the second gets " #2". The number
        // depends on the order of the entries and on which are visible.
        if (const int count = ++seen[label]; count > 1)
            label += QString(" #%1").arg(count);
        entries.append({ label, action });
    }
    return entries;
}

static void pressKey(QWidget *window, const QKeySequence &key)
{
    QTest::keySequence(window->focusWidget() ? window->focusWidget() : window, key);
    // Qt would go on believing that Shift is held.
    QTest::keyRelease(window, Qt::Key_F35);
}

// Given means that the sender's signal came, whatever else the key has done. If it did not come, a
// focused line edit is taken as the reason and the result is Disabled; otherwise the key is lost.
// The focus is looked up before the press, since the command may move it.
template <typename Sender, typename Signal>
static Outcome::Result pressKeyOf(QWidget *window, const QKeySequence &key, Sender *sender, Signal signal)
{
    // A text field takes most keys for itself.
    const bool typing = qobject_cast<QLineEdit *>(window->focusWidget());
    const QSignalSpy answered(sender, signal);
    pressKey(window, key);
    return !answered.isEmpty() ? Outcome::Given : typing ? Outcome::Disabled : Outcome::KeyLost;
}

// Only what passes the event on by design gets it through the application: else each label would
// answer with the menu of some parent.
static Place contextMenuAt(QWidget *widget, const QPoint &position, QContextMenuEvent::Reason reason, bool passesOn)
{
    // Nothing is opened until the visitor comes. The closure holds the bare widget, so a place
    // must not be kept longer than its window.
    const auto open = [=](const Visit &visit) {
        const MenuCatcher catcher(visit);
        QContextMenuEvent event(reason, position, widget->mapToGlobal(position));
        // sendEvent() hands an ignored context menu event on to the parents, a direct call of
        // event() does not. The cast is needed because QWidget makes event() protected.
        passesOn ? QCoreApplication::sendEvent(widget, &event) : static_cast<QObject *>(widget)->event(&event);
        // One turn for a queued request, one for the visit.
        QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    };
    // A tool bar would be named after its window by ownClassName(), as its own class begins with
    // Q.
    return { qobject_cast<QToolBar *>(widget) ? "QToolBar" : ownClassName(widget), open };
}

static QVector<Place> contextMenusOf(QWidget *widget)
{
    const auto mouse = QContextMenuEvent::Mouse;
    // These bring Qt's editing or scrolling menus, which are no commands of the program.
    // inherits() covers subclasses too.
    for (const char *withQtsMenu : { "QLineEdit", "QComboBox", "QAbstractSpinBox", "QScrollBar", "QTextEdit" }) {
        if (widget->inherits(withQtsMenu))
            return {};
    }
    if (auto *header = qobject_cast<QHeaderView *>(widget)) {
        Place place = contextMenuAt(header->viewport(), { 5, 5 }, mouse, true);
        place.name = "QHeaderView";
        return { place };
    }
    // Never another row than the current one: the folder tree shows the whole machine.
    if (auto *view = qobject_cast<QAbstractItemView *>(widget)) {
        // Without a current row the point lies outside all rows, which asks for the menu of the
        // empty area.
        const QRect row = view->visualRect(view->currentIndex());
        return { contextMenuAt(view->viewport(), row.isValid() ? row.center() : QPoint(-1, -1), mouse, true) };
    }
    if (auto *bar = qobject_cast<QTabBar *>(widget)) {
        // One menu for the current tab and one beside the tabs. Both places have the same name, so
        // a command missing in the first is looked for in the second.
        return { contextMenuAt(bar, bar->tabRect(bar->currentIndex()).center(), mouse, false),
            contextMenuAt(bar, { -1, -1 }, mouse, false) };
    }
    // Its actions are collected by placesOf() instead.
    if (qobject_cast<QMainWindow *>(widget))
        return {};
    return { contextMenuAt(
        widget, widget->rect().center(), QContextMenuEvent::Keyboard, widget->inherits("QToolBar")) };
}

static QVector<Place> buttonOf(QWidget *widget)
{
    auto *button = qobject_cast<QToolButton *>(widget);
    // Qt's own helpers: the extension button of a tool bar, icons in line edits and the buttons of
    // a tab bar.
    if (!button || button->objectName().startsWith("qt_") || button->inherits("QLineEditIconButton")
        || button->parent()->inherits("QTabBar"))
        return {};
    const QAction *action = button->defaultAction();
    QMenu *menu = action && action->menu() ? action->menu() : button->menu();
    const bool isCommand = action && action->objectName().startsWith("cmd_");
    // Just another face of an action, which counts as a command of the window, not of the button.
    if (isCommand && !menu)
        return {};

    const QStringList labels = { button->objectName(), button->text(), button->toolTip(), "button" };
    // The last label is never empty, so the search finds one and the result can be dereferenced.
    const QString label = *std::find_if(labels.begin(), labels.end(), [](const QString &s) { return !s.isEmpty(); });
    Place place = { isCommand ? action->objectName() : ownClassName(button->parent()) + '/' + label };
    // The menu of a "cmd_" action is not opened from here; its button can only be pressed.
    if (menu && !isCommand)
        place.open = [menu](const Visit &visit) { visit(entriesOf(menu)); };
    // An InstantPopup button does nothing but open its menu. With another popup mode the button
    // has a menu and a click of its own.
    if (!menu || button->popupMode() != QToolButton::InstantPopup) {
        place.press = [button] {
            if (!button->isEnabled())
                return Outcome::Disabled;
            button->click();
            return Outcome::Given;
        };
    }
    return { place };
}

static QVector<Place> placesOf(QWidget *window)
{
    const QList<QWidget *> widgets = visibleWidgets(window);
    Actions commands;
    QVector<Place> places;
    for (QWidget *widget : widgets) {
        if (qobject_cast<QMainWindow *>(widget) || qobject_cast<QMenuBar *>(widget))
            commands += widget->actions();
        for (QShortcut *key : widget->findChildren<QShortcut *>(QString(), Qt::FindDirectChildrenOnly)) {
            const auto press = [=] {
                return key->isEnabled() ? pressKeyOf(window, key->key(), key, &QShortcut::activated)
                                        : Outcome::Disabled;
            };
            places.append({ ownClassName(widget) + "/key " + key->key().toString(), nullptr, press });
        }
        places += buttonOf(widget);
        places += contextMenusOf(widget);
    }
    // The window's own actions go first, so that findCommands() prefers them to the same command
    // in a button or context menu. The empty name makes the top labels stand alone, and only here
    // do keys work while the menus are closed.
    places.prepend({ "", [commands](const Visit &visit) { visit(commands); }, nullptr, true });
    return places;
}

static void collect(const Command &parent, const Actions &actions, QVector<Command> &found)
{
    for (const auto &[label, action] : labelled(actions)) {
        // The name starts anew at each "cmd_" label, while the path keeps every step. Through a
        // menu "View", the entry "Name" of cmd_sortBy is named "cmd_sortBy/Name" and has the path
        // View, cmd_sortBy, Name.
        const bool hasOwnName = label.startsWith("cmd_") || parent.name.isEmpty();
        const Command command
            = { hasOwnName ? label : parent.name + '/' + label, parent.place, parent.path + QStringList(label) };
        // A submenu is only a way to its entries and does not count as a command.
        if (action->menu())
            collect(command, entriesOf(action->menu()), found);
        else
            found.append(command);
    }
}

QVector<Command> testing::findCommands(QWidget *window)
{
    QVector<Command> found;
    for (const Place &place : placesOf(window)) {
        const Command itself = { place.name, place.name, {} };
        if (place.press)
            found.append(itself);
        if (place.open)
            place.open([&](const Actions &actions) { collect(itself, actions, found); });
    }

    // The shortest way is taken, which passes no menu that would bring the command up to date.
    QVector<Command> commands;
    QHash<QString, int> indexByName;
    for (const Command &command : qAsConst(found)) {
        // A new name gets the next free index, a known one its old index. A later find replaces
        // the earlier only if it has the same place and a shorter path; from another place it is
        // dropped.
        const int index = indexByName.value(command.name, commands.size());
        indexByName.insert(command.name, index);
        if (index == commands.size())
            commands.append(command);
        else if (command.place == commands[index].place && command.path.size() < commands[index].path.size())
            commands[index] = command;
    }
    return commands;
}

// Must be asked before the command is given, as the tick moves with it. A checkable action outside
// an exclusive group takes itself back. In such a group it is the sibling ticked now: for
// "cmd_sortBy/Name" with Size ticked, four letters are cut off and "cmd_sortBy/Size" remains.
// There is none if the action itself is the ticked one.
static Command oppositeOf(const Command &command, const QAction *action, const Actions &siblings)
{
    const QActionGroup *group = action->actionGroup();
    if (!group || !group->isExclusive())
        return action->isCheckable() ? command : Command();
    for (const auto &[label, sibling] : labelled(siblings)) {
        if (sibling != action && sibling->isChecked() && sibling->actionGroup() == group) {
            Command opposite = command;
            opposite.name.chop(command.path.last().size());
            opposite.name = label.startsWith("cmd_") ? label : opposite.name + label;
            opposite.path.last() = label;
            return opposite;
        }
    }
    return {};
}

static Outcome giveEntry(QWidget *window, const Command &command, const Place &place, Actions actions)
{
    QAction *action = nullptr;
    for (const QString &step : command.path) {
        // Filled anew at each step, so the labels are compared with what the menu offers now.
        if (action)
            actions = action->menu() ? entriesOf(action->menu()) : Actions();
        const auto entries = labelled(actions);
        const auto entry = std::find_if(entries.begin(), entries.end(), [&](auto &e) { return e.first == step; });
        if (entry == entries.end())
            return { Outcome::Missing };
        action = entry->second;
        // One without a key is reached through a menu, whose opening updates it.
        if (auto *owner = action->parent()->findChild<MainMenu *>(QString(), Qt::FindDirectChildrenOnly);
            owner && step == command.path.first() && action->shortcut().isEmpty())
            emit owner->aboutToShow();
        // Comes after the update above, and also stops at a disabled submenu on the way.
        if (!action->isEnabled())
            return { Outcome::Disabled };
    }

    const Command opposite = oppositeOf(command, action, actions);
    // A key that no longer reaches its action shows up only if it is really pressed; trigger()
    // would hide that.
    if (place.hasKeys && !action->shortcut().isEmpty())
        return { pressKeyOf(window, action->shortcut(), action, &QAction::triggered), opposite };
    action->trigger();
    return { Outcome::Given, opposite };
}

Outcome testing::give(QWidget *window, const Command &command)
{
    Outcome outcome;
    for (const Place &place : placesOf(window)) {
        if (place.name != command.place)
            continue;
        if (command.path.isEmpty() && place.press)
            outcome.result = place.press();
        else if (!command.path.isEmpty() && place.open)
            place.open([&](const Actions &actions) { outcome = giveEntry(window, command, place, actions); });
        // Disabled and KeyLost end the search too. Only a place that lacks the entry passes it on
        // to the next of the same name.
        if (outcome.result != Outcome::Missing)
            break;
    }
    return outcome;
}

QStringList testing::ambiguousKeys(QWidget *window)
{
    QMap<QKeySequence, QStringList> owners;
    // The same action may sit in a menu and in a tool bar, which is no conflict.
    QSet<const QAction *> seen;
    const std::function<void(const Actions &)> add = [&](const Actions &actions) {
        for (const auto &[label, action] : labelled(actions)) {
            if (seen.contains(action))
                continue;
            seen.insert(action);
            for (const QKeySequence &key : action->shortcuts())
                owners[key].append(label);
            // Menus are taken as they stand, without aboutToShow.
            if (action->menu())
                add(action->menu()->actions());
        }
    };
    for (QWidget *widget : visibleWidgets(window)) {
        add(widget->actions());
        for (const QShortcut *key : widget->findChildren<QShortcut *>(QString(), Qt::FindDirectChildrenOnly))
            owners[key->key()].append("a key of " + ownClassName(widget));
        // Titles of the menu bar answer to Alt and their marked letter, so "&File" collides with a
        // shortcut Alt+F. A title without a mark yields an empty key, which is left out below.
        for (const QAction *title : qobject_cast<QMenuBar *>(widget) ? widget->actions() : Actions()) {
            if (title->isVisible())
                owners[QKeySequence::mnemonic(title->text())].append(title->text());
        }
    }

    QStringList ambiguous;
    for (auto entry = owners.cbegin(); entry != owners.cend(); ++entry) {
        if (!entry.key().isEmpty() && entry->size() > 1)
            ambiguous.append(entry.key().toString() + ": " + entry->join(", "));
    }
    return ambiguous;
}

bool testing::isWalkedMenu(const QWidget *widget)
{
    return widget->property(walkedProperty).toBool();
}
