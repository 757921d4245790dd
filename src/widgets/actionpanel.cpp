/*
 * Stacks items in a scroll area, each a header row over a content widget that can be folded away.
 * The panel's layout ends in a stretch, which adding and removing items leave in place. An item
 * handles its own folding, but for deleting and moving it only emits a signal with itself as the
 * argument. The fold state is shared by setExpanded(), the arrow button and childEvent().
 */
#include "widgets/actionpanel.h"

#include "core/icons.h"
#include "widgets/mytoolbutton.h"

ActionPanel::ActionPanel(QWidget *parent)
    : QScrollArea(parent)
{
    auto *inner = new QWidget;
    items = new QVBoxLayout(inner);
    items->setContentsMargins(0, 0, 0, 0);
    // Takes up the spare height, so that the items keep to the top.
    items->addStretch();
    setWidgetResizable(true);
    setWidget(inner);
}

void ActionPanel::addItem(QWidget *item)
{
    // Inserts before the stretch, which is the last entry.
    items->insertWidget(items->count() - 1, item);
}

void ActionPanel::removeAllItems()
{
    // Stops at one entry, the stretch. takeAt() hands over the layout's wrapper, and deleting that
    // leaves the widget alive as a child of the inner widget.
    while (items->count() > 1)
        delete items->takeAt(0);
}

ActionPanelHeader::ActionPanelHeader(QWidget *parent)
    : QFrame(parent)
{
    QPalette colors;
    colors.setColor(QPalette::Window, QColor(204, 217, 230));
    setPalette(colors);
    setBackgroundRole(QPalette::Window);
    // Without this a child widget doesn't paint its background role, and the colour above would
    // not show.
    setAutoFillBackground(true);
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
}

ActionPanelItem::ActionPanelItem(const QString &title, QWidget *content, QWidget *parent)
    : QWidget(parent)
    , content(content)
{
    setBackgroundRole(QPalette::AlternateBase);
    setAutoFillBackground(true);

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    // Has to precede the connections below, because it creates the buttons and the check box.
    column->addWidget(createHeader(title));
    column->addWidget(content);

    connect(arrowButton, &QToolButton::clicked, this, [this] { setExpanded(!expanded); });
    connect(deleteButton, &QToolButton::clicked, this, [this] { emit deleteRequested(this); });
    connect(upButton, &QToolButton::clicked, this, [this] { emit upRequested(this); });
    connect(downButton, &QToolButton::clicked, this, [this] { emit downRequested(this); });
    connect(checkBox, &QCheckBox::toggled, this, &ActionPanelItem::checkBoxChanged);
}

QWidget *ActionPanelItem::createHeader(const QString &title)
{
    auto *header = new ActionPanelHeader(this);
    auto *row = new QHBoxLayout(header);
    row->setContentsMargins(0, 0, 0, 0);
    // Each call also appends to the row, so the order of the calls is the order on screen.
    const auto addButton = [&](const char *iconName) {
        auto *button = new MyToolButton(header);
        button->setIcon(namedIcon(iconName));
        row->addWidget(button);
        return button;
    };

    auto *label = new QLabel(title, header);
    label->setTextFormat(Qt::PlainText);
    label->setAttribute(Qt::WA_TransparentForMouseEvents); // the header can be dragged by its title too
    QFont bold = label->font();
    bold.setBold(true);
    label->setFont(bold);

    checkBox = new QCheckBox(tr("Enabled"), header);
    // Puts the box to the right of its text.
    checkBox->setLayoutDirection(Qt::RightToLeft);
    // Set before the constructor connects toggled(), so a new item doesn't report a change.
    checkBox->setChecked(true);

    arrowButton = addButton("arrow_bottom.png");
    row->addWidget(label);
    row->addStretch();
    deleteButton = addButton("ToolRemoveItem.png");
    upButton = addButton("ToolMoveUp.png");
    downButton = addButton("ToolMoveDown.png");
    row->addWidget(checkBox);
    row->addSpacing(8);
    return header;
}

bool ActionPanelItem::isChecked() const
{
    return checkBox->isChecked();
}

void ActionPanelItem::setChecked(bool checked)
{
    // Emits checkBoxChanged() if the state differs, just as a click does.
    checkBox->setChecked(checked);
}

void ActionPanelItem::setCheckBoxVisible(bool visible)
{
    checkBox->setVisible(visible);
}

void ActionPanelItem::setDeleteButtonVisible(bool visible)
{
    deleteButton->setVisible(visible);
}

void ActionPanelItem::setMoveButtonsVisible(bool visible)
{
    upButton->setVisible(visible);
    downButton->setVisible(visible);
}

void ActionPanelItem::setExpanded(bool expand)
{
    // An item that isn't collapsible refuses to fold, but can still be unfolded, for instance when
    // collapsible was cleared while it was folded.
    if (!expand && !collapsible)
        return;
    expanded = expand;
    arrowButton->setIcon(namedIcon(expand ? "arrow_bottom.png" : "arrow_right.png"));
    // Only the content is hidden; the header stays, with the arrow that unfolds it again.
    content->setVisible(expand);
}

void ActionPanelItem::childEvent(QChildEvent *event)
{
    // A widget added to a folded item would otherwise appear under the header. The event can
    // arrive from within the child's constructor, when its subclass part doesn't exist yet, so
    // QWidget's own setVisible() is named instead of the virtual call.
    if (event->added() && collapsible && !expanded && event->child()->isWidgetType())
        static_cast<QWidget *>(event->child())->QWidget::setVisible(false); // it may still be under construction
    QWidget::childEvent(event);
}

#include "moc_actionpanel.cpp"
