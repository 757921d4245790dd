#include "tools/metadata/fields/xmpeditors.h"

XmpEditBase::XmpEditBase(FieldInput *input, QWidget *parent)
    : FieldEditor(input, parent)
{
    connect(input, &FieldInput::menuRequested, this, [this](const QPoint &p) { emit menuRequested(key, p); });
}

void XmpEditBase::init(const QString &newKey, const QString &label, QSettings &settings)
{
    key = newKey;
    initField(key, label, settings);
}

void XmpEditBase::setHint(const QString &hint)
{
    holdsSeveral = !hint.isEmpty();
    input->setHint(hint);
}

void XmpEditBase::setValue(const QVariant &value)
{
    loadedValue = value;
    input->showLoaded(value.toStringList(), "; ");
}

// A comma belongs to "Washington, D.C." and to most sentences.
static QVariant separated(const QString &text, QChar separator)
{
    QStringList parts = text.split(separator);
    if (parts.size() == 1)
        return text;
    for (QString &part : parts)
        part = part.simplified();
    parts.removeAll(QString());
    return parts;
}

QVariant XmpEditBase::value() const
{
    if (loadedValue.isValid() && input->isUntouched())
        return loadedValue;
    if (input->takesSeveral())
        return input->values();
    const QString text = input->values().value(0);
    if (text.contains(';') && (holdsSeveral || loadedValue.toStringList().size() > 1))
        return separated(text, ';');
    return holdsSeveral ? separated(text, ',') : QVariant(text);
}

XmpComboBox::XmpComboBox(QWidget *parent)
    : XmpEditBase(new LineInput, parent)
{
}

XmpListBox::XmpListBox(QWidget *parent)
    : XmpEditBase(new ListInput, parent)
{
}

void XmpListBox::appendItem(const QString &str)
{
    combo()->remember(str);
    static_cast<ListInput *>(input)->addValues({ str });
}

XmpMultiEditBox::XmpMultiEditBox(QWidget *parent)
    : XmpEditBase(new TextInput, parent)
{
}

#include "moc_xmpeditors.cpp"
