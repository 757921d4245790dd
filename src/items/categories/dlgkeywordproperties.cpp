/*
 * Runs a modal dialog on a copy of a category's properties and hands the values back only when it
 * is accepted. The constructor fills the fields from the record, which stays in before as the
 * baseline for later checks. A parent that would make a loop is undone as soon as the tree closes,
 * while name and shortcut are checked in accept(). editProperties() owns the dialog from creation
 * to deletion.
 */
#include "items/categories/dlgkeywordproperties.h"

#include "core/settingshelper.h"
#include "items/categories/simplecategorymodel.h"
#include "ui_dlgkeywordproperties.h"
#include "widgets/notice.h"

DlgKeywordProperties::DlgKeywordProperties(QWidget *parent, const KeywordProperties &record)
    : QDialog(parent)
    , ui(new Ui::DlgKeywordProperties)
    , model(new SimpleCategoryModel(true, this))
    , before(record)
{
    ui->setupUi(this);
    // The model has to be set before showFirstParent(), which selects one of its indexes.
    ui->cbParent->setModel(model);
    ui->cbParent->setTreeView();
    static_cast<QTreeView *>(ui->cbParent->view())->expand(model->index(0, 0));
    showFirstParent();
    ui->leLabel->setText(record.label);
    ui->leLabel->selectAll();
    ui->teDescription->setPlainText(record.description);
    ui->leShortcut->setKeySequence(QKeySequence(record.shortcut));
    ui->cbHidden->setChecked(record.hidden);

    connect(ui->tbRemove, &QToolButton::clicked, ui->leShortcut, &QKeySequenceEdit::clear);
    // Queued, so that the box has finished closing before the slot resets its index or opens a
    // message.
    connect(
        ui->cbParent, &MyTreeViewComboBox::closed, this, &DlgKeywordProperties::onParentChanged, Qt::QueuedConnection);
}

DlgKeywordProperties::~DlgKeywordProperties() = default;

void DlgKeywordProperties::showFirstParent()
{
    CategoryNode *parent = CategoryManager::instance()->nodeOfCategory(before.parent);
    // When no node is found for the parent, the first row of the tree stands in.
    ui->cbParent->setCurrentModelIndex(parent ? model->indexOf(parent) : model->index(0, 0));
}

void DlgKeywordProperties::onParentChanged()
{
    const CategoryNode *category = CategoryManager::instance()->nodeOfCategory(before.category);
    // contains() is also true for the category itself, so neither it nor anything below it can
    // become its parent. Without a node there is nothing to form a loop with.
    if (!category || !category->contains(model->nodeFromIndex(ui->cbParent->currentModelIndex())))
        return;
    showFirstParent();
    showMessage(this, tr("Parent category"), tr("This parent is already a child of current category!"));
}

// A key that a command of the window has would work for neither. A second key of a label goes to who wants it.
static const QAction *commandWithKey(const QKeySequence &key, const QWidget *window)
{
    // Searches the actions of the given widget and of all its ancestors. An empty key is left out,
    // since it would equal the shortcut of every action that has none.
    for (; window && !key.isEmpty(); window = window->parentWidget()) {
        for (const QAction *action : window->actions()) {
            if (action->shortcut() == key)
                return action;
        }
    }
    return nullptr;
}

void DlgKeywordProperties::accept()
{
    const QKeySequence key = ui->leShortcut->keySequence();
    // An unchanged key isn't looked up, so whatever holds it already can't block a change of the
    // label. The search begins at the dialog's parent.
    const QAction *command = key == QKeySequence(before.shortcut) ? nullptr : commandWithKey(key, parentWidget());
    const CategoryNode *parent = model->nodeFromIndex(ui->cbParent->currentModelIndex());
    // For a new category, one that is there already is what was meant.
    const QString refusal = parent && before.category >= 0
        ? CategoryManager::instance()->refusalOfName(parent, ui->leLabel->text(), before.category)
        : QString();
    // The name is checked before the shortcut, so one message appears at a time, and the focus
    // goes to the field it is about.
    if (!refusal.isEmpty()) {
        ui->leLabel->setFocus();
        return showMessage(this, tr("Category"), refusal);
    }
    if (!command)
        return QDialog::accept();
    ui->leShortcut->setFocus();
    showMessage(this, tr("Shortcut"),
        tr("%1 is already assigned to:\n%2")
            .arg(key.toString(QKeySequence::NativeText), '[' + command->iconText() + ']'));
}

KeywordProperties DlgKeywordProperties::values() const
{
    const CategoryNode *parent = model->nodeFromIndex(ui->cbParent->currentModelIndex());
    // If the box has no node, the parent stays what it was.
    return { ui->leLabel->text(), before.category, parent ? parent->tagId : before.parent,
        ui->teDescription->toPlainText(), ui->cbHidden->isChecked(),
        ui->leShortcut->keySequence().toString(QKeySequence::PortableText) };
}

bool DlgKeywordProperties::editProperties(QWidget *parent, KeywordProperties &record)
{
    // exec() runs an event loop in which the parent window can be destroyed and take the dialog
    // along. The pointer is then null, and the record stays untouched.
    const QPointer<DlgKeywordProperties> dialog = new DlgKeywordProperties(parent, record);
    SettingsHelper helper("KeywordProp");
    restoreDialogState(helper, dialog);
    const bool accepted = dialog->exec() == Accepted;
    if (!dialog)
        return false;
    // The values come from the widgets, so they are read before the dialog is deleted.
    if (accepted)
        record = dialog->values();
    saveDialogState(helper);
    delete dialog.data();
    return accepted;
}

#include "moc_dlgkeywordproperties.cpp"
