// The content of the "Category Sets" dock: buttons that assign categories to the selected files. It writes
// nothing itself but asks the category panel, which reports the states back. Its panels are built when it is
// first shown. GUI thread.
#pragma once

#include <QHash>
#include <QPointer>
#include <QWidget>

#include <functional>

// Holds what the entry, the layout bar and the panels share. The pointers to single panels stay
// null until the panels are built; what has to reach the panels before that waits in historyState
// or inside panelView. Private slots answer the category view, the category manager and the
// widget's own controls, and one slot for changed categories can be called from outside as well.
class ActionPanelItem;
class AssignedSetPanel;
class CategorySetPanel;
class CategorySetPanelView;
class HistorySetPanel;
class InfoCategoryView;
class ItemModel;
class MyLineEdit;
class QBoxLayout;
class QComboBox;
class QItemSelectionModel;
class QSettings;
class QToolButton;
struct CategoryNode;

class CategorySets : public QWidget {
    Q_OBJECT

public:
    explicit CategorySets(QWidget *parent = nullptr);

    // A null selection model only drops the connection to the one before.
    void setSelectionModel(ItemModel *model, QItemSelectionModel *selectionModel);
    void setCategoryView(InfoCategoryView *view);
    // May come before the panels exist; the values are then kept until they are built.
    void restoreState(QSettings &settings);
    void saveState(QSettings &settings) const;

public slots:
    // Builds the panels if there are none, even while hidden, so that the history misses nothing.
    void onCategoryChanged(int id, bool set);

signals:
    void categoryRequested(int id, bool set);
    void categorySetRequested(int id, bool set);

protected:
    void showEvent(QShowEvent *event) override;

private slots:
    void onCategoryUpdated(const QHash<int, int> &states);
    void onCategoryEdited(const CategoryNode *node);
    // Checks the panels against the catalog later, from the event loop.
    void onCategoryRemoved();
    void onFilesCleared();
    void onSettingsChanged();
    void onUpdatePanel();
    void onSettings();
    void onCreateSetRequested(const QList<int> &ids);
    void onLayout(int index);
    void onSaveLayout();
    void onRemoveLayout();
    void onRenameLayout();
    void onTextChanged(const QString &text);
    void onTextActivated(const QModelIndex &index);
    void onTextReturnPressed();

private:
    using Layout = QPair<QString, QByteArray>; // name and panel order
    using Layouts = QList<Layout>;

    QBoxLayout *createEntryRow();
    QBoxLayout *createLayoutBar(bool onTop);
    void buildPanels();
    void rebuildPanels();
    // Puts the panel into an item for panelView and adds it to panels.
    ActionPanelItem *addPanel(CategorySetPanel *panel, const QString &title, int id);
    void setPanelsEnabled(bool enabled);
    QString askLayoutName(const QString &proposal);
    // Empty if nothing is stored or the version differs.
    static Layouts storedLayouts();
    // Reads the stored layouts anew, applies the change and writes them back.
    void changeLayouts(const std::function<void(Layouts &)> &change);
    void listLayouts(int current);
    void updateLayoutButtons();

    QPointer<InfoCategoryView> categoryView;
    // A QPointer, as the model may be deleted before the next one is set.
    QPointer<QItemSelectionModel> selection;
    CategorySetPanelView *panelView;
    QList<CategorySetPanel *> panels; // empty until they are built
    AssignedSetPanel *assignedPanel = nullptr;
    HistorySetPanel *historyPanel = nullptr;
    // The history's saved state while there is no panel to hold it.
    QByteArray historyState;

    MyLineEdit *entry = nullptr;
    bool hideAssigned = false;
    // Set while a check for removed categories is queued.
    bool removalPending = false;

    // In the order of the box's entries from 1 on.
    Layouts layouts;
    QComboBox *layoutCombo = nullptr;
    QToolButton *removeLayoutButton = nullptr;
    QToolButton *renameLayoutButton = nullptr;
};
