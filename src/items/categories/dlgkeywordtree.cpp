/*
 * Shows the category tree in a modal dialog and returns the tag id of the selected row, or
 * nothing. The purpose and the given ids go to a model that disables forbidden rows through
 * flags(). Both the double click and the final result test that flag, so a disabled row is never
 * returned.
 */
#include "items/categories/dlgkeywordtree.h"

#include "core/settingshelper.h"
#include "items/categories/simplecategorymodel.h"
#include "ui_dlgkeywordtree.h"

namespace {

class MyCategoryModel : public SimpleCategoryModel {
public:
    MyCategoryModel(const QList<int> &tagIds, DlgKeywordTree::Purpose purpose, QObject *parent)
        : SimpleCategoryModel(true, parent)
        , excluded(tagIds)
        , purpose(purpose)
    {
    }

    Qt::ItemFlags flags(const QModelIndex &index) const override
    {
        const CategoryNode *target = nodeFromIndex(index);
        const bool isMerge = purpose == DlgKeywordTree::MergeTarget;
        for (int tagId : excluded) {
            CategoryNode *node = CategoryManager::instance()->nodeOfCategory(tagId);
            // A merge rules out just the given categories, and those below them stay open to
            // choice. For a move, isForbiddenParent() decides for each category that is to move.
            if (isMerge ? target == node : isForbiddenParent(index, indexOf(node)))
                return Qt::NoItemFlags;
        }
        return isMerge && target && target->tagId < 0 ? Qt::NoItemFlags : SimpleCategoryModel::flags(index);
    }

private:
    const QList<int> excluded;
    const DlgKeywordTree::Purpose purpose;
};

} // namespace

std::optional<int> DlgKeywordTree::select(QWidget *parent, const QList<int> &tagIds, Purpose purpose)
{
    const QPointer<QDialog> dialog = new QDialog(parent);
    Ui::DlgKeywordTree ui;
    ui.setupUi(dialog);
    if (purpose == MergeTarget)
        dialog->setWindowTitle(QCoreApplication::translate("DlgKeywordTree", "Merge with which category?"));
    auto *model = new MyCategoryModel(tagIds, purpose, dialog);
    ui.treeView->setModel(model);
    ui.treeView->expand(model->index(0, 0));
    QObject::connect(ui.treeView, &QTreeView::doubleClicked, dialog, [&](const QModelIndex &index) {
        if (index.flags() & Qt::ItemIsEnabled)
            dialog->accept();
    });

    SettingsHelper helper("KeywordTree");
    restoreDialogState(helper, dialog);
    const bool accepted = dialog->exec() == QDialog::Accepted;
    // If the dialog was destroyed during exec(), its tree view and model went with it, so nothing
    // below may touch them.
    if (!dialog)
        return std::nullopt;
    saveDialogState(helper);

    // The selected row, since the focus alone makes the first one current.
    const QModelIndex chosen = ui.treeView->selectionModel()->selectedIndexes().value(0);
    std::optional<int> tagId;
    // Without a selection the index is invalid and has no flags, so accepting the dialog then
    // gives no id. The id is copied before the dialog, which owns the model, is deleted.
    if (accepted && (chosen.flags() & Qt::ItemIsEnabled))
        tagId = model->nodeFromIndex(chosen)->tagId;
    delete dialog;
    return tagId;
}
