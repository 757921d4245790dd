// The quick-filter box of the browser's path bar, with its choice of fields and its recent searches.
#pragma once

#include "widgets/fields/searchlineedit.h"

class QMenu;
class QToolButton;

class ToolbarSearch : public SearchLineEdit {
    Q_OBJECT

public:
    explicit ToolbarSearch(QWidget *parent = nullptr);
    ~ToolbarSearch() override;

    // Newest first.
    QStringList recentSearches() const { return history; }

signals:
    void fullSearch(const QString &string);
    void backButtonPressed();
    void forwardButtonPressed();

public slots:
    void clearHistory();
    void save();

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    QToolButton *addButton(ActionPosition side);
    void addToHistory();
    void addMenuHeader(const QString &text);
    void aboutToShowMenu();
    void triggeredMenuAction(QAction *action);

    int maximumSaved = 10;
    QStringList history;
    QMenu *searchInMenu;
};
