#include "settings/pages/thumbnaillabeleditor.h"

#include "core/thumbappearance.h"
#include "items/templates/infofields.h"
#include "items/templates/templatemenu.h"
#include "settings/pages/itemcolors.h"
#include "ui_thumbnaillabeleditor.h"

static int fieldOf(const QListWidgetItem *item)
{
    return item->data(Qt::UserRole).toInt();
}

static void showColor(MyColorButton *button, const QColor &color)
{
    const QSignalBlocker notByTheUser(button);
    button->setUndefined(!color.isValid());
    button->setCurrentColor(color);
}

ThumbnailLabelEditor::ThumbnailLabelEditor(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::ThumbnailLabelEditor)
{
    ui->setupUi(this);
    QListWidget *available = ui->lwOrgThumbLabel, *lines = ui->lwThumbLabel;
    connect(available, &QListWidget::itemSelectionChanged, this,
        [=] { ui->pbLabelAdd->setEnabled(!available->selectedItems().isEmpty()); });
    connect(available, &QListWidget::itemDoubleClicked, this, &ThumbnailLabelEditor::addLabelLine);
    connect(ui->pbLabelAdd, &QToolButton::clicked, this, [=] {
        for (QListWidgetItem *item : available->selectedItems())
            addLabelLine(item);
    });
    connect(lines, &QListWidget::currentItemChanged, this, &ThumbnailLabelEditor::showCurrentLine);
    connect(lines, &QListWidget::itemDoubleClicked, this, &ThumbnailLabelEditor::removeLabelLine);
    connect(ui->pbLabelDel, &QToolButton::clicked, this, [=] { removeLabelLine(lines->currentItem()); });
    connect(ui->pbLabelUp, &QToolButton::clicked, this, [this] { moveCurrentLine(-1); });
    connect(ui->pbLabelDown, &QToolButton::clicked, this, [this] { moveCurrentLine(1); });

    connect(ui->cpLabelColor, &MyColorButton::colorChanged, this,
        [this](const QColor &color) { colorCurrentLine(Qt::ForegroundRole, color); });
    connect(ui->cpLabelBackColor, &MyColorButton::colorChanged, this,
        [this](const QColor &color) { colorCurrentLine(Qt::BackgroundRole, color); });
    connect(ui->pbLabelReset, &QPushButton::clicked, this, [this] {
        colorCurrentLine(Qt::ForegroundRole, {});
        colorCurrentLine(Qt::BackgroundRole, {});
        showCurrentLine();
    });

    connect(ui->leCustomLabel, &QLineEdit::textChanged, this, &ThumbnailLabelEditor::onCustomLabelChanged);
    connect(ui->pbCustomLabel, &QToolButton::clicked, this, [this] {
        showTemplateMenu(ui->pbCustomLabel->mapToGlobal(ui->pbCustomLabel->rect().topRight()), ui->leCustomLabel,
            TemplateMenuNoFileIndex | TemplateMenuNoCatalogFields | TemplateMenuNoZoom | TemplateMenuNoCounter
                | TemplateMenuXmp);
    });
}

ThumbnailLabelEditor::~ThumbnailLabelEditor() = default;

void ThumbnailLabelEditor::load(const ThumbAppearance &appearance)
{
    customLabels = appearance.customLabels;
    fillInfoFieldList(ui->lwOrgThumbLabel, ui->lwThumbLabel, appearance.thumbLabels.toList());
    int row = 0;
    for (int i = 0; i < appearance.thumbLabels.size(); ++i) {
        if (!infoFieldId(appearance.thumbLabels[i]))
            continue; // the list has left it out
        QListWidgetItem *line = ui->lwThumbLabel->item(row++);
        setItemColor(line, Qt::ForegroundRole, appearance.labelColors.value(i));
        setItemColor(line, Qt::BackgroundRole, appearance.labelBColors.value(i));
    }
    showCurrentLine();
}

void ThumbnailLabelEditor::store(ThumbAppearance &appearance) const
{
    appearance.customLabels = customLabels;
    appearance.thumbLabels.clear();
    appearance.labelColors.clear();
    appearance.labelBColors.clear();
    for (int row = 0; row < ui->lwThumbLabel->count(); ++row) {
        const QListWidgetItem *line = ui->lwThumbLabel->item(row);
        appearance.thumbLabels << fieldOf(line);
        appearance.labelColors << itemColor(line, Qt::ForegroundRole);
        appearance.labelBColors << itemColor(line, Qt::BackgroundRole);
    }
}

void ThumbnailLabelEditor::addLabelLine(QListWidgetItem *available)
{
    ui->lwThumbLabel->addItem(available->clone());
    available->setSelected(false);
    available->setHidden(true);
}

void ThumbnailLabelEditor::removeLabelLine(QListWidgetItem *line)
{
    if (!line)
        return;
    ui->lwOrgThumbLabel->item(fieldOf(line))->setHidden(false);
    delete line;
    showCurrentLine();
}

void ThumbnailLabelEditor::moveCurrentLine(int step)
{
    QListWidget *lines = ui->lwThumbLabel;
    const int row = lines->currentRow();
    if (row < 0 || !lines->item(row + step))
        return;
    lines->insertItem(row + step, lines->takeItem(row));
    lines->setCurrentRow(row + step);
}

void ThumbnailLabelEditor::colorCurrentLine(int role, const QColor &color)
{
    if (QListWidgetItem *line = ui->lwThumbLabel->currentItem())
        setItemColor(line, role, color);
}

void ThumbnailLabelEditor::showCurrentLine()
{
    const QListWidgetItem *line = ui->lwThumbLabel->currentItem();
    for (QWidget *control : QWidgetList{ ui->pbLabelUp, ui->pbLabelDown, ui->pbLabelDel, ui->gbColor })
        control->setEnabled(line);
    showColor(ui->cpLabelColor, line ? itemColor(line, Qt::ForegroundRole) : QColor());
    showColor(ui->cpLabelBackColor, line ? itemColor(line, Qt::BackgroundRole) : QColor());

    const int custom = line ? infoFieldCustomLabelIndex(fieldOf(line)) : -1;
    const QSignalBlocker notByTheUser(ui->leCustomLabel);
    ui->leCustomLabel->setText(customLabels.value(custom));
    ui->leCustomLabel->setEnabled(custom >= 0);
    ui->pbCustomLabel->setEnabled(custom >= 0);
}

void ThumbnailLabelEditor::onCustomLabelChanged(const QString &text)
{
    QListWidgetItem *line = ui->lwThumbLabel->currentItem();
    const int custom = line ? infoFieldCustomLabelIndex(fieldOf(line)) : -1;
    if (custom < 0)
        return;
    customLabels[custom] = text;
    line->setText(line->text().section(':', 0, 0) + ": " + text);
    ui->lwOrgThumbLabel->item(fieldOf(line))->setText(line->text());
}

#include "moc_thumbnaillabeleditor.cpp"
