/*
 * Checks how tab bars and tab widgets keep pages, titles and visibility in step when tabs are
 * closed, moved, hidden or renamed. Page is a bare window that can refuse to close, and Tabs fills
 * a tab widget with such pages and writes down each change of the current one. The tests act on
 * the widget and then compare that log, the page pointers or the painted texts.
 */
#include "tests/support/testing.h"
#include "widgets/abstractwindow.h"
#include "widgets/tabs/mytabbar.h"
#include "widgets/tabs/mytabwidget.h"
#include "widgets/tabs/mytabwidgetex.h"

#include <QStyleOption>
#include <QToolBar>

namespace {

struct Page : AbstractWindow {
    using AbstractWindow::toolBarsVisible;
    QToolBar *bar = addToolBar("Tools");
    bool refuses = false;

    QMenuBar *menuBar() const override { return nullptr; }
    QList<QToolBar *> toolBars() const override { return { bar }; }
    QIcon icon() const override { return {}; }
    QString title() const override { return {}; }
    QString currentFilename() const override { return {}; }
    void setFullScreenMode(bool) override {}
    // The tab widget learns from the event whether the page agreed to close; an ignored event has
    // to keep its tab.
    void closeEvent(QCloseEvent *event) override { event->setAccepted(!refuses); }
};

struct Tabs : MyTabWidget {
    // These pointers turn null once a page is deleted, which is how a test sees that closing
    // really frees it.
    QList<QPointer<Page>> pages;
    QString log;

    explicit Tabs(int count)
    {
        setTabBarAutoHide(true);
        for (int i = 0; i < count; ++i) {
            pages.append(new Page);
            addTab(pages.last(), QString::number(i));
        }
        // "from" gives the page's number in order of creation, while "to" gives the tab's
        // position, and the two differ once a tab has been closed. The signals are connected after
        // the pages were added, so filling the widget isn't logged. The cast holds because every
        // tab here is a Page.
        connect(this, &MyTabWidget::currentAboutToBeChanged, this,
            [this](int index) { log += QString("from %1 ").arg(pages.indexOf(static_cast<Page *>(widget(index)))); });
        connect(this, &MyTabWidget::currentChanged, this, [this](int index) { log += QString("to %1 ").arg(index); });
        show();
    }
};

struct NarrowBar : MyTabBar {
    QString shownText(int index) const
    {
        // Asks for the text as it is handed to the style for painting, which may be shorter than
        // tabText().
        QStyleOptionTab tab;
        initStyleOption(&tab, index);
        return tab.text;
    }
};

} // namespace

class TabWidgetsTest : public QObject {
    Q_OBJECT

private slots:
    void closingAnnouncesOnce()
    {
        Tabs tabs(4);
        tabs.closeTab(3);
        tabs.log.clear();
        tabs.setCurrentIndex(1);
        QCOMPARE(std::exchange(tabs.log, {}), "from 0 to 1 ");
        tabs.closeTab(1);
        // Page 1 is left, and page 2 moves up into position 1, hence the same number twice. A
        // second announcement would make the log longer.
        QCOMPARE(tabs.log, "from 1 to 1 ");
        QCOMPARE(tabs.currentWidget(), tabs.pages[2]);
        // The page is deleted with a delay, so this waits for the pointer to become null.
        QTRY_VERIFY(!tabs.pages[1]);
    }

    void aPageMayRefuse()
    {
        Tabs tabs(2);
        tabs.pages[0]->refuses = true;
        tabs.closeTab(0);
        QVERIFY(tabs.count() == 2 && tabs.tabBar()->isVisible() && tabs.log.isEmpty());
        tabs.closeTab(1);
        QVERIFY(tabs.count() == 1 && !tabs.tabBar()->isVisible());
    }

    void pagesFollowTheirTabs()
    {
        Tabs tabs(3);
        tabs.tabBar()->moveTab(0, 2);
        QCOMPARE(tabs.widget(2), tabs.pages[0]);
        QCOMPARE(tabs.currentWidget(), tabs.pages[0]);
    }

    void onlyFlaggedTabsCloseByMouse()
    {
        Tabs tabs(2);
        MyTabBar *bar = tabs.tabBar();
        tabs.setTabFlags(1, MyTabBar::Closable);
        // Changing the text must not lose the flag set before it.
        tabs.setTabText(1, "renamed");
        QSignalSpy requests(bar, &QTabBar::tabCloseRequested);
        // Tab 0 has no flag and must ignore the middle click, so the one request is for tab 1.
        for (int index : { 0, 1 })
            QTest::mouseClick(bar, Qt::MiddleButton, {}, bar->tabRect(index).center());
        QCOMPARE(requests.size(), 1);
        QCOMPARE(requests[0][0].toInt(), 1);
    }

    void floatingBarsFollowTheirPage()
    {
        Page page;
        page.show();
        // As a tool window the bar floats on its own and is shown and hidden separately from the
        // page.
        page.bar->setWindowFlags(Qt::Tool);
        page.bar->show();
        page.changeVisibility(true);
        page.changeVisibility(false);
        // Hiding the bar along with its page must not count as the user's wish, or it wouldn't
        // come back with the page. Hiding it while the page is visible does count.
        QVERIFY(!page.bar->isVisible() && page.toolBarsVisible);
        page.changeVisibility(true);
        QVERIFY(page.bar->isVisible());
        page.bar->hide();
        QVERIFY(!page.toolBarsVisible);
    }

    void photosOfOneSeriesCanBeToldApart()
    {
        NarrowBar bar;
        bar.addTab("Browser");
        for (int number = 101; number < 120; ++number) {
            // Gives "DSC_0101.JPG" to "DSC_0119.JPG", names that differ only in their last digits.
            const QString name = QString("DSC_%1.JPG").arg(number, 4, 10, QChar('0'));
            bar.setTabToolTip(bar.addTab(name), "/photos/" + name);
        }
        bar.setTabText(2, "* " + bar.tabText(2));
        // Twenty tabs share 1000 pixels, about 50 each, so the names must be shortened. What is
        // left of them has to remain distinct.
        bar.resize(1000, 30);
        bar.show();
        QVERIFY(QTest::qWaitForWindowExposed(&bar, testing::patienceMs));
        QCOMPARE(bar.shownText(0), "Browser");
        QSet<QString> texts;
        for (int index = 1; index < bar.count(); ++index)
            texts << bar.shownText(index);
        QCOMPARE(texts.size(), bar.count() - 1);
        QVERIFY(bar.shownText(1) != bar.tabText(1));
        QCOMPARE(bar.shownText(2), bar.tabText(2)); // with the mark of unsaved changes
    }

    void hiddenTabsComeBackInPlace()
    {
        MyTabWidgetEx tabs;
        QWidget *pages[3];
        for (QWidget *&page : pages)
            tabs.addTab(page = new QWidget, QString::number(tabs.count()));
        // Page 1 returns while page 0 is still hidden, so its place can't simply be its old index.
        // The second round of showing must not add the pages again.
        for (bool visible : { false, true, true }) {
            tabs.setTabVisible(pages[1], visible);
            tabs.setTabVisible(pages[0], visible);
            QCOMPARE(tabs.count(), visible ? 3 : 1);
        }
        QCOMPARE(tabs.tabText(0) + tabs.tabText(1) + tabs.tabText(2), "012");
    }
};

TEST_CLASS(TabWidgetsTest)
#include "tabwidgets_test.moc"
