#include "items/templates/templatewidget.h"

#include "core/icons.h"
#include "items/templates/templatemodel.h"
#include "ui_templatewidget.h"
#include "widgets/dlghistorylist.h"

#include <QScopedValueRollback>

TemplateWidget::TemplateWidget(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::TemplateWidget)
{
    ui->setupUi(this);
    ui->horizontalLayout->insertSpacing(1, 16);
    ui->tbPresetSave->setIcon(namedIcon("cmd_save.png"));
    ui->tbPresetDel->setIcon(namedIcon("cmd_delete.png"));
    ui->tbPresetDel->setEnabled(false);

    TemplateModel *presets = TemplateManager::instance()->model;
    // A preset that goes, here or in another editor, must not make the box jump to its neighbour.
    connect(presets, &TemplateModel::rowsAboutToBeRemoved, this, [this](const QModelIndex &, int first, int last) {
        if (ui->cbPreset->currentIndex() >= first && ui->cbPreset->currentIndex() <= last)
            ui->cbPreset->setCurrentIndex(-1);
    });
    ui->cbPreset->setModel(presets);

    // Only the user's choice loads a preset; the index also changes when rows come and go.
    connect(ui->cbPreset, qOverload<int>(&QComboBox::activated), this, &TemplateWidget::onPreset);
    connect(ui->cbPreset, qOverload<int>(&QComboBox::currentIndexChanged), this,
        [this](int index) { ui->tbPresetDel->setEnabled(index > 0); });
    connect(ui->teText, &QTextEdit::textChanged, this, &TemplateWidget::onTextChanged);
    connect(ui->tbPresetSave, &QToolButton::clicked, this, &TemplateWidget::onSave);
    connect(ui->tbPresetDel, &QToolButton::clicked, this, &TemplateWidget::onDel);
    connect(ui->tbInsert, &QToolButton::clicked, this, &TemplateWidget::onInsert);
}

TemplateWidget::~TemplateWidget() = default;

QString TemplateWidget::text() const
{
    return ui->teText->toPlainText();
}

QTextEdit *TemplateWidget::textEdit() const
{
    return ui->teText;
}

void TemplateWidget::setText(const QString &text, const QString &newDefaultText)
{
    defaultText = newDefaultText;
    ui->cbPreset->setCurrentIndex(-1);
    ui->teText->setPlainText(text);
}

// A template may hold tags, which are part of its text.
void TemplateWidget::setPlainText(const QString &text)
{
    ui->teText->setPlainText(text);
}

void TemplateWidget::setInsertButton(QAbstractButton *button)
{
    ui->tbInsert->hide();
    ui->verticalLayout->removeItem(ui->horizontalLayout_4);
    ui->horizontalLayout_4->setParent(ui->verticalLayout);
    insertButton = button;
    if (button)
        connect(button, &QAbstractButton::clicked, this, &TemplateWidget::onInsert);
}

void TemplateWidget::setPresetsVisible(bool visible)
{
    ui->widget->setVisible(visible);
}

void TemplateWidget::onInsert()
{
    const QWidget *anchor = insertButton ? insertButton.data() : ui->tbInsert;
    showTemplateMenu(anchor->mapToGlobal(anchor->rect().topRight()), ui->teText, menuFlags);
}

void TemplateWidget::onDel()
{
    if (ui->cbPreset->currentIndex() > 0)
        ui->cbPreset->removeItem(ui->cbPreset->currentIndex());
}

void TemplateWidget::onSave()
{
    QStringList names;
    for (int row = 1; row < ui->cbPreset->count(); ++row)
        names.append(ui->cbPreset->itemText(row));
    if (const QString name = DlgHistoryList::askName(this, names); !name.isEmpty())
        savePreset(name);
}

void TemplateWidget::savePreset(const QString &name)
{
    TemplateModel *presets = TemplateManager::instance()->model;
    int row = ui->cbPreset->findText(name);
    if (name.isEmpty() || row == 0)
        return;
    if (row < 0) {
        row = 1;
        presets->insertRow(row);
        presets->setData(presets->index(row), name);
    }
    presets->setData(presets->index(row), text(), Qt::UserRole);
    ui->cbPreset->setCurrentIndex(row);
    presets->save();
}

void TemplateWidget::onPreset(int index)
{
    const QScopedValueRollback<bool> applying(applyingPreset, true);
    ui->teText->setPlainText(index == 0 ? defaultText : ui->cbPreset->itemData(index).toString());
}

void TemplateWidget::onTextChanged()
{
    if (!applyingPreset)
        ui->cbPreset->setCurrentIndex(-1);
}

#include "moc_templatewidget.cpp"
