#include "items/categories/dlgkeywordtree.h"

#include "core/settingshelper.h"
#include "items/categories/simplecategorymodel.h"
#include "ui_dlgkeywordtree.h"

namespace {

class MyCategoryModel : public SimpleCategoryModel {
public:
    MyCategoryModel(const QList<int> &tagIds, QObject *parent) : SimpleCategoryModel(true, parent), excluded(tagIds) {}

    Qt::ItemFlags flags(const QModelIndex &index) const override
    {
        for (int tagId : excluded) {
            if (isForbiddenParent(index, indexOf(CategoryManager::instance()->nodeOfCategory(tagId))))
                return Qt::NoItemFlags;
        }
        return SimpleCategoryModel::flags(index);
    }

private:
    const QList<int> excluded;
};

} // namespace

std::optional<int> DlgKeywordTree::selectParent(QWidget *parent, const QList<int> &tagIds)
{
    const QPointer<QDialog> dialog = new QDialog(parent);
    Ui::DlgKeywordTree ui;
    ui.setupUi(dialog);
    auto *model = new MyCategoryModel(tagIds, dialog);
    ui.treeView->setModel(model);
    ui.treeView->expand(model->index(0, 0));
    QObject::connect(ui.treeView, &QTreeView::doubleClicked, dialog, [&](const QModelIndex &index) {
        if (index.flags() & Qt::ItemIsEnabled)
            dialog->accept();
    });

    SettingsHelper helper("KeywordTree");
    restoreDialogState(helper, dialog);
    const bool accepted = dialog->exec() == QDialog::Accepted;
    if (!dialog)
        return std::nullopt;
    saveDialogState(helper);

    // The selected row, since the focus alone makes the first one current.
    const QModelIndex chosen = ui.treeView->selectionModel()->selectedIndexes().value(0);
    std::optional<int> tagId;
    if (accepted && (chosen.flags() & Qt::ItemIsEnabled))
        tagId = model->nodeFromIndex(chosen)->tagId;
    delete dialog;
    return tagId;
}
