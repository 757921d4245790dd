#include "views/fields/mytemplatecomboedit.h"

#include "core/icons.h"
#include "items/templates/templatemenu.h"
#include "widgets/fields/combohistory.h"
#include "widgets/fields/myfixedcombobox.h"

MyTemplateComboEdit::MyTemplateComboEdit(QWidget *parent)
    : QWidget(parent)
    , menuFlags(TemplateMenuNoFileIndex | TemplateMenuNoZoom)
    , combo(new MyFixedComboBox(this))
{
    combo->setEditable(true);
    combo->setCompleter(nullptr);
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    auto *button = new QToolButton(this);
    button->setIcon(namedIcon("arrow_right.png"));
    button->setToolTip(tr("Insert"));
    button->setMinimumHeight(22);

    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(combo, 1);
    row->addWidget(button);
    setFocusPolicy(Qt::StrongFocus);
    setFocusProxy(combo);

    connect(combo, &QComboBox::editTextChanged, this, &MyTemplateComboEdit::templateChanged);
    connect(button, &QToolButton::clicked, this, [this, button] {
        showTemplateMenu(button->mapToGlobal(button->rect().topRight()), combo->lineEdit(), menuFlags);
    });
}

QString MyTemplateComboEdit::templateText() const
{
    return combo->currentText();
}

void MyTemplateComboEdit::setTemplate(const QString &text)
{
    if (text == templateText())
        return;
    moveToTopOfHistory(combo, text);
    emit templateChanged(text);
}

QStringList MyTemplateComboEdit::history(int count) const
{
    QStringList templates;
    for (int i = 0; i < combo->count() && i != count; ++i)
        templates.append(QDir::fromNativeSeparators(combo->itemText(i)));
    if (const QString inUse = QDir::fromNativeSeparators(templateText()); !inUse.isEmpty()) {
        templates.removeOne(inUse);
        templates.prepend(inUse);
    }
    return templates;
}

void MyTemplateComboEdit::addHistory(const QStringList &templates)
{
    const QSignalBlocker blocker(combo);
    for (const QString &text : templates)
        combo->addItem(QDir::toNativeSeparators(text));
}

#include "moc_mytemplatecomboedit.cpp"
