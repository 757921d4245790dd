#include "tools/convert/window/convertactionpanel.h"

#include "core/icons.h"
#include "core/recordstream.h"
#include "tools/actions/actionregistry.h"
#include "tools/actions/dlgconvertpanel.h"
#include "tools/actions/firstvalues.h"
#include "widgets/themedmenu.h"
#include "widgets/touchscreen.h"

#include <QDrag>
#include <QMimeData>
#include <QMouseEvent>
#include <QPointer>

static const char itemFormat[] = "application/lm-convertitem"; // the row as a 32-bit number
static const int marginBelowNewItem = 50;

static QWidget *createOptions(const ProcessBase *process)
{
    QWidget *panel = process->createWidget();
    process->setupWidget(panel);
    return panel;
}

ConvertActionPanelItem::ConvertActionPanelItem(ProcessBase *process)
    : ConvertActionPanelItem(process, createOptions(process))
{
}

ConvertActionPanelItem::ConvertActionPanelItem(ProcessBase *process, QWidget *panel)
    : ActionPanelItem(actionTitle(process), panel)
    , process(process)
    , panel(panel)
{
}

ConvertActionPanel::ConvertActionPanel(QWidget *parent)
    : ActionPanel(parent)
{
    setAcceptDrops(true);
}

int ConvertActionPanel::checkedCount() const
{
    return int(std::count_if(items.begin(), items.end(), [](const auto *item) { return item->isChecked(); }));
}

QList<ProcessEntry> ConvertActionPanel::entries() const
{
    QList<ProcessEntry> steps;
    for (const ConvertActionPanelItem *item : items) {
        if (item->isChecked())
            steps.append({ item->process, item->process->params(item->panel) });
    }
    return steps;
}

QList<ScriptEntry> ConvertActionPanel::scriptEntries() const
{
    QList<ScriptEntry> steps;
    for (const ConvertActionPanelItem *item : items) {
        ProcessParams params = item->process->params(item->panel);
        if (!item->isChecked())
            params["active"] = false;
        steps.append({ scriptName(item->process), params });
    }
    return steps;
}

ConvertActionPanelItem *ConvertActionPanel::append(ProcessBase *process)
{
    auto *item = new ConvertActionPanelItem(process);
    if (auto *options = qobject_cast<DlgConvertPanel *>(item->panel)) {
        connect(options, &DlgConvertPanel::settingsChanged, this, [this, item] {
            if (item->isChecked())
                emit settingsChanged();
        });
    }
    connect(item, &ActionPanelItem::checkBoxChanged, this, &ConvertActionPanel::settingsChanged);
    connect(item, &ActionPanelItem::deleteRequested, this, &ConvertActionPanel::onDeleteItem);
    connect(item, &ActionPanelItem::upRequested, this, &ConvertActionPanel::onUpItem);
    connect(item, &ActionPanelItem::downRequested, this, &ConvertActionPanel::onDownItem);
    items.append(item);
    addItem(item);
    return item;
}

void ConvertActionPanel::setActions(const QList<ProcessEntry> &actions)
{
    clearAll();
    addActions(actions);
}

void ConvertActionPanel::addActions(const QList<ProcessEntry> &actions)
{
    for (const ProcessEntry &entry : actions) {
        ConvertActionPanelItem *item = append(entry.process);
        const QSignalBlocker blocker(this);
        entry.process->setParams(item->panel, entry.params);
        const QVariant active = entry.params.value("active");
        item->setChecked(!active.isValid() || active.toBool());
    }
    showLastItem();
    emit itemCountChanged(count());
    emit settingsChanged();
}

void ConvertActionPanel::addAction(ProcessBase *process, const QSize &picture)
{
    const ConvertActionPanelItem *item = append(process);
    {
        const QSignalBlocker blocker(this);
        showFirstValues(process, item->panel, picture);
    }
    showLastItem();
    emit itemCountChanged(count());
    emit settingsChanged();
}

// Once it has been laid out. Of a long one the beginning counts.
void ConvertActionPanel::showLastItem()
{
    if (items.isEmpty())
        return;
    const auto scroll = [this, item = QPointer<QWidget>(items.last())] {
        if (!item)
            return;
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        ensureVisible(0, item->geometry().bottom(), 0, marginBelowNewItem);
        ensureVisible(0, item->y(), 0, 0);
    };
    QMetaObject::invokeMethod(this, scroll, Qt::QueuedConnection);
}

void ConvertActionPanel::clearAll()
{
    setUpdatesEnabled(false);
    qDeleteAll(std::exchange(items, {}));
    setUpdatesEnabled(true);
    emit itemCountChanged(0);
    emit settingsChanged();
}

int ConvertActionPanel::indexOf(ActionPanelItem *item) const
{
    return items.indexOf(static_cast<ConvertActionPanelItem *>(item));
}

void ConvertActionPanel::onDeleteItem(ActionPanelItem *item)
{
    items.removeAll(static_cast<ConvertActionPanelItem *>(item));
    item->hide();
    item->deleteLater(); // its button has just been pressed
    emit itemCountChanged(count());
    emit settingsChanged();
}

void ConvertActionPanel::onUpItem(ActionPanelItem *item)
{
    moveItem(indexOf(item), indexOf(item) - 1);
}

void ConvertActionPanel::onDownItem(ActionPanelItem *item)
{
    moveItem(indexOf(item), indexOf(item) + 1);
}

void ConvertActionPanel::moveItem(int from, int to)
{
    if (from == to || qMin(from, to) < 0 || qMax(from, to) >= count())
        return;
    items.move(from, to);
    removeAllItems();
    for (ConvertActionPanelItem *item : qAsConst(items))
        addItem(item);
    emit settingsChanged();
}

void ConvertActionPanel::mousePressEvent(QMouseEvent *event)
{
    auto *header = qobject_cast<ActionPanelHeader *>(viewport()->childAt(event->pos()));
    auto *item = header ? qobject_cast<ConvertActionPanelItem *>(header->parentWidget()) : nullptr;
    if (event->button() != Qt::LeftButton || !item || isFinger(event)) {
        event->ignore();
        return;
    }
    QByteArray row;
    RecordStream(&row) << qint32(indexOf(item));
    auto *data = new QMimeData; // no text: a field under the mouse would take it
    data->setData(itemFormat, row);
    auto *drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(header->grab());
    drag->setHotSpot(item->mapFrom(viewport(), event->pos()));
    drag->exec(Qt::MoveAction);
}

void ConvertActionPanel::dragEnterEvent(QDragEnterEvent *event)
{
    dragMoveEvent(event);
}

// The rows of another batch window have numbers too, which mean others here.
void ConvertActionPanel::dragMoveEvent(QDragMoveEvent *event)
{
    if (event->source() == this && event->mimeData()->hasFormat(itemFormat)) {
        event->setDropAction(Qt::MoveAction);
        event->accept();
    } else {
        event->ignore();
    }
}

// The item at this height, or above it; -1 above the first.
int ConvertActionPanel::itemAt(int y) const
{
    int found = -1;
    for (int i = 0; i < count() && items.at(i)->mapTo(viewport(), QPoint()).y() < y; ++i)
        found = i;
    return found;
}

void ConvertActionPanel::dropEvent(QDropEvent *event)
{
    if (event->source() != this || !event->mimeData()->hasFormat(itemFormat)) {
        event->ignore();
        return;
    }
    qint32 row = -1;
    RecordStream(event->mimeData()->data(itemFormat)) >> row;
    moveItem(row, itemAt(event->pos().y()));
}

QMenu *createAddMenu(const ActionRegistry &registry, QWidget *parent)
{
    auto *menu = new ThemedMenu(parent);
    QMenu *submenus[ProcessBase::CategoryCount];
    for (int category = 0; category < ProcessBase::CategoryCount; ++category)
        submenus[category] = menu->addMenu(new ThemedMenu(categoryTitle(category), menu))->menu();
    for (ProcessBase *process : registry.actions()) {
        QAction *action = submenus[process->category]->addAction(actionTitle(process));
        if (process->iconName())
            action->setIcon(namedIcon(process->iconName()));
        action->setData(QVariant::fromValue(process));
    }
    return menu;
}

#include "moc_convertactionpanel.cpp"
