/*
 * Collects rows in groups outside the tree and shows them all at once. A derived view calls
 * addGroup and addItem, perhaps removeEmptyGroups, and then showGroups, which gives the groups to
 * the tree and brings back the expanded states and the current row. clearGroups notes the current
 * row and empties the page for the next file. What is remembered lives in the pane's
 * InfoTreeState, so it outlasts the view. Filtering and copying work on the rows in the tree.
 */
#include "views/info/infotreeview.h"

#include "core/displaytext.h"
#include "views/info/previewinfo.h"

#include <QClipboard>
#include <QHeaderView>
#include <QTreeWidget>

// Marks group rows in column 0 and holds their slot; rows below a group don't have it.
static constexpr int SlotRole = Qt::UserRole + 1;

// ExifTool knows more groups than there are slots to remember. The rest shares the last one.
static int stateOf(int slot)
{
    // With 31 slots the last index is 30, so slots 30 and 40 both use state 30, and collapsing one
    // group collapses the other for the next file.
    return qMin(slot, InfoTreeState::slotCount - 1);
}

InfoTreeView::InfoTreeView(PreviewInfo *host, int firstSlot)
    : host(host)
    , filterField(new QLineEdit(this))
    , tree(new QTreeWidget(this))
    , firstSlot(firstSlot)
{
    filterField->hide();
    filterField->setPlaceholderText(tr("Filter"));
    filterField->setClearButtonEnabled(true);
    tree->setHeaderLabels({ tr("Tag"), tr("Value") });
    tree->setHeaderHidden(true);
    tree->setUniformRowHeights(true);
    tree->setAlternatingRowColors(true);
    if (const QColor color = host->treeState().alternateColor; color.isValid()) {
        // A new palette with just this one colour set, so the tree goes on inheriting the others.
        QPalette colors;
        colors.setColor(QPalette::AlternateBase, color);
        tree->setPalette(colors);
    }

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(filterField);
    layout->addWidget(tree);

    // A right click that the tree leaves unhandled arrives here, with the position in this
    // widget's coordinates.
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &QWidget::customContextMenuRequested, this, &InfoTreeView::onContextMenu);
    connect(filterField, &QLineEdit::textChanged, this, &InfoTreeView::onFilter);
    // Both signals go to one slot, which reads the new state from the row. The expanding done by
    // showGroups passes through it too and writes back the value just read.
    connect(tree, &QTreeWidget::itemExpanded, this, &InfoTreeView::rememberExpanded);
    connect(tree, &QTreeWidget::itemCollapsed, this, &InfoTreeView::rememberExpanded);
}

InfoTreeView::~InfoTreeView()
{
    // Groups that were built but not yet shown. Those in the tree are deleted by it, and
    // showGroups has taken them out of this map.
    qDeleteAll(groups);
}

void InfoTreeView::showHeader()
{
    filterField->show();
    tree->setHeaderHidden(false);
    // Follows the first column; the second one stretches, so its width isn't worth keeping.
    connect(tree->header(), &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        if (column == 0)
            host->treeState().columnWidth = width;
    });
}

void InfoTreeView::rememberExpanded(QTreeWidgetItem *row)
{
    if (const QVariant slot = row->data(0, SlotRole); slot.isValid())
        host->treeState().groups[stateOf(slot.toInt())].expanded = row->isExpanded();
}

void InfoTreeView::clearGroups()
{
    // Clearing an empty tree must not overwrite the remembered name with an empty one.
    if (tree->topLevelItemCount() > 0) {
        const QTreeWidgetItem *current = tree->currentItem();
        host->treeState().groups[firstSlot].currentRow = current ? current->text(0) : QString();
    }
    // The row is about to be deleted with the tree's content. Until the next addGroup, addItem
    // then makes no rows.
    currentGroup = nullptr;
    tree->clear();
    filterField->clear();
}

QTreeWidgetItem *InfoTreeView::createGroupRow(const QString &title) const
{
    auto *row = new QTreeWidgetItem({ title });
    QFont bold = tree->font();
    bold.setBold(true);
    row->setFont(0, bold);
    return row;
}

void InfoTreeView::addGroup(int slot, const QString &title)
{
    currentGroup = createGroupRow(title);
    currentGroup->setData(0, SlotRole, slot);
    // A slot not used so far yields null, which delete accepts. A group already there goes with
    // its rows, so pointers to them end here.
    delete std::exchange(groups[slot], currentGroup);
}

QTreeWidgetItem *InfoTreeView::addItem(const QString &name, const QString &value)
{
    // Callers that use the returned row must expect null.
    if (value.isEmpty() || !currentGroup)
        return nullptr;
    // The parent in the constructor appends the row to the group and makes the group its owner.
    auto *row = new QTreeWidgetItem(currentGroup, { name, value });
    // Keeps the name beside the first line of a value with several lines.
    if (value.contains('\n'))
        row->setTextAlignment(0, Qt::AlignLeft | Qt::AlignTop);
    return row;
}

void InfoTreeView::addNumberItem(const QString &name, unsigned value)
{
    addItem(name, QString::number(value));
}

void InfoTreeView::removeEmptyGroups()
{
    // keys() is a copy, so entries can be taken from the map inside the loop.
    for (int slot : groups.keys()) {
        if (groups[slot]->childCount() == 0)
            delete groups.take(slot);
    }
    // It may be one of the groups just deleted.
    currentGroup = nullptr;
}

void InfoTreeView::showGroups()
{
    const InfoTreeState &state = host->treeState();
    // Empties the map before the tree becomes the owner, so that no row is deleted twice. The map
    // is sorted, which puts the groups in slot order.
    const QMap<int, QTreeWidgetItem *> rows = std::exchange(groups, {});
    tree->addTopLevelItems(rows.values());
    // Has to follow the insertion: a row that is in no tree ignores setExpanded.
    for (auto row = rows.begin(); row != rows.end(); ++row)
        row.value()->setExpanded(state.groups[stateOf(row.key())].expanded);
    sizeColumns();
    if (!filterField->text().isEmpty())
        onFilter(filterField->text());

    const QString name = state.groups[firstSlot].currentRow;
    if (name.isEmpty())
        return;
    // Looks through column 0 at all levels, group titles included, and takes the first match if a
    // name occurs more than once.
    if (QTreeWidgetItem *row = tree->findItems(name, Qt::MatchExactly | Qt::MatchRecursive).value(0)) {
        // Making it current would open a group that the user has closed.
        if (row->parent() && !row->parent()->isExpanded())
            return;
        tree->setCurrentItem(row);
        tree->scrollToItem(row, QAbstractItemView::PositionAtTop);
    }
}

// The last column stretches, but never below the width that it was given.
void InfoTreeView::sizeColumns()
{
    QHeaderView *header = tree->header();
    const int savedWidth = tree->isHeaderHidden() ? 0 : host->treeState().columnWidth;
    // While the last section stretches, its width is set by the header, so this is off until both
    // widths are done.
    header->setStretchLastSection(false);
    if (savedWidth > 0)
        header->resizeSection(0, savedWidth);
    else
        tree->resizeColumnToContents(0);
    // With a hidden header the user can't widen a column, so the value column gets the width of
    // its content.
    if (tree->isHeaderHidden())
        tree->resizeColumnToContents(1);
    header->setStretchLastSection(true);
}

// An empty text is contained in every string, so it shows all rows that the filter had hidden.
// Group titles aren't searched: a group is visible as long as one of its rows matches.
void InfoTreeView::onFilter(const QString &text)
{
    for (int i = 0; i < tree->topLevelItemCount(); ++i) {
        QTreeWidgetItem *group = tree->topLevelItem(i);
        bool anyMatch = false;
        for (int j = 0; j < group->childCount(); ++j) {
            QTreeWidgetItem *row = group->child(j);
            const bool matches
                = row->text(0).contains(text, Qt::CaseInsensitive) || row->text(1).contains(text, Qt::CaseInsensitive);
            row->setHidden(!matches);
            anyMatch |= matches;
        }
        group->setHidden(!anyMatch);
    }
}

static QString copyText(const QTreeWidgetItem *row, int column)
{
    // A cut text has its full form in this role; other cells are copied as displayed.
    const QString full = row->data(column, InfoTreeView::FullTextRole).toString();
    return (full.isEmpty() ? row->text(column) : full) + '\t';
}

// Each column ends in a tab and each row in a newline, so a row "Width" with 4000 gives
// "Width\t4000\t\n". Rows below follow by recursion, without indentation.
QString itemToText(const QTreeWidgetItem *row)
{
    QString text;
    for (int column = 0; column < row->columnCount(); ++column)
        text += copyText(row, column);
    text += '\n';
    for (int i = 0; i < row->childCount(); ++i)
        text += itemToText(row->child(i));
    return text;
}

void InfoTreeView::onContextMenu(const QPoint &position)
{
    // The texts are taken now: the tree may be filled anew while the menu is open.
    const QTreeWidgetItem *row = tree->selectedItems().value(0);
    // Rows hidden by the filter are included, as only the tree's structure is walked.
    QString all;
    for (int i = 0; i < tree->topLevelItemCount(); ++i)
        all += itemToText(tree->topLevelItem(i)) + '\n';

    // popup returns at once, so the menu must live on the heap; it deletes itself when closed.
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto offer = [menu](const QString &title, const QString &text) {
        // The text is captured by value, as the action runs after this function has returned.
        menu->addAction(title, menu, [text] { QApplication::clipboard()->setText(text); });
    };
    offer(tr("Copy value"), row ? copyText(row, 1) : QString());
    offer(tr("Copy item"), row ? itemToText(row).trimmed() : QString());
    offer(tr("Copy all items"), all);
    menu->popup(mapToGlobal(position));
}

QString infoDateText(const QDateTime &time)
{
    return dateTimeText(time, " - ");
}

#include "moc_infotreeview.cpp"
