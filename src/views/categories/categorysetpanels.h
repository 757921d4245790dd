// Rows of buttons, one for each category, that ask for it to be assigned to the selected files or taken from
// them. Bold: all of them carry it; italic: some do. GUI thread.
#pragma once

#include <QHash>
#include <QWidget>

class FlowLayout;
class QMenu;
class QToolButton;
struct TagRow;

// By itself, the members of one stored set.
class CategorySetPanel : public QWidget {
    Q_OBJECT

public:
    explicit CategorySetPanel(QWidget *parent = nullptr);

    void loadSet(int id);
    void removeCategory(int id);
    void setCategoryText(int id, const QString &label);
    QList<int> categoryIds() const { return buttons.keys(); }

    // The states are Qt::CheckState values by category id.
    virtual void updateCategories(const QHash<int, int> &states);
    virtual void setCategoryState(int id, bool set);

signals:
    void categoryRequested(int id, bool set);
    void categorySetRequested(int set_id, bool set);

protected:
    virtual void extendMenu(QMenu *menu);

    void addButton(int index, const TagRow &category); // -1 appends
    void addButtonById(int index, int id);
    void showState(int id, int state);
    bool hasCategory(int id) const { return buttons.contains(id); }
    void clear();

private:
    void showMenu(int id, const QPoint &globalPosition);

    int setId = -1;
    FlowLayout *flowLayout;
    QHash<int, QToolButton *> buttons;
};

// Every category that a selected file carries.
class AssignedSetPanel : public CategorySetPanel {
    Q_OBJECT

public:
    using CategorySetPanel::CategorySetPanel;

    void updateCategories(const QHash<int, int> &states) override;
    void setCategoryState(int id, bool set) override;

signals:
    void createSetRequested(const QList<int> &ids);

protected:
    void extendMenu(QMenu *menu) override;
};

// The categories that were assigned last.
class HistorySetPanel : public CategorySetPanel {
    Q_OBJECT

public:
    using CategorySetPanel::CategorySetPanel;

    QByteArray saveState() const;
    void restoreState(const QByteArray &state);

    void updateCategories(const QHash<int, int> &) override {}
    void setCategoryState(int id, bool set) override;

private:
    QList<int> history; // the most recent first
};

// The categories most often found together with the one just assigned.
class SuggestedSetPanel : public CategorySetPanel {
    Q_OBJECT

public:
    using CategorySetPanel::CategorySetPanel;

    void updateCategories(const QHash<int, int> &newStates) override;
    void setCategoryState(int id, bool set) override;

private:
    QHash<int, int> states;
};
