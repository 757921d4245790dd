#include "settings/pages/formatcoloreditor.h"

#include "libzov/core/zov.h"
#include "settings/pages/itemcolors.h"
#include "ui_formatcoloreditor.h"

#include <QRegularExpressionValidator>

constexpr int formatRole = Qt::UserRole;

static void showEntry(QListWidgetItem *item, const ColourLabelInfo &entry)
{
    item->setText(entry.text);
    item->setData(formatRole, entry.formatIndex);
    setItemColor(item, Qt::BackgroundRole, entry.backColor);
    setItemColor(item, Qt::ForegroundRole, entry.textColor);
}

static ColourLabelInfo entryOf(const QListWidgetItem *item)
{
    return { item->text(), item->data(formatRole).toInt(), itemColor(item, Qt::BackgroundRole),
        itemColor(item, Qt::ForegroundRole) };
}

FormatColorEditor::FormatColorEditor(QWidget *parent)
    : QWidget(parent)
    , ui(new Ui::FormatColorEditor)
{
    ui->setupUi(this);
    // In the settings a comma ends the name, and brackets mark a format.
    ui->leFileExt->setValidator(new QRegularExpressionValidator(QRegularExpression("[^,|\\[]*"), this));
    connect(ui->lwFormat, &QListWidget::itemSelectionChanged, this, &FormatColorEditor::onSelectionChanged);
    connect(ui->pbFileAdd, &QPushButton::clicked, this, &FormatColorEditor::onAdd);
    connect(ui->pbFileDel, &QPushButton::clicked, this, [this] { delete selectedItem(); });
    connect(ui->leFileExt, &QLineEdit::textEdited, this, [this] {
        ui->cbFileFormat->setCurrentIndex(0);
        renameSelected();
    });
    connect(ui->cbFileFormat, qOverload<int>(&QComboBox::activated), this, [this](int index) {
        if (index == 0)
            return;
        ui->leFileExt->clear();
        renameSelected();
    });
    for (const auto &[button, role] :
        { std::pair(ui->cpFileBackColor, Qt::BackgroundRole), std::pair(ui->cpFileColor, Qt::ForegroundRole) }) {
        connect(button, &MyColorButton::colorChanged, this, [this, role = role](const QColor &color) {
            if (QListWidgetItem *item = selectedItem())
                setItemColor(item, role, color);
        });
    }
}

FormatColorEditor::~FormatColorEditor() = default;

void FormatColorEditor::load(const ThumbAppearance &appearance)
{
    for (int index = 0; index < zovGetNumberOfFormats(); ++index) {
        if (zovFormatIsReadable(index))
            ui->cbFileFormat->addItem(zovGetFormatDescription(index), index);
    }
    ui->cbFileFormat->model()->sort(0);
    ui->cbFileFormat->insertItem(0, "  ", -1);
    for (const ColourLabelInfo &entry : appearance.formatColors)
        showEntry(new QListWidgetItem(ui->lwFormat), entry);
    blankEntry = { {}, -1, appearance.defaultLabelBColor, appearance.defaultLabelColor };
    describe(blankEntry);
}

QVector<ColourLabelInfo> FormatColorEditor::entries() const
{
    QVector<ColourLabelInfo> all;
    for (int row = 0; row < ui->lwFormat->count(); ++row) {
        if (!ui->lwFormat->item(row)->text().isEmpty())
            all << entryOf(ui->lwFormat->item(row));
    }
    return all;
}

ColourLabelInfo FormatColorEditor::describedEntry() const
{
    const int format = ui->cbFileFormat->currentData().toInt();
    return { format >= 0 ? QString("[%1]").arg(zovGetFormatName(format)) : ui->leFileExt->text().toLower(), format,
        ui->cpFileBackColor->currentColor(), ui->cpFileColor->currentColor() };
}

void FormatColorEditor::describe(const ColourLabelInfo &entry)
{
    const QSignalBlocker back(ui->cpFileBackColor), text(ui->cpFileColor);
    ui->cpFileBackColor->setCurrentColor(entry.backColor.isValid() ? entry.backColor : blankEntry.backColor);
    ui->cpFileColor->setCurrentColor(entry.textColor.isValid() ? entry.textColor : blankEntry.textColor);
    ui->cbFileFormat->setCurrentIndex(std::max(0, ui->cbFileFormat->findData(entry.formatIndex)));
    ui->leFileExt->setText(entry.text.startsWith('[') ? QString() : entry.text);
}

QListWidgetItem *FormatColorEditor::selectedItem() const
{
    return ui->lwFormat->selectedItems().value(0);
}

void FormatColorEditor::renameSelected()
{
    if (QListWidgetItem *item = selectedItem()) {
        const ColourLabelInfo entry = describedEntry();
        item->setText(entry.text);
        item->setData(formatRole, entry.formatIndex);
    }
}

void FormatColorEditor::onSelectionChanged()
{
    const QListWidgetItem *item = selectedItem();
    ui->pbFileDel->setEnabled(item);
    describe(item ? entryOf(item) : blankEntry);
}

void FormatColorEditor::onAdd()
{
    const ColourLabelInfo entry = describedEntry();
    if (entry.text.isEmpty())
        return;
    auto item = new QListWidgetItem(ui->lwFormat);
    showEntry(item, entry);
    ui->lwFormat->scrollToItem(item);
    // With nothing selected, the controls are free to describe the next entry.
    ui->lwFormat->setCurrentItem(item, QItemSelectionModel::Clear);
    describe(blankEntry);
}

#include "moc_formatcoloreditor.cpp"
