#include "widgets/tabs/mytabbar.h"

#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "widgets/themedmenu.h"

#include <QMimeData>
#include <QShortcut>

MyTabBar::MyTabBar(QWidget *parent)
    : QTabBar(parent)
{
    setUsesScrollButtons(true);
    setElideMode(Qt::ElideLeft); // photos of one series differ at the end
    setAcceptDrops(true);
    setFocusPolicy(Qt::NoFocus);
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &QWidget::customContextMenuRequested, this, &MyTabBar::onContextMenuRequested);
    addShortcuts();
}

void MyTabBar::addShortcuts()
{
    for (int index = 0; index < 9; ++index) {
        connect(new QShortcut(Qt::ALT | Qt::Key(Qt::Key_F1 + index), this), &QShortcut::activated, this, [this, index] {
            if (isTabEnabled(index))
                setCurrentIndex(index);
        });
    }
    connect(new QShortcut(Qt::CTRL | Qt::Key_Tab, this), &QShortcut::activated, this, [this] { stepTab(1); });
    connect(
        new QShortcut(Qt::CTRL | Qt::SHIFT | Qt::Key_Tab, this), &QShortcut::activated, this, [this] { stepTab(-1); });
}

void MyTabBar::stepTab(int step)
{
    if (count() > 0)
        setCurrentIndex((currentIndex() + step + count()) % count());
}

void MyTabBar::setTabValue(int index, const QString &key, const QVariant &value)
{
    QVariantMap values = tabData(index).toMap();
    values.insert(key, value);
    setTabData(index, values);
}

int MyTabBar::tabFlags(int index) const
{
    return tabData(index).toMap().value("flags").toInt();
}

void MyTabBar::setTabFlags(int index, int flags)
{
    setTabValue(index, "flags", flags);
}

void MyTabBar::setTabTitle(int index, const QString &title)
{
    setTabValue(index, "title", title);
    setTabText(index, title);
}

void MyTabBar::insertTitledTab(int index, QWidget *page, const QString &title)
{
    setTabValue(insertTab(index, title), "title", title);
    page->setFocus(Qt::OtherFocusReason);
}

void MyTabBar::setTabsClosable(bool on)
{
    closable = on;
    QTabBar::setTabsClosable(closable && !onlyIcons);
}

void MyTabBar::setIconOnly(bool on)
{
    if (on == onlyIcons)
        return;
    onlyIcons = on;
    setTabsClosable(closable);
    relayoutTabs();
}

void MyTabBar::setMaxTabWidth(int width)
{
    if (std::exchange(maxTabWidth, width) != width)
        relayoutTabs();
}

// QTabBar has no public way to be told that the size hints of its tabs have changed.
void MyTabBar::relayoutTabs()
{
    QEvent fontChange(QEvent::FontChange);
    changeEvent(&fontChange);
}

QSize MyTabBar::tabSizeHint(int index) const
{
    QSize size = QTabBar::tabSizeHint(index);
    const bool hasIcon = !tabIcon(index).isNull();
    if (onlyIcons && hasIcon)
        size.setWidth(44);
    else if (maxTabWidth > 0)
        size.setWidth(maxTabWidth);
    else if (hasIcon)
        size.rwidth() += 24;
    return size;
}

// A file's whole path is in the tool tip. What has none, such as the browser, stays whole, and so does a name that
// begins with the mark of unsaved changes.
QSize MyTabBar::minimumTabSizeHint(int index) const
{
    QSize size = tabSizeHint(index);
    const bool isFixed = maxTabWidth > 0 || (onlyIcons && !tabIcon(index).isNull());
    if (isFixed || tabToolTip(index).isEmpty() || tabText(index).startsWith("* "))
        return size;
    constexpr int numberAndExtension = 8;
    const QString text = tabText(index), end = QChar(0x2026) + text.right(numberAndExtension);
    size.rwidth() -= std::max(0, fontMetrics().horizontalAdvance(text) - fontMetrics().horizontalAdvance(end));
    return size;
}

void MyTabBar::closeCurrentTab()
{
    if (currentIndex() >= 0)
        emit tabCloseRequested(currentIndex());
}

void MyTabBar::onContextMenuRequested(const QPoint &position)
{
    const int index = tabAt(position);
    if (index >= 0 && !(tabFlags(index) & Closable))
        return;
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (index < 0)
        fillBarMenu(menu);
    else
        fillTabMenu(menu, index);
    menu->popup(mapToGlobal(position));
}

void MyTabBar::fillBarMenu(QMenu *menu)
{
    bool anyIcon = false;
    for (int index = 0; index < count(); ++index)
        anyIcon = anyIcon || !tabIcon(index).isNull();

    menu->addAction(tr("Tab settings..."), this, &MyTabBar::settingsRequested);
    menu->addSeparator();
    QAction *iconify = menu->addAction(tr("Iconify tabs"), this, [this] { setIconOnly(!onlyIcons); });
    iconify->setCheckable(true);
    iconify->setChecked(onlyIcons);
    iconify->setEnabled(anyIcon);
}

void MyTabBar::fillTabMenu(QMenu *menu, int index)
{
    bool otherClosable = false;
    for (int other = 0; other < count(); ++other)
        otherClosable = otherClosable || (other != index && (tabFlags(other) & Closable));

    menu->addAction(
        tr("&Close tab"), this, [this, index] { emit tabCloseRequested(index); }, Qt::CTRL | Qt::Key_W);
    if (otherClosable) {
        menu->addSeparator();
        menu->addAction(tr("Close &other tabs"), this, [this, index] { emit otherTabsCloseRequested(index); });
    }
    if (ViewSettings::instance()->multipleView && (tabFlags(index) & Duplicable)) {
        menu->addSeparator();
        menu->addAction(tr("Duplicate tab"), this, [this, index] { emit tabCopyRequested(index); });
    }
}

void MyTabBar::mouseDoubleClickEvent(QMouseEvent *event)
{
    const int index = tabAt(event->pos());
    if (event->button() == Qt::LeftButton && (tabFlags(index) & Closable))
        emit tabDoubleClicked(index);
    else
        QTabBar::mouseDoubleClickEvent(event);
}

void MyTabBar::mouseReleaseEvent(QMouseEvent *event)
{
    const int index = tabAt(event->pos());
    if (event->button() == Qt::MiddleButton && (tabFlags(index) & Closable))
        emit tabCloseRequested(index);
    else
        QTabBar::mouseReleaseEvent(event);
}

void MyTabBar::dragEnterEvent(QDragEnterEvent *event)
{
    event->accept();
}

void MyTabBar::dragMoveEvent(QDragMoveEvent *event)
{
    const int index = tabAt(event->pos());
    if (!event->mimeData()->hasUrls() || (index >= 0 && !(tabFlags(index) & AcceptsDrops))) {
        event->ignore();
        return;
    }
    event->setDropAction(Qt::CopyAction);
    event->accept();
    if (index >= 0)
        setCurrentIndex(index);
}

void MyTabBar::dropEvent(QDropEvent *event)
{
    if (!event->mimeData()->hasUrls())
        return;
    // Were it answered as a move, the source would delete the files that are only being opened.
    event->setDropAction(Qt::CopyAction);
    event->accept();

    const int index = tabAt(event->pos());
    if (index >= 0)
        setCurrentIndex(index);
    emit openRequested(index, localPathsOf(event->mimeData()->urls()));
}

#include "moc_mytabbar.cpp"
