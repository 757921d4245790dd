#include "views/categories/categorysetpanels.h"

#include "catalog/cdb.h"
#include "core/displaytext.h"
#include "core/recordstream.h"
#include "items/categories/categorymanager.h"
#include "widgets/flowlayout.h"

static constexpr int longestHistory = 15;
static constexpr qint32 historyVersion = 1;

CategorySetPanel::CategorySetPanel(QWidget *parent)
    : QWidget(parent)
    , flowLayout(new FlowLayout(this, 1, 0, 0))
{
}

void CategorySetPanel::loadSet(int id)
{
    setId = id;
    for (const TagRow &member : CDB::instance()->getTagSetTags(id))
        addButton(-1, member);
}

void CategorySetPanel::addButton(int index, const TagRow &category)
{
    const int id = category.tagId;
    removeCategory(id);
    auto *button = new QToolButton(this);
    buttons.insert(id, button);
    setCategoryText(id, category.label);
    button->setToolTip(plainToolTip(
        category.description.isEmpty() ? CategoryManager::instance()->pathOfCategory(id) : category.description));
    button->setContextMenuPolicy(Qt::CustomContextMenu);
    flowLayout->insertWidget(index < 0 ? flowLayout->count() : index, button);

    connect(button, &QToolButton::clicked, this, [=] { emit categoryRequested(id, !button->font().bold()); });
    connect(button, &QWidget::customContextMenuRequested, this,
        [=](const QPoint &position) { showMenu(id, button->mapToGlobal(position)); });
}

void CategorySetPanel::addButtonById(int index, int id)
{
    for (const TagRow &category : CDB::instance()->getTags({ id }))
        addButton(index, category);
}

// The button's own click may be what removes it.
void CategorySetPanel::removeCategory(int id)
{
    if (QToolButton *button = buttons.take(id)) {
        flowLayout->removeWidget(button);
        button->hide();
        button->deleteLater();
    }
}

void CategorySetPanel::clear()
{
    for (int id : categoryIds())
        removeCategory(id);
}

void CategorySetPanel::setCategoryText(int id, const QString &label)
{
    if (QToolButton *button = buttons.value(id))
        button->setText(withoutAccessKey(label));
}

void CategorySetPanel::showState(int id, int state)
{
    QFont stateFont = font();
    stateFont.setBold(state == Qt::Checked);
    stateFont.setItalic(state == Qt::PartiallyChecked);
    if (QToolButton *button = buttons.value(id))
        button->setFont(stateFont);
}

void CategorySetPanel::updateCategories(const QHash<int, int> &states)
{
    for (int id : categoryIds())
        showState(id, states.value(id));
}

void CategorySetPanel::setCategoryState(int id, bool set)
{
    showState(id, set ? Qt::Checked : Qt::Unchecked);
}

void CategorySetPanel::showMenu(int id, const QPoint &globalPosition)
{
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("Edit..."), this, [this, id] { CategoryManager::instance()->editCategoryById(this, id); });
    extendMenu(menu);
    menu->popup(globalPosition);
}

void CategorySetPanel::extendMenu(QMenu *menu)
{
    if (setId < 0)
        return;
    menu->addAction(tr("Assign Set to selection"), this, [this] { emit categorySetRequested(setId, true); });
    menu->addAction(tr("Unassign Set from selection"), this, [this] { emit categorySetRequested(setId, false); });
}

void AssignedSetPanel::updateCategories(const QHash<int, int> &states)
{
    clear();
    if (states.isEmpty())
        return;
    for (const TagRow &category : CDB::instance()->getTags(states.keys()))
        addButton(-1, category);
    CategorySetPanel::updateCategories(states);
}

void AssignedSetPanel::setCategoryState(int id, bool set)
{
    if (!set)
        return removeCategory(id);
    if (!hasCategory(id))
        addButtonById(-1, id);
    showState(id, Qt::Checked);
}

void AssignedSetPanel::extendMenu(QMenu *menu)
{
    menu->addAction(
        tr("Create Set from selection..."), this, [this, ids = categoryIds()] { emit createSetRequested(ids); });
}

void HistorySetPanel::setCategoryState(int id, bool set)
{
    if (!set)
        return;
    history.removeAll(id);
    history.prepend(id);
    addButtonById(0, id);
    while (history.size() > longestHistory)
        removeCategory(history.takeLast());
}

QByteArray HistorySetPanel::saveState() const
{
    QByteArray state;
    RecordStream(&state) << historyVersion << history;
    return state;
}

void HistorySetPanel::restoreState(const QByteArray &state)
{
    RecordStream stream(state);
    qint32 version = 0, count = 0;
    stream >> version >> count;
    if (version != historyVersion)
        return;
    history.clear();
    for (qint32 id; history.size() < qMin(count, longestHistory) && (stream >> id).status() == QDataStream::Ok;)
        history.append(id);
    clear();
    for (const TagRow &category : CDB::instance()->getTags(history))
        addButton(-1, category);
}

void SuggestedSetPanel::updateCategories(const QHash<int, int> &newStates)
{
    clear();
    states = newStates;
}

void SuggestedSetPanel::setCategoryState(int id, bool set)
{
    clear();
    states.insert(id, set ? Qt::Checked : Qt::Unchecked);
    if (!set)
        return;
    for (const TagRow &category : CDB::instance()->getCommonTags(id)) {
        addButton(-1, category);
        if (states.value(category.tagId) == Qt::Checked)
            showState(category.tagId, Qt::Checked);
    }
}

#include "moc_categorysetpanels.cpp"
