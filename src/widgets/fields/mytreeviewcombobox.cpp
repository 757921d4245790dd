#include "widgets/fields/mytreeviewcombobox.h"

#include <QStylePainter>

namespace {

class TreeView4ComboBox : public QTreeView {
public:
    using QTreeView::QTreeView;
    using QTreeView::viewportEvent;
};

} // namespace

static bool isCheckable(const QModelIndex &index)
{
    return index.flags() & Qt::ItemIsUserCheckable;
}

ModelBasedComboBox::ModelBasedComboBox(QWidget *parent)
    : QComboBox(parent)
{
    connect(this, qOverload<int>(&QComboBox::activated), this, [this] {
        const QModelIndex current = view()->currentIndex();
        // Keys that arrive while the pop-up is closed move an index of QComboBox's own, which isn't shown.
        if (!isClosing || isCheckable(current))
            return;
        chosen = current;
        update();
    });
}

void ModelBasedComboBox::setCurrentModelIndex(const QModelIndex &index)
{
    chosen = index;
    view()->setCurrentIndex(index);
    update();
}

void ModelBasedComboBox::showPopup()
{
    if (chosen.isValid())
        view()->scrollTo(chosen);
    QComboBox::showPopup();
    view()->setCurrentIndex(chosen);
}

void ModelBasedComboBox::hidePopup()
{
    QComboBox::hidePopup();
    // The view's current item is the one that the mouse passed last. If it was chosen, activated() follows at once;
    // after Escape or a click elsewhere, nothing does.
    isClosing = true;
    QMetaObject::invokeMethod(
        this, [this] { isClosing = false; }, Qt::QueuedConnection);
}

void ModelBasedComboBox::paintEvent(QPaintEvent *)
{
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const QVariant decoration = chosen.data(Qt::DecorationRole);
    option.currentText = chosen.data().toString();
    option.currentIcon
        = decoration.type() == QVariant::Pixmap ? QIcon(decoration.value<QPixmap>()) : decoration.value<QIcon>();

    QStylePainter painter(this);
    painter.setPen(palette().color(QPalette::Text));
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}

MyTreeViewComboBox::MyTreeViewComboBox(QWidget *parent)
    : ModelBasedComboBox(parent)
{
}

void MyTreeViewComboBox::setTreeView()
{
    auto *tree = new TreeView4ComboBox(this);
    tree->setHeaderHidden(true);
    setView(tree);
    tree->installEventFilter(this);
    tree->viewport()->installEventFilter(this);
    setMinimumContentsLength(48);
    setCurrentModelIndex(model()->index(0, 0));
    setCurrentIndex(0);
}

void MyTreeViewComboBox::hidePopup()
{
    ModelBasedComboBox::hidePopup();
    tickedByHand = false;
    emit closed();
}

void MyTreeViewComboBox::forwardViewportEvent(QEvent *event)
{
    static_cast<TreeView4ComboBox *>(view())->viewportEvent(event);
}

// Return chooses the item that is highlighted, which means to tick it. After items were ticked or cleared by hand it
// only closes the pop-up: by then, the mouse may have highlighted any other.
void MyTreeViewComboBox::tickByKey(int key)
{
    const QModelIndex current = view()->currentIndex();
    if (key == Qt::Key_Space)
        tickedByHand = true;
    else if ((key == Qt::Key_Return || key == Qt::Key_Enter) && isCheckable(current) && !tickedByHand)
        model()->setData(current, Qt::Checked, Qt::CheckStateRole);
}

// QComboBox closes its pop-up at every release; it only gets those that choose an item.
bool MyTreeViewComboBox::eventFilter(QObject *watched, QEvent *event)
{
    // At Return, QComboBox closes the pop-up before the key arrives.
    if (event->type() == QEvent::ShortcutOverride && watched == view() && view()->isVisible())
        tickByKey(static_cast<QKeyEvent *>(event)->key());
    if (event->type() != QEvent::MouseButtonRelease || !view()->isVisible())
        return ModelBasedComboBox::eventFilter(watched, event);

    const QPoint point = static_cast<QMouseEvent *>(event)->pos();
    const QModelIndex index = view()->indexAt(point);
    const bool chooses = index.isValid() && !isCheckable(index) && view()->visualRect(index).contains(point);
    if (chooses || !view()->rect().contains(point))
        return false;
    const QVariant state = index.data(Qt::CheckStateRole);
    if (watched == view())
        watched->event(event);
    else
        forwardViewportEvent(event);
    tickedByHand |= index.data(Qt::CheckStateRole) != state;
    return true;
}

#include "moc_mytreeviewcombobox.cpp"
