// The main window's tabs: what they are called, how they look, and which pages they hold. Pages are
// opened and closed by PageManager.
#pragma once

#include "widgets/tabs/mytabwidget.h"

class AbstractWindow;
class BaseViewWindow;

class PageTabs : public MyTabWidget {
    Q_OBJECT

public:
    explicit PageTabs(QWidget *parent);

    // The page becomes the current one. flags: MyTabBar::TabFlag.
    void insertPage(int index, AbstractWindow *page, int flags);
    AbstractWindow *page(int index) const;
    AbstractWindow *currentPage() const { return page(currentIndex()); }

    template <class Page>
    QList<Page *> pages() const
    {
        QList<Page *> found;
        for (int i = 0; i < count(); ++i) {
            if (auto *match = qobject_cast<Page *>(widget(i)))
                found.append(match);
        }
        return found;
    }

    QList<BaseViewWindow *> viewers() const;
    BaseViewWindow *findViewerOf(const QString &path) const;

    // Brings up the page's floating bars and names the window after it.
    void activatePage(AbstractWindow *page);

    // The settings dialog shows its values before they are stored.
    void applyOptions(int maxLength, bool inCharacters, bool closeButtons, int iconKind);
    void applyStoredOptions();
    // Also while a page is in full screen, where the bar stays hidden.
    void updateBar();
    void setBarSuppressed(bool suppressed);

    static QString tabText(const QString &path, int limit);

signals:
    void captionChanged(const QString &caption);

private:
    void updateTab(AbstractWindow *page);

    int textLimit = 0;
    int iconKind = 0; // as AppSettings::tabThumb
    bool barSuppressed = false;
};
