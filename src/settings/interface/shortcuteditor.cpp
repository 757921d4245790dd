#include "settings/interface/shortcuteditor.h"

#include "core/appsettings.h"
#include "settings/dlgsettingspanel.h"
#include "settings/interface/commandrows.h"
#include "settings/interface/filequestions.h"
#include "ui_shortcuteditor.h"
#include "widgets/commands/commandinfo.h"
#include "widgets/commands/customisationfile.h"
#include "widgets/notice.h"

enum Column { IconColumn, ActionColumn, NameColumn, KeyColumn };
constexpr int keyRole = Qt::UserRole; // of KeyColumn; IconColumn has the default key

static QByteArray commandOf(const QTreeWidgetItem *row)
{
    return row->text(NameColumn).toLatin1();
}

static QKeySequence keyOf(const QTreeWidgetItem *row)
{
    return row->data(KeyColumn, keyRole).value<QKeySequence>();
}

static QKeySequence defaultKeyOf(const QTreeWidgetItem *row)
{
    return row->data(IconColumn, keyRole).toInt();
}

static void setKey(QTreeWidgetItem *row, const QKeySequence &key)
{
    row->setData(KeyColumn, keyRole, key);
}

static QHash<QTreeWidgetItem *, QList<QKeySequence>> allKeys(const QTreeWidget *list)
{
    const QList<QTreeWidgetItem *> rows = list->findItems(QString(), Qt::MatchContains);
    QSet<int> taken;
    for (const QTreeWidgetItem *row : rows)
        taken.insert(keyOf(row)[0]);
    QHash<QTreeWidgetItem *, QList<QKeySequence>> keys;
    for (QTreeWidgetItem *row : rows)
        keys.insert(row, keysWith(keyOf(row), row->data(IconColumn, keyRole).toInt(), taken));
    return keys;
}

static void showKeys(const QTreeWidget *list)
{
    const auto keys = allKeys(list);
    for (auto row = keys.begin(); row != keys.end(); ++row)
        row.key()->setText(KeyColumn, QKeySequence::listToString(*row, QKeySequence::NativeText));
}

// Keys that the windows hold outside these lists. A key with two holders would work for neither.
static bool isReserved(const QKeySequence &key)
{
    QList<uint> held{ Qt::Key_F3, Qt::Key_F4, Qt::Key_Escape, Qt::Key_Delete, Qt::SHIFT | Qt::Key_Delete,
        Qt::CTRL | Qt::Key_Tab, Qt::CTRL | Qt::SHIFT | Qt::Key_Backtab };
    for (int i = 0; i < 9; ++i)
        held << (Qt::ALT | Qt::Key(Qt::Key_1 + i)) << (Qt::ALT | Qt::Key(Qt::Key_F1 + i));
    for (const CommandInfo *command = globalCommands.commands; command->name; ++command)
        held << command->key;
    return !key.isEmpty() && held.contains(key[0]);
}

static QKeySequence keyIn(const ShortcutManager &keys, const char *menuName, const QTreeWidgetItem *row)
{
    const bool hasOwnKey = !keys.fileName.isEmpty() && keys.contains(menuName, commandOf(row));
    return hasOwnKey ? keys.shortcut(menuName, commandOf(row)) : defaultKeyOf(row);
}

static void fillShortcutTree(QTreeWidget *list, const CommandSet &commands, const ShortcutManager &keys)
{
    for (const CommandInfo *command = commands.commands; command->name; ++command) {
        if (command->submenu)
            continue;
        auto row = new QTreeWidgetItem(
            list, QStringList{ {}, plainCommandText(*command, commands.menuName), command->name });
        row->setIcon(IconColumn, commandIcon(*command));
        row->setData(IconColumn, keyRole, command->key);
        setKey(row, keyIn(keys, commands.menuName, row));
    }
    showKeys(list);
    list->setSortingEnabled(true);
    list->sortByColumn(ActionColumn, Qt::AscendingOrder);
    list->resizeColumnToContents(IconColumn);
    list->setColumnWidth(ActionColumn, list->fontMetrics().averageCharWidth() * 40);
    list->setColumnWidth(NameColumn, list->fontMetrics().averageCharWidth() * 26);
}

// With the lines of the file for commands that the list doesn't have.
static ShortcutEntries collectShortcuts(QTreeWidget *list, const ShortcutEntries &inFile)
{
    ShortcutEntries entries;
    QSet<QByteArray> listed;
    for (QTreeWidgetItemIterator row(list); *row; ++row) {
        entries.append({ commandOf(*row), keyOf(*row) });
        listed.insert(commandOf(*row));
    }
    std::copy_if(inFile.begin(), inFile.end(), std::back_inserter(entries),
        [&](const ShortcutEntry &entry) { return !listed.contains(entry.first); });
    std::sort(entries.begin(), entries.end());
    return entries;
}

ShortcutEditor::ShortcutEditor(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::ShortcutEditor)
{
    ui->setupUi(this);
    for (QTreeWidget *list : { ui->twShortcutBrowser, ui->twShortcutViewer })
        connect(list, &QTreeWidget::itemSelectionChanged, this, &ShortcutEditor::onShortcutItemSelection);
    connect(ui->cbMode, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int index) {
        ui->swShortcut->setCurrentIndex(index);
        ui->leFilter->clear();
        onFilter();
        onShortcutItemSelection();
    });
    connect(ui->leFilter, &QLineEdit::textChanged, this, &ShortcutEditor::onFilter);
    connect(ui->leShortcut, &MyShortcutEdit::keyChanged, this, &ShortcutEditor::onKeyChanged);
    connect(ui->rbNone, &QRadioButton::clicked, this, [this] { assign({}); });
    connect(ui->rbDefault, &QRadioButton::clicked, this, [this] {
        if (const QTreeWidgetItem *row = selectedRow())
            assign(defaultKeyOf(row));
    });
    connect(ui->rbCustom, &QRadioButton::clicked, ui->leShortcut, qOverload<>(&QWidget::setFocus));
    connect(ui->pbLoadKeys, &QPushButton::clicked, this, &ShortcutEditor::onLoadShortcuts);
    connect(ui->pbSaveKeys, &QPushButton::clicked, this, &ShortcutEditor::onSaveShortcuts);
    connect(ui->pbShDefaults, &QPushButton::clicked, this, &ShortcutEditor::onDefaultShortcuts);
}

ShortcutEditor::~ShortcutEditor() = default;

void ShortcutEditor::load(bool viewerFirst)
{
    const ShortcutManager *manager = ShortcutManager::instance();
    draft.setKeys(manager->keys(browserCommands.menuName), manager->keys(viewerCommands.menuName));
    draft.fileName = manager->fileName;
    fillShortcutTree(ui->twShortcutBrowser, browserCommands, draft);
    fillShortcutTree(ui->twShortcutViewer, viewerCommands, draft);
    ui->cbMode->setCurrentIndex(viewerFirst ? 1 : 0);
    onFilter();
}

void ShortcutEditor::store()
{
    const ShortcutEntries browser = collectShortcuts(ui->twShortcutBrowser, draft.keys(browserCommands.menuName));
    const ShortcutEntries viewer = collectShortcuts(ui->twShortcutViewer, draft.keys(viewerCommands.menuName));
    ShortcutManager *manager = ShortcutManager::instance();
    manager->setKeys(browser, viewer);
    manager->fileName = draft.fileName.isEmpty() ? "default.keys" : draft.fileName;
    if (!ShortcutManager::save(manager->fileName, browser, viewer))
        warnAboutUnsavedFile(this, customisationPath(manager->fileName));
    AppSettings::instance()->settings().setValue("Start/shortcut", manager->fileName);
    emit manager->shortcutChanged();
}

QTreeWidget *ShortcutEditor::shownList() const
{
    return static_cast<QTreeWidget *>(ui->swShortcut->currentWidget());
}

QTreeWidgetItem *ShortcutEditor::selectedRow() const
{
    return shownList()->selectedItems().value(0);
}

void ShortcutEditor::onFilter()
{
    for (QTreeWidgetItemIterator row(shownList()); *row; ++row)
        (*row)->setHidden(isHiddenCommand(commandOf(*row)) || !rowContains(*row, KeyColumn, ui->leFilter->text()));
}

void ShortcutEditor::onShortcutItemSelection()
{
    const QTreeWidgetItem *row = selectedRow();
    const QKeySequence key = row ? keyOf(row) : QKeySequence();
    ui->gbShortcut->setEnabled(row);
    ui->leShortcut->setKeySequence(key);
    (key.isEmpty() ? ui->rbNone : key == defaultKeyOf(row) ? ui->rbDefault : ui->rbCustom)->setChecked(true);
}

void ShortcutEditor::assign(const QKeySequence &key)
{
    if (QTreeWidgetItem *row = selectedRow())
        setKey(row, key);
    showKeys(shownList());
    onShortcutItemSelection();
}

// False when the user wants one of them to keep it.
bool ShortcutEditor::takeFromOtherCommands(const QKeySequence &key)
{
    const auto keys = allKeys(shownList());
    for (QTreeWidgetItem *row : keys.keys()) {
        if (key.isEmpty() || row->isSelected() || !keys[row].contains(key))
            continue;
        const QString question = tr("%1 is already assigned to:\n%2\n\nDo you want to reassign?")
                                     .arg(key.toString(QKeySequence::NativeText), '[' + row->text(ActionColumn) + ']');
        if (!isHiddenCommand(commandOf(row)) && !confirmWarning(this, tr("Shortcut"), question, QMessageBox::Yes))
            return false;
        if (keyOf(row) == key)
            setKey(row, {});
    }
    return true;
}

void ShortcutEditor::onKeyChanged(const QKeySequence &key)
{
    if (isReserved(key)) {
        showMessage(this, tr("Shortcut"),
            tr("This shortcut is already assigned for ") + '[' + key.toString(QKeySequence::NativeText) + ']');
    } else if (selectedRow() && takeFromOtherCommands(key)) {
        setKey(selectedRow(), key);
        showKeys(shownList());
    }
    onShortcutItemSelection();
}

void ShortcutEditor::refreshShortcutTrees()
{
    for (const auto &[list, menuName] : { std::pair(ui->twShortcutBrowser, browserCommands.menuName),
             std::pair(ui->twShortcutViewer, viewerCommands.menuName) }) {
        // Sorted by key, the rows would move under the loop.
        list->setSortingEnabled(false);
        for (QTreeWidgetItemIterator row(list); *row; ++row)
            setKey(*row, keyIn(draft, menuName, *row));
        showKeys(list);
        list->setSortingEnabled(true);
        list->setCurrentItem(nullptr);
    }
}

void ShortcutEditor::onLoadShortcuts()
{
    const QString path = askFileToLoad(this, tr("Load shortcuts"), ".keys");
    if (path.isEmpty())
        return;
    draft.load(path);
    refreshShortcutTrees();
}

void ShortcutEditor::onSaveShortcuts()
{
    const QString path = askFileToSave(this, tr("Save shortcuts"), ".keys");
    if (!path.isEmpty()
        && !ShortcutManager::save(path, collectShortcuts(ui->twShortcutBrowser, draft.keys(browserCommands.menuName)),
            collectShortcuts(ui->twShortcutViewer, draft.keys(viewerCommands.menuName))))
        warnAboutUnsavedFile(this, path);
}

void ShortcutEditor::onDefaultShortcuts()
{
    draft.setKeys({}, {});
    draft.fileName.clear();
    refreshShortcutTrees();
}

#include "moc_shortcuteditor.cpp"
