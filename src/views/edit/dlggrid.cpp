#include "views/edit/dlggrid.h"
#include "ui_dlggrid.h"

#include "core/icons.h"
#include "core/settingshelper.h"

constexpr int StoredGridRole = Qt::UserRole;

static int modeOf(const QGroupBox *lines, const QRadioButton *divisions)
{
    if (!lines->isChecked())
        return GridSettings::NoLines;
    return divisions->isChecked() ? GridSettings::Divisions : GridSettings::Spacing;
}

static void showMode(int mode, QGroupBox *lines, QRadioButton *spacing, QRadioButton *divisions)
{
    lines->setChecked(mode != GridSettings::NoLines);
    if (mode != GridSettings::NoLines || !divisions->isChecked())
        (mode == GridSettings::Divisions ? divisions : spacing)->setChecked(true);
}

DlgGrid::DlgGrid(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgGridClass>())
{
    ui->setupUi(this);
    ui->tbSave->setIcon(namedIcon("cmd_save.png"));
    ui->tbDel->setIcon(namedIcon("cmd_delete.png"));
    ui->cpColor->addStandardColors();
    ui->cbLabelList->addItems({ tr("None"), "A1, B1, C1, ...", "1, 2, 3, ..." });
    connect(ui->tbSave, &QToolButton::clicked, this, &DlgGrid::onSave);
    connect(ui->tbDel, &QToolButton::clicked, this, [this] { delete ui->lwGrid->selectedItems().value(0); });
    connect(ui->lwGrid, &QListWidget::itemSelectionChanged, this, &DlgGrid::onSelectionChanged);
    connect(ui->lwGrid, &QListWidget::itemClicked, this, &DlgGrid::onSelectionChanged); // the same again
}

DlgGrid::~DlgGrid() = default;

int DlgGrid::exec(const GridSettings &current)
{
    const GridSettings original = current; // the argument may be the very grid that changed() replaces
    SettingsHelper helper("Grid");
    QSettings &settings = helper.settings();
    restoreDialogState(helper, this);
    for (const QVariant &stored : settings.value("grids").toList())
        appendGrid(stored.toByteArray());
    showGrid(original);
    onChanged();
    connectProperties();

    const QPointer<DlgGrid> alive = this;
    const int result = exec();
    if (!alive)
        return Rejected;

    saveDialogState(helper);
    QVariantList grids;
    for (int row = 0; row < ui->lwGrid->count(); ++row)
        grids.append(ui->lwGrid->item(row)->data(StoredGridRole));
    settings.setValue("grids", grids);
    if (result == Accepted)
        settings.setValue("default", gridFromWidgets().toByteArray());
    else
        emit changed(original);
    return result;
}

void DlgGrid::connectProperties()
{
    for (QGroupBox *group : { ui->gbHorizontal, ui->gbVertical })
        connect(group, &QGroupBox::toggled, this, &DlgGrid::onChanged);
    const QList<QAbstractButton *> buttons = { ui->cbSquare, ui->cbUseSub, ui->rbHDiv, ui->rbVDiv };
    for (QAbstractButton *button : buttons)
        connect(button, &QAbstractButton::toggled, this, &DlgGrid::onChanged);
    for (QSpinBox *spin : ui->gbProperties->findChildren<QSpinBox *>())
        connect(spin, qOverload<int>(&QSpinBox::valueChanged), this, &DlgGrid::onChanged);
    connect(ui->cpColor, &QtColorPicker::colorChanged, this, &DlgGrid::onChanged);
    connect(ui->cbLabelList, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgGrid::onChanged);
    connect(ui->leName, &QLineEdit::textChanged, this,
        [this](const QString &name) { ui->tbSave->setEnabled(!name.isEmpty()); });
}

GridSettings DlgGrid::gridFromWidgets() const
{
    GridSettings grid;
    grid.name = ui->leName->text();
    grid.square = ui->cbSquare->isChecked();
    grid.horizontalMode = modeOf(ui->gbHorizontal, ui->rbHDiv);
    grid.horizontalSpacing = ui->sbHSpacing->value();
    grid.horizontalDivisions = ui->sbHDiv->value();
    grid.horizontalOffset = ui->sbHOffset->value();
    grid.verticalMode = grid.square ? grid.horizontalMode : modeOf(ui->gbVertical, ui->rbVDiv);
    grid.verticalSpacing = grid.square ? grid.horizontalSpacing : ui->sbVSpacing->value();
    grid.verticalDivisions = grid.square ? grid.horizontalDivisions : ui->sbVDiv->value();
    grid.verticalOffset = ui->sbVOffset->value();
    grid.useSubdivisions = ui->cbUseSub->isChecked();
    grid.subdivisions = ui->sbSub->value();
    if (grid.useSubdivisions && grid.horizontalMode == GridSettings::Spacing
        && grid.horizontalSpacing < grid.subdivisions)
        grid.subdivisions = qMax(1, grid.horizontalSpacing - 1);
    grid.thickness = ui->sbThickness->value();
    grid.color = ui->cpColor->currentColor();
    grid.labelStyle = ui->cbLabelList->currentIndex();
    return grid;
}

void DlgGrid::showGrid(const GridSettings &grid)
{
    ui->leName->setText(grid.name);
    ui->cbSquare->setChecked(grid.square);
    showMode(grid.horizontalMode, ui->gbHorizontal, ui->rbHSpacing, ui->rbHDiv);
    ui->sbHSpacing->setValue(grid.horizontalSpacing);
    ui->sbHDiv->setValue(grid.horizontalDivisions);
    ui->sbHOffset->setValue(grid.horizontalOffset);
    showMode(grid.verticalMode, ui->gbVertical, ui->rbVSpacing, ui->rbVDiv);
    ui->sbVSpacing->setValue(grid.verticalSpacing);
    ui->sbVDiv->setValue(grid.verticalDivisions);
    ui->sbVOffset->setValue(grid.verticalOffset);
    ui->cbUseSub->setChecked(grid.useSubdivisions);
    ui->sbSub->setValue(grid.subdivisions);
    ui->sbThickness->setValue(grid.thickness);
    ui->cpColor->setCurrentColor(grid.color);
    ui->cbLabelList->setCurrentIndex(grid.labelStyle);
}

void DlgGrid::appendGrid(const QByteArray &stored)
{
    auto *item = new QListWidgetItem(GridSettings::fromByteArray(stored).name, ui->lwGrid);
    item->setData(StoredGridRole, stored);
}

void DlgGrid::onChanged()
{
    const int horizontal = modeOf(ui->gbHorizontal, ui->rbHDiv);
    const int vertical = modeOf(ui->gbVertical, ui->rbVDiv);
    ui->gbVertical->setEnabled(!ui->cbSquare->isChecked());
    ui->sbHSpacing->setEnabled(horizontal == GridSettings::Spacing);
    ui->sbHDiv->setEnabled(horizontal == GridSettings::Divisions);
    ui->sbVSpacing->setEnabled(vertical == GridSettings::Spacing);
    ui->sbVDiv->setEnabled(vertical == GridSettings::Divisions);
    ui->sbSub->setEnabled(ui->cbUseSub->isChecked());
    emit changed(gridFromWidgets());
}

void DlgGrid::onSave()
{
    const GridSettings grid = gridFromWidgets();
    if (QListWidgetItem *same = ui->lwGrid->findItems(grid.name, Qt::MatchExactly).value(0)) {
        same->setData(StoredGridRole, grid.toByteArray());
        return;
    }
    appendGrid(grid.toByteArray());
    ui->lwGrid->setCurrentRow(ui->lwGrid->count() - 1);
}

void DlgGrid::onSelectionChanged()
{
    const QListWidgetItem *item = ui->lwGrid->selectedItems().value(0);
    ui->tbDel->setEnabled(item);
    if (item)
        showGrid(GridSettings::fromByteArray(item->data(StoredGridRole).toByteArray()));
}

#include "moc_dlggrid.cpp"
