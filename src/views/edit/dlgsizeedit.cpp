#include "views/edit/dlgsizeedit.h"

#include "ui_dlgsizeedit.h"
#include "views/edit/cropsize.h"

// Centimetres are shown, millimetres are kept.
static double keptPerShown(int unit)
{
    return unit == CropSize::Metric ? 10 : 1;
}

DlgSizeEdit::DlgSizeEdit(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgSizeEdit>())
{
    ui->setupUi(this);
    connect(ui->cbUnit, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgSizeEdit::onUnitChanged);
}

DlgSizeEdit::~DlgSizeEdit() = default;

void DlgSizeEdit::onUnitChanged()
{
    const int decimals = ui->cbUnit->currentIndex() <= CropSize::Metric ? 2 : 0;
    ui->sbWidth->setDecimals(decimals);
    ui->sbHeight->setDecimals(decimals);
}

bool DlgSizeEdit::editSize(CropSize &size)
{
    ui->cbUnit->setCurrentIndex(size.unit);
    ui->sbWidth->setValue(size.width / keptPerShown(size.unit));
    ui->sbHeight->setValue(size.height / keptPerShown(size.unit));

    const QPointer<QDialog> alive = this;
    if (exec() != Accepted || !alive)
        return false;

    size.unit = ui->cbUnit->currentIndex();
    size.width = float(ui->sbWidth->value() * keptPerShown(size.unit));
    size.height = float(ui->sbHeight->value() * keptPerShown(size.unit));
    if (size.height == 0)
        size.height = 1;
    size.label.clear();
    return true;
}

#include "moc_dlgsizeedit.cpp"
