#include "tools/actions/simplepanels.h"

DlgConvertEmpty::DlgConvertEmpty(QWidget *parent)
    : RowPanel(parent)
{
    addWide(new QLabel(QCoreApplication::translate("Convert", "No settings"), this));
}

DlgConvertIntValue::DlgConvertIntValue(const QString &label, int minimum, int maximum)
{
    addIntegerSlider("value", label.isEmpty() ? tr("Intensity") : label, minimum, maximum, qBound(minimum, 0, maximum));
}

DlgConvertDblValue::DlgConvertDblValue(const QString &label, double minimum, double maximum)
{
    addRealSlider("value", label.isEmpty() ? tr("Intensity") : label, minimum, maximum, minimum, 0.1);
}

DlgConvert3DblValues::DlgConvert3DblValues(const Value &first, const Value &second, const Value &third)
{
    for (const Value *value : { &first, &second, &third })
        addRealSlider(value->name, value->label, value->minimum, value->maximum, value->minimum);
    // The third is a strength, and at 0 most actions do nothing.
    findChild<QDoubleSpinBox *>(third.name)->setValue(1);
}

DlgConvertFilter::DlgConvertFilter()
{
    QComboBox *sizes = addCombo("size", tr("Filter size"), {});
    for (int size = 3; size <= 13; size += 2)
        sizes->addItem(QString("%1x%1").arg(size), size);
}
