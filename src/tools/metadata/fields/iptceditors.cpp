#include "tools/metadata/fields/iptceditors.h"

#include "metadata/iptc/iptcfields.h"
#include "metadata/iptc/iptcrecord.h"

IptcEditBase::IptcEditBase(FieldInput *input, QWidget *parent)
    : FieldEditor(input, parent)
{
    connect(input, &FieldInput::menuRequested, this, [this](const QPoint &pt) { emit menuRequested(dataset, pt); });
}

void IptcEditBase::init(const IptcFields *newFields, int newDataset, QSettings &settings)
{
    fields = newFields;
    dataset = newDataset;
    initField(QString::number(dataset), iptcFieldLabel(dataset), settings);
}

void IptcEditBase::load()
{
    loadedValue = fields ? fields->fields.value(dataset) : QVariant();
    input->showLoaded(loadedValue.toStringList(), "; ");
}

void IptcEditBase::store(IptcFields &target) const
{
    if (loadedValue.isValid() && input->isUntouched())
        target.fields.insert(dataset, loadedValue);
    else if (input->takesSeveral())
        target.setList(dataset, input->values());
    else
        target.setText(dataset, text());
}

IptcComboBox::IptcComboBox(QWidget *parent)
    : IptcEditBase(new LineInput, parent)
{
}

IptcListBox::IptcListBox(QWidget *parent)
    : IptcEditBase(new ListInput, parent)
{
}

void IptcListBox::setText(const QString &text)
{
    static_cast<ListInput *>(input)->addValues(text.split(';', Qt::SkipEmptyParts));
}

IptcMultiEditBox::IptcMultiEditBox(QWidget *parent)
    : IptcEditBase(new TextInput, parent)
{
    setFieldFlags(fieldFlags() & ~KeepsValues);
}

#include "moc_iptceditors.cpp"
