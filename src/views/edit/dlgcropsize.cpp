#include "views/edit/dlgcropsize.h"
#include "ui_dlgcropsize.h"

#include "core/icons.h"
#include "core/settingshelper.h"
#include "views/edit/dlgsizeedit.h"
#include "widgets/notice.h"

DlgCropSize::DlgCropSize(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgCropSize>())
{
    ui->setupUi(this);
    ui->tbTbUp->setIcon(namedIcon("arrow_top.png"));
    ui->tbTbDown->setIcon(namedIcon("arrow_bottom.png"));
    connect(ui->twList, &QTreeWidget::itemSelectionChanged, this, &DlgCropSize::onSelectionChanged);
    connect(ui->twList, &QTreeWidget::itemDoubleClicked, this, &DlgCropSize::onEdit);
    connect(ui->pbAdd, &QPushButton::clicked, this, &DlgCropSize::onAdd);
    connect(ui->pbEdit, &QPushButton::clicked, this, &DlgCropSize::onEdit);
    connect(ui->pbRemove, &QPushButton::clicked, this, &DlgCropSize::onRemove);
    connect(ui->pbDefaults, &QPushButton::clicked, this, &DlgCropSize::onDefaults);
    connect(ui->tbTbUp, &QToolButton::clicked, this, [this] { moveSelected(-1); });
    connect(ui->tbTbDown, &QToolButton::clicked, this, [this] { moveSelected(1); });
}

DlgCropSize::~DlgCropSize() = default;

bool DlgCropSize::editPresets()
{
    presets = loadCropSizes();
    showPresets(-1);
    SettingsHelper helper("CropSize");
    restoreDialogState(helper, this);
    const QPointer<DlgCropSize> alive = this;
    const bool saved = exec() == Accepted;
    if (!alive)
        return false;
    saveDialogState(helper);
    return saved;
}

void DlgCropSize::accept()
{
    if (saveCropSizes(cropSizePath(), presets))
        QDialog::accept();
    else
        showMessage(this, windowTitle(), tr("The file %1 could not be written.").arg(cropSizePath()));
}

int DlgCropSize::selectedRow() const
{
    return ui->twList->indexOfTopLevelItem(ui->twList->selectedItems().value(0));
}

void DlgCropSize::showPresets(int currentRow)
{
    QTreeWidget *list = ui->twList;
    while (list->topLevelItemCount() > presets.size())
        delete list->topLevelItem(presets.size());
    while (list->topLevelItemCount() < presets.size())
        new QTreeWidgetItem(list);
    for (int row = 0; row < presets.size(); ++row)
        list->topLevelItem(row)->setText(0, presets[row].displayText());
    list->setCurrentItem(list->topLevelItem(currentRow));
    onSelectionChanged();
}

bool DlgCropSize::editSize(CropSize &size)
{
    QPointer<DlgSizeEdit> dialog = new DlgSizeEdit(this);
    const bool accepted = dialog->editSize(size) && dialog;
    delete dialog;
    return accepted;
}

void DlgCropSize::moveSelected(int step)
{
    const int row = selectedRow();
    if (row < 0 || row + step < 0 || row + step >= presets.size())
        return;
    presets.swapItemsAt(row, row + step);
    showPresets(row + step);
}

void DlgCropSize::onSelectionChanged()
{
    const QList<QWidget *> buttons = { ui->pbEdit, ui->pbRemove, ui->tbTbUp, ui->tbTbDown };
    for (QWidget *button : buttons)
        button->setEnabled(selectedRow() >= 0);
}

void DlgCropSize::onAdd()
{
    CropSize preset;
    if (!editSize(preset))
        return;
    presets.append(preset);
    showPresets(presets.size() - 1);
}

void DlgCropSize::onEdit()
{
    if (const int row = selectedRow(); row >= 0 && editSize(presets[row]))
        showPresets(row);
}

void DlgCropSize::onRemove()
{
    const int row = selectedRow();
    if (row < 0)
        return;
    presets.removeAt(row);
    showPresets(qMin(row, presets.size() - 1));
}

void DlgCropSize::onDefaults()
{
    presets = defaultCropSizes();
    showPresets(-1);
}

#include "moc_dlgcropsize.cpp"
