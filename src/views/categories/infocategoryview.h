// The category tree with a check mark on what the selected files carry, below an entry line and a menu of
// options: the "Categories" dock and, compact and not editable, a tab of the viewer's info pane.
// It starts hidden. GUI thread.
#pragma once

#include "items/model/selectionsource.h"

#include <QHash>
#include <QWidget>

class CategoryCompleterModel;
class EditableTags;
class InfoCategoryProxyModel;
class InfoCategoryTreeView;
class ItemModel;
class MyLineEdit;
class QLineEdit;
class QMenu;
class QToolButton;

class InfoCategoryView : public QWidget {
    Q_OBJECT

public:
    explicit InfoCategoryView(QWidget *parent = nullptr);

    // Shows the categories of the selection; true when it holds a file of the catalog.
    bool ensureModel(const SelectionSource &source);
    void checkAndSave();
    // False while no file of the catalog is shown: the caller then assigns them by other means.
    bool toggleCategories(const QList<int> &ids, bool set);

    // The category of that name, or a new one, for which a dialog asks. False when it was not assigned.
    bool assignTyped(const QString &text);

    void setEditable(bool on) { editable = on; } // before the first ensureModel
    void setCompact(bool on);
    void bindTagEditor(ItemModel *model, QItemSelectionModel *selectionModel);

    InfoCategoryTreeView *treeView() const { return tree; }
    QLineEdit *entryLine() const; // the tag editor's input, when that stands in its place
    // What categoryUpdated would tell now, for a listener that comes late. False without files.
    bool currentStates(QHash<int, int> &states) const;

signals:
    // By category id, Qt::Checked when all files carry it and Qt::PartiallyChecked when some do.
    void categoryUpdated(const QHash<int, int> &list);
    void filesCleared(); // in place of categoryUpdated, when no file of the catalog is selected
    void categoryChanged(int id, bool set);
    void settingsChanged();
    void settingsRequested(int page); // for the window: open the settings dialog

public slots:
    void setCategory(int id, bool set);
    void assignCategorySet(int set_id, bool set);

private slots:
    void onTextEdited(const QString &text);
    void onTextActivated(const QModelIndex &idx);
    void onTextReturnPressed();
    void onAssignmentsChanged();
    void onClearAll();
    void onClearOrphaned();
    void onButtonMenu();
    void onSearchMode(int mode);
    void onActionMode(int mode);
    void onHideAssigned(bool value);

private:
    enum ActionMode { AssignCategory = 0, OpenTree = 1 };

    QWidget *createEntry();
    QMenu *createMenu();
    void createModel();
    void updateFileStates(ItemModel *list, const QHash<int, QPersistentModelIndex> &files);
    bool askAndCreate(const QString &label);
    void reveal(int tagId);
    void setEntryTextLater(const QString &text);

    InfoCategoryTreeView *tree;
    InfoCategoryProxyModel *model = nullptr;
    MyLineEdit *lineEdit = nullptr;
    EditableTags *tagEditor = nullptr;
    CategoryCompleterModel *completions = nullptr;
    QWidget *bar;
    int actionMode = AssignCategory;
    bool expanded = true;
    bool editable = true;
};
