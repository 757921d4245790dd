/*
 * Edits the list of folder rules in place: one delegate offers a choice of two words, the other a
 * line for a path. The choice lives in the cell twice, as a bool and as its word, while a path is
 * just the displayed text. Typing in the path writes to the model at once, which in turn calls
 * back into the open editor.
 */
#include "settings/catalog/folderruledelegates.h"

#include "settings/catalog/patheditwidget.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QLineEdit>

// The context is named because the class has no Q_OBJECT and so no translation context of its own.
QString ChoiceItemDelegate::choiceText(bool included)
{
    return included ? QCoreApplication::translate("DlgSettingsCache", "Included")
                    : QCoreApplication::translate("DlgSettingsCache", "Excluded");
}

QWidget *ChoiceItemDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const
{
    auto *choice = new QComboBox(parent);
    // The order makes the index equal the bool: 0 is excluded, 1 is included.
    choice->addItems({ choiceText(false), choiceText(true) });
    return choice;
}

void ChoiceItemDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    static_cast<QComboBox *>(editor)->setCurrentIndex(index.data(Qt::UserRole).toBool());
}

void ChoiceItemDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    const bool included = static_cast<QComboBox *>(editor)->currentIndex() == 1;
    model->setData(index, included, Qt::UserRole);
    model->setData(index, choiceText(included), Qt::DisplayRole);
}

QWidget *PathItemDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const
{
    // The focus is in the line, so the view does not notice when it leaves the editor.
    auto *editor = new PathEditWidget(parent);
    // commitData is a non-const signal, but createEditor() is const.
    auto *self = const_cast<PathItemDelegate *>(this);
    connect(editor->line, &QLineEdit::textChanged, self, [=] { emit self->commitData(editor); });
    return editor;
}

void PathItemDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    QLineEdit *line = static_cast<PathEditWidget *>(editor)->line;
    // Each keystroke comes back here through the model. Setting the same text again would move the
    // cursor to the end.
    if (line->text() != index.data().toString())
        line->setText(index.data().toString());
}

void PathItemDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    model->setData(index, static_cast<PathEditWidget *>(editor)->line->text(), Qt::DisplayRole);
}
