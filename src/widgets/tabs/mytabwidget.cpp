#include "widgets/tabs/mytabwidget.h"

#include "widgets/opendialogs.h"
#include "widgets/tabs/mytabbar.h"

#include <QScopedValueRollback>
#include <QStackedWidget>

MyTabWidget::MyTabWidget(QWidget *parent)
    : QWidget(parent)
    , stack(new QStackedWidget(this))
    , tabs(new MyTabBar(this))
    , box(new QBoxLayout(QBoxLayout::TopToBottom, this))
{
    box->setContentsMargins(0, 0, 0, 0);
    box->setSpacing(0);
    box->addWidget(tabs);
    box->addWidget(stack, 1);

    tabs->setDrawBase(false);
    tabs->setTabsClosable(true);
    tabs->setExpanding(false);
    connect(tabs, &QTabBar::currentChanged, this, &MyTabWidget::showTab);
    connect(tabs, &QTabBar::tabMoved, this, &MyTabWidget::tabMoved);
}

int MyTabWidget::addTab(QWidget *page, const QString &title)
{
    return insertTab(count(), page, title);
}

int MyTabWidget::insertTab(int index, QWidget *page, const QString &title)
{
    if (autoHide && count() == 1)
        tabs->show();
    index = stack->insertWidget(index, page);
    tabs->insertTitledTab(index, page, title);
    return index;
}

void MyTabWidget::closeTab(int index)
{
    closeTab(widget(index));
}

void MyTabWidget::closeTab(QWidget *page)
{
    const QPointer<QWidget> alive = page;
    if (indexOf(page) < 0 || !page->close())
        return;
    // The page may have asked the user, and the tabs may have changed meanwhile.
    const int index = alive ? indexOf(page) : -1;
    if (index < 0)
        return;

    // While the page is there: afterwards its index is that of the next one.
    emit currentAboutToBeChanged(index);
    stack->removeWidget(page);
    {
        const QScopedValueRollback<bool> announced(closing, true);
        tabs->removeTab(index);
    }
    if (autoHide && count() <= 1)
        tabs->hide();
    // Inside a dialog's event loop, deleteLater does not wait for its end. The dialog may be the page's
    // child and stand on the stack, above the page's own code.
    if (isDialogOrMenuOpen())
        afterDialogsAndMenus(page, [page] { page->deleteLater(); });
    else
        page->deleteLater();
}

void MyTabWidget::removeTab(QWidget *page)
{
    const int index = indexOf(page);
    if (index < 0)
        return;
    if (autoHide && count() == 2)
        tabs->hide();
    stack->removeWidget(page);
    tabs->removeTab(index);
}

void MyTabWidget::showTab(int index)
{
    const bool announced = std::exchange(closing, false);
    if (index < 0 || index >= count())
        return;
    if (!announced)
        emit currentAboutToBeChanged(currentIndex());
    stack->setCurrentIndex(index);
    emit currentChanged(index);
}

void MyTabWidget::tabMoved(int from, int to)
{
    const QSignalBlocker blocker(stack);
    QWidget *page = widget(from);
    stack->removeWidget(page);
    stack->insertWidget(to, page);
    stack->setCurrentIndex(tabs->currentIndex());
}

int MyTabWidget::count() const
{
    return stack->count();
}

int MyTabWidget::currentIndex() const
{
    return stack->currentIndex();
}

QWidget *MyTabWidget::currentWidget() const
{
    return stack->currentWidget();
}

QWidget *MyTabWidget::widget(int index) const
{
    return stack->widget(index);
}

int MyTabWidget::indexOf(QWidget *page) const
{
    return page ? stack->indexOf(page) : -1;
}

void MyTabWidget::setCurrentIndex(int index)
{
    tabs->setCurrentIndex(index);
    if (QWidget *page = currentWidget()) {
        page->setFocus(Qt::OtherFocusReason);
        // Again later: a page that is only now being shown may hand the focus elsewhere.
        QMetaObject::invokeMethod(page, "setFocus", Qt::QueuedConnection);
    }
}

void MyTabWidget::setCurrentWidget(QWidget *page)
{
    if (indexOf(page) >= 0)
        setCurrentIndex(indexOf(page));
}

void MyTabWidget::setTabBarAutoHide(bool on)
{
    if (std::exchange(autoHide, on) != on)
        setTabBarVisible(true);
}

void MyTabWidget::setTabBarVisible(bool visible)
{
    tabs->setVisible(visible && (!autoHide || count() > 1));
}

void MyTabWidget::setTabFlags(int index, int flags)
{
    tabs->setTabFlags(index, flags);
}

void MyTabWidget::setTabIcon(int index, const QIcon &icon)
{
    tabs->setTabIcon(index, icon);
}

void MyTabWidget::setTabToolTip(int index, const QString &tip)
{
    tabs->setTabToolTip(index, tip);
}

void MyTabWidget::setTabText(int index, const QString &title)
{
    tabs->setTabTitle(index, title);
}

void MyTabWidget::setMovable(bool movable)
{
    tabs->setMovable(movable);
}

void MyTabWidget::setTabsClosable(bool closable)
{
    tabs->setTabsClosable(closable);
}

void MyTabWidget::setTabPosition(int position)
{
    static const struct {
        QTabBar::Shape shape;
        QBoxLayout::Direction direction;
    } sides[] = {
        { QTabBar::RoundedNorth, QBoxLayout::TopToBottom },
        { QTabBar::RoundedSouth, QBoxLayout::BottomToTop },
        { QTabBar::RoundedWest, QBoxLayout::LeftToRight },
        { QTabBar::RoundedEast, QBoxLayout::RightToLeft },
    };
    const auto &side = sides[std::clamp<int>(position, Top, Right)];
    tabs->setShape(side.shape);
    if (position >= Left)
        tabs->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    else
        tabs->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    box->setDirection(side.direction);
}

void MyTabWidget::updateLayout()
{
    box->invalidate();
    box->activate();
}

void MyTabWidget::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_W && event->modifiers() == Qt::ControlModifier)
        tabs->closeCurrentTab();
    else
        event->ignore();
}

#include "moc_mytabwidget.cpp"
