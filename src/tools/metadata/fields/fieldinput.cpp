#include "tools/metadata/fields/fieldinput.h"

#include "core/icons.h"
#include "tools/metadata/fields/valuecombo.h"

#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QToolButton>

static void markChanged(QWidget *control, bool differs)
{
    QFont font = control->font();
    if (font.bold() != differs) {
        font.setBold(differs);
        control->setFont(font);
    }
}

static QGridLayout *gridWithoutMargins(QWidget *widget)
{
    auto *grid = new QGridLayout(widget);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(0);
    return grid;
}

FieldInput::FieldInput(QWidget *parent)
    : QWidget(parent)
    , label(new QLabel(this))
    , menuButton(new QToolButton(this))
{
    menuButton->setIcon(namedIcon("arrow_right.png"));
    menuButton->setToolTip(tr("Insert"));
    menuButton->setFocusPolicy(Qt::ClickFocus);
    connect(menuButton, &QToolButton::clicked, this,
        [this] { emit menuRequested(menuButton->mapToGlobal(menuButton->rect().topRight())); });
}

void FieldInput::setLabelText(const QString &text)
{
    label->setText(text);
    label->setVisible(!text.isEmpty());
}

void FieldInput::setMenuButtonHidden(bool hidden)
{
    menuButton->setHidden(hidden);
}

void FieldInput::showLoaded(const QStringList &values, const QString &separator)
{
    writeSilently([&] { showValues(takesSeveral() ? values : QStringList(values.join(separator))); });
    loaded = this->values();
}

void FieldInput::writeSilently(const std::function<void()> &write)
{
    autoCorrect.stop();
    const QScopedValueRollback<bool> ownChange(autoCorrect.enabled, false);
    write();
}

LineInput::LineInput(QWidget *parent)
    : FieldInput(parent)
    , line(new ValueCombo(this))
    , hintLabel(new QLabel(this))
{
    auto *grid = gridWithoutMargins(this);
    auto *caption = new QHBoxLayout;
    caption->setSpacing(fontMetrics().averageCharWidth());
    caption->addWidget(label);
    caption->addWidget(hintLabel);
    caption->addStretch();
    grid->addLayout(caption, 0, 0, 1, 2);
    grid->addWidget(line, 1, 0);
    grid->addWidget(menuButton, 1, 1);
    label->setBuddy(line);
    hintLabel->setMinimumWidth(1); // a narrow panel may cut it
    hintLabel->hide();
    setFocusProxy(line);
    connect(line, &ValueCombo::edited, this, &LineInput::checkChange);
    autoCorrect.attach(line);
}

QLineEdit *LineInput::lineEdit() const
{
    return line->lineEdit();
}

void LineInput::setHint(const QString &hint)
{
    hintLabel->setText(hint);
    hintLabel->setVisible(!hint.isEmpty());
}

QStringList LineInput::values() const
{
    return { line->currentText() };
}

void LineInput::showValues(const QStringList &values)
{
    line->setEditText(values.value(0));
    lineEdit()->home(false);
    markChanged(lineEdit(), false);
}

void LineInput::checkChange()
{
    markChanged(lineEdit(), !isUntouched());
    emit changed(!isUntouched());
}

void LineInput::setText(const QString &text)
{
    writeSilently([&] {
        lineEdit()->selectAll();
        lineEdit()->insert(text);
    });
    checkChange();
}

void LineInput::insertText(const QString &text)
{
    writeSilently([&] {
        const int start = lineEdit()->hasSelectedText() ? lineEdit()->selectionStart() : lineEdit()->cursorPosition();
        lineEdit()->insert(text);
        lineEdit()->setSelection(start, lineEdit()->cursorPosition() - start);
    });
    checkChange();
}

void LineInput::commit()
{
    line->addCurrentTextToList();
}

TextInput::TextInput(QWidget *parent)
    : FieldInput(parent)
    , edit(new QPlainTextEdit(this))
{
    auto *grid = gridWithoutMargins(this);
    grid->addWidget(label, 0, 0);
    grid->addWidget(edit, 1, 0);
    grid->addWidget(menuButton, 1, 1, Qt::AlignTop);
    label->setBuddy(edit);
    edit->setTabChangesFocus(true);
    setFocusProxy(edit);
    connect(edit, &QPlainTextEdit::textChanged, this, [this] {
        if (autoCorrect.enabled)
            checkChange();
    });
    autoCorrect.attach(edit);
}

// toPlainText() would turn the non-breaking spaces of a caption into ordinary ones.
QStringList TextInput::values() const
{
    QString text = edit->document()->toRawText();
    return { text.replace(QChar::ParagraphSeparator, '\n').replace(QChar::LineSeparator, '\n') };
}

void TextInput::showValues(const QStringList &values)
{
    edit->setPlainText(values.value(0));
    markChanged(edit, false);
}

void TextInput::checkChange()
{
    const QScopedValueRollback<bool> ownChange(autoCorrect.enabled, false);
    markChanged(edit, !isUntouched());
    emit changed(!isUntouched());
}

void TextInput::setText(const QString &text)
{
    writeSilently([&] {
        edit->selectAll();
        edit->insertPlainText(text);
    });
    checkChange();
}

void TextInput::insertText(const QString &text)
{
    writeSilently([&] { edit->insertPlainText(text); });
    checkChange();
}

ListInput::ListInput(QWidget *parent)
    : FieldInput(parent)
    , line(new ValueCombo(this))
    , list(new QListWidget(this))
{
    auto *deleteButton = new QToolButton(this);
    deleteButton->setIcon(namedIcon("delete.png"));
    deleteButton->setToolTip(tr("Remove"));
    deleteButton->setEnabled(false);

    auto *grid = gridWithoutMargins(this);
    grid->addWidget(label, 0, 0);
    grid->addWidget(line, 1, 0);
    grid->addWidget(menuButton, 1, 1);
    grid->addWidget(list, 2, 0);
    grid->addWidget(deleteButton, 2, 1, Qt::AlignTop);
    label->setBuddy(line);
    setFocusProxy(line);

    line->returnAddsValues = true;
    list->setSelectionMode(QAbstractItemView::ContiguousSelection);
    connect(line, &ValueCombo::valuesEntered, this, &ListInput::addValues);
    connect(line, &ValueCombo::edited, this, [this] { emit changed(!isUntouched()); });
    connect(list, &QListWidget::itemSelectionChanged, this,
        [=] { deleteButton->setEnabled(!list->selectedItems().isEmpty()); });
    connect(deleteButton, &QToolButton::clicked, this, &ListInput::removeSelected);
    auto *deleteKey = new QShortcut(QKeySequence::Delete, list);
    deleteKey->setContext(Qt::WidgetShortcut);
    connect(deleteKey, &QShortcut::activated, this, &ListInput::removeSelected);
}

QStringList ListInput::listed() const
{
    QStringList values;
    for (int row = 0; row < list->count(); ++row)
        values.append(list->item(row)->text());
    return values;
}

QStringList ListInput::values() const
{
    QStringList values = listed();
    for (const QString &pending : line->pendingValues()) {
        if (!values.contains(pending))
            values.append(pending);
    }
    return values;
}

void ListInput::showValues(const QStringList &values)
{
    line->dropPendingValues();
    list->clear();
    list->addItems(values);
}

void ListInput::addValues(const QStringList &added)
{
    list->clearSelection();
    QStringList shown = listed();
    for (const QString &value : added) {
        if (value.isEmpty() || shown.contains(value))
            continue;
        auto *item = new QListWidgetItem(value, list);
        QFont font = list->font();
        font.setBold(true);
        item->setFont(font);
        list->setCurrentItem(item);
        shown.append(value);
        emit changed(true);
    }
}

void ListInput::removeSelected()
{
    const QList<QListWidgetItem *> items = list->selectedItems();
    qDeleteAll(items);
    if (!items.isEmpty())
        emit changed(true);
}

void ListInput::setText(const QString &text)
{
    line->lineEdit()->selectAll();
    line->lineEdit()->insert(text);
}

void ListInput::insertText(const QString &text)
{
    const int start = line->lineEdit()->cursorPosition();
    line->lineEdit()->insert(text);
    line->lineEdit()->setSelection(start, line->lineEdit()->cursorPosition() - start);
}

void ListInput::clear()
{
    line->lineEdit()->clear();
    list->clear();
    emit changed(true);
}

void ListInput::commit()
{
    line->enterPendingValues();
}

#include "moc_fieldinput.cpp"
