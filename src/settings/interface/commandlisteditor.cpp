/*
 * Fills two trees, the list being edited (twDst) and the commands on offer (twSrc). Each row of
 * twDst carries its whole entry as a line of text, which entries() parses back in row order, so
 * the tree itself holds the edited list. edit() must fill sourceRows before it appends, because
 * that table decides which entries are known. After an addition or removal showAvailable() works
 * out anew what is still on offer; a move changes the order alone and does without it.
 */
#include "settings/interface/commandlisteditor.h"

#include "settings/interface/commandrows.h"
#include "ui_commandlisteditor.h"
#include "widgets/commands/commandinfo.h"

#include <QHeaderView>

enum Column { TextColumn, NameColumn, ColumnCount };
constexpr int entryRole = Qt::UserRole; // as a line of the tool-bar file

// Empty for a command.
static QString specialText(const QByteArray &name)
{
    const QHash<QByteArray, const char *> texts{
        { separatorName, QT_TRANSLATE_NOOP("CommandListEditor", "-- SEPARATOR --") },
        { ToolBarEntry::newBarName, QT_TRANSLATE_NOOP("CommandListEditor", "-- NEW BAR --") },
        { ToolBarEntry::programName, QT_TRANSLATE_NOOP("CommandListEditor", "-- COMMAND --") },
        { ToolBarEntry::iptcName, QT_TRANSLATE_NOOP("CommandListEditor", "-- NEW IPTC TEMPLATE --") },
        { ToolBarEntry::xmpName, QT_TRANSLATE_NOOP("CommandListEditor", "-- NEW XMP TEMPLATE --") },
    };
    return texts.contains(name) ? CommandListEditor::tr(texts[name]) : QString();
}

static ToolBarEntry entryOf(const QTreeWidgetItem *row)
{
    // The visible texts would not do: the stored line also keeps what the columns do not show,
    // such as whether a label is the entry's own.
    return ToolBarEntry::parse(row->data(TextColumn, entryRole).toString());
}

// Between two separators there may be nothing but hidden commands. The bar and the menu show one line for both.
static void hideIdleSeparators(QTreeWidget *list)
{
    // For separator, hidden command, separator, the second separator is hidden. Two separators
    // side by side both stay visible, so one just added next to another can be seen. Hidden rows
    // remain in the tree and in entries().
    bool afterSeparator = false, skippedCommand = false;
    for (QTreeWidgetItemIterator row(list); *row; ++row) {
        const QByteArray name = entryOf(*row).name;
        if (isHiddenCommand(name)) {
            skippedCommand = true;
            continue;
        }
        (*row)->setHidden(name == separatorName && afterSeparator && skippedCommand);
        afterSeparator = name == separatorName;
        skippedCommand = false;
    }
}

CommandListEditor::CommandListEditor(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::CommandListEditor)
{
    ui->setupUi(this);
    for (QTreeWidget *tree : { ui->twDst, ui->twSrc }) {
        tree->header()->setStretchLastSection(false);
        tree->header()->setSectionResizeMode(TextColumn, QHeaderView::Stretch);
        tree->header()->resizeSection(NameColumn, fontMetrics().horizontalAdvance("cmd_showRecursive") + 12);
    }
    connect(ui->twSrc, &QTreeWidget::itemSelectionChanged, this,
        [this] { ui->tbAdd->setEnabled(!ui->twSrc->selectedItems().isEmpty()); });
    connect(ui->twDst, &QTreeWidget::itemSelectionChanged, this, [this] {
        for (QToolButton *button : { ui->tbDel, ui->tbUp, ui->tbDown })
            button->setEnabled(!ui->twDst->selectedItems().isEmpty());
        emit selectionChanged();
    });
    // Queued, because append() creates the row inside the list and fills it afterwards: at the
    // time of the signal the row has no entry to read yet.
    connect(
        ui->twDst->model(), &QAbstractItemModel::rowsInserted, this, [this] { hideIdleSeparators(ui->twDst); },
        Qt::QueuedConnection);
    connect(ui->leFilter, &QLineEdit::textChanged, this, &CommandListEditor::showAvailable);
    connect(ui->tbAdd, &QToolButton::clicked, this, &CommandListEditor::onAdd);
    connect(ui->tbDel, &QToolButton::clicked, this, &CommandListEditor::onDel);
    connect(ui->tbUp, &QToolButton::clicked, this, [this] { moveSelected(-1); });
    connect(ui->tbDown, &QToolButton::clicked, this, [this] { moveSelected(1); });
}

CommandListEditor::~CommandListEditor() = default;

void CommandListEditor::edit(const CommandSet &commands, const QList<QByteArray> &extras, const ToolBarEntries &entries)
{
    ui->leFilter->clear();
    ui->twDst->clear();
    fillCommandTree(commands, extras);
    for (const ToolBarEntry &entry : entries) {
        // Names that are neither in sourceRows nor custom are dropped here, so entries() no longer
        // returns them.
        if (sourceRows.contains(entry.name) || entry.isCustom())
            append(entry);
    }
    showAvailable();
}

void CommandListEditor::fillCommandTree(const CommandSet &commands, const QList<QByteArray> &extras)
{
    // clear() deletes the rows that sourceRows points to, so both are emptied together.
    ui->twSrc->clear();
    sourceRows.clear();
    const auto makeRow = [this](const QByteArray &name, const QString &text, const QIcon &icon) {
        auto row = new QTreeWidgetItem(QStringList{ text, name });
        row->setIcon(TextColumn, icon);
        row->setToolTip(TextColumn, text);
        row->setToolTip(NameColumn, name);
        return sourceRows[name] = row;
    };

    QList<QTreeWidgetItem *> rows;
    // A name found in both tables keeps the text and icon of the first.
    for (const CommandSet *set : { &commands, &globalCommands }) {
        for (const CommandInfo *command = set->commands; command->name; ++command) {
            if (command->text && !sourceRows.contains(command->name))
                rows << makeRow(command->name,
                    plainCommandText(*command, set->menuName) + (command->submenu ? " [menu]" : ""),
                    commandIcon(*command));
        }
    }
    // Sorted by text before the separator and the extras are added, which therefore stay at the
    // top in their given order.
    std::sort(rows.begin(), rows.end(), [](const QTreeWidgetItem *a, const QTreeWidgetItem *b) { return *a < *b; });
    for (const QByteArray &name : QList<QByteArray>{ separatorName } + extras)
        ui->twSrc->addTopLevelItem(makeRow(name, specialText(name), commandIcon({})));
    ui->twSrc->addTopLevelItems(rows);
}

QTreeWidgetItem *CommandListEditor::append(const ToolBarEntry &entry)
{
    auto row = new QTreeWidgetItem(ui->twDst);
    // Without drops onto rows the list stays flat; moveSelected() relies on top-level indexes.
    row->setFlags(row->flags() & ~Qt::ItemIsDropEnabled);
    row->setHidden(isHiddenCommand(entry.name));
    showEntry(row, entry);
    return row;
}

void CommandListEditor::showEntry(QTreeWidgetItem *row, const ToolBarEntry &entry) const
{
    const QTreeWidgetItem *source = sourceRows.value(entry.name);
    const QString usualText = source ? source->text(TextColumn) : specialText(entry.name);
    const QIcon ownIcon = ToolBarManager::entryIcon(entry, 48, 48);
    row->setText(TextColumn, entry.label.isEmpty() ? usualText : entry.label);
    row->setText(NameColumn, entry.name);
    // The entry's own icon wins, and the command's usual one fills in when there is none.
    row->setIcon(TextColumn, ownIcon.isNull() && source ? source->icon(TextColumn) : ownIcon);
    row->setData(TextColumn, entryRole, entry.toLine());
}

void CommandListEditor::showAvailable()
{
    hideIdleSeparators(ui->twDst);
    QSet<QByteArray> used;
    for (const ToolBarEntry &entry : entries()) {
        if (specialText(entry.name).isEmpty())
            used << entry.name;
    }
    for (auto source = sourceRows.begin(); source != sourceRows.end(); ++source) {
        QTreeWidgetItem *row = source.value();
        row->setHidden(used.contains(source.key()) || isHiddenCommand(source.key())
            || !rowContains(row, ColumnCount, ui->leFilter->text()));
        // onAdd() takes the selected rows without asking whether they are visible, so a row that
        // disappears must lose its selection.
        if (row->isHidden())
            row->setSelected(false);
    }
}

ToolBarEntries CommandListEditor::entries() const
{
    ToolBarEntries all;
    for (QTreeWidgetItemIterator row(ui->twDst); *row; ++row)
        all << entryOf(*row);
    return all;
}

ToolBarEntry CommandListEditor::selectedEntry() const
{
    const QTreeWidgetItem *row = ui->twDst->selectedItems().value(0);
    return row ? entryOf(row) : ToolBarEntry();
}

void CommandListEditor::replaceSelectedEntry(const ToolBarEntry &entry)
{
    if (QTreeWidgetItem *row = ui->twDst->selectedItems().value(0))
        showEntry(row, entry);
}

void CommandListEditor::onAdd()
{
    for (const QTreeWidgetItem *source : ui->twSrc->selectedItems()) {
        // Made current before the signal, so that a listener can read or replace the new entry as
        // the selected one.
        ui->twDst->setCurrentItem(append(ToolBarEntry::parse(source->text(NameColumn))));
        emit entryAdded();
    }
    showAvailable();
}

void CommandListEditor::onDel()
{
    qDeleteAll(ui->twDst->selectedItems());
    showAvailable();
}

void CommandListEditor::moveSelected(int step)
{
    QTreeWidget *list = ui->twDst;
    QTreeWidgetItem *row = list->selectedItems().value(0);
    // Both calls skip hidden rows, so one step passes a hidden command together with the visible
    // row behind it.
    QTreeWidgetItem *neighbour = !row ? nullptr : step < 0 ? list->itemAbove(row) : list->itemBelow(row);
    if (!neighbour)
        return;
    // The index is read before the row is taken out. With A, a hidden row and B, moving A down
    // finds B at 2; without A, B is at 1, and inserting at 2 puts A behind it.
    const int target = list->indexOfTopLevelItem(neighbour);
    list->insertTopLevelItem(target, list->takeTopLevelItem(list->indexOfTopLevelItem(row)));
    // Taking the row out lost its selection, which the next click on the buttons needs.
    list->setCurrentItem(row);
}

#include "moc_commandlisteditor.cpp"
