#include "tools/metadata/fields/fieldeditor.h"

#include "widgets/notice.h"

#include <QBoxLayout>
#include <QMessageBox>
#include <QSettings>

FieldEditor::FieldEditor(FieldInput *input, QWidget *parent)
    : QWidget(parent)
    , input(input)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(input);
    setFocusProxy(input);
    const bool isLine = input->combo() && !input->takesSeveral();
    setSizePolicy(QSizePolicy::Expanding, isLine ? QSizePolicy::Fixed : QSizePolicy::Expanding);
    connect(input, &FieldInput::changed, this, &FieldEditor::hasChanged);
}

void FieldEditor::initField(const QString &key, const QString &fieldName, QSettings &settings)
{
    settingsKey = key;
    name = fieldName;
    required = settings.value(key + "_required", false).toBool();
    if (combo())
        combo()->loadValues(settings, key);
    input->setLabelText(labelText());
}

void FieldEditor::saveSettings(QSettings &settings) const
{
    if (combo())
        combo()->saveValues(settings, settingsKey);
}

QString FieldEditor::labelText() const
{
    const QString caption = labelShown && !name.isEmpty() ? '&' + name : QString();
    return required ? caption + " <font color='#ff0000'><b>*</b></font>" : caption;
}

bool requiredFieldsAreFilled(QWidget *parent, const QList<FieldEditor *> &fields)
{
    QString missing;
    for (FieldEditor *field : fields) {
        field->commit();
        if (field->isRequired() && field->isEmpty())
            missing += " - " + field->fieldName() + '\n';
    }
    if (missing.isEmpty())
        return true;
    showMessage(parent, FieldEditor::tr("Required field"),
        FieldEditor::tr("Some fields are required, please fill them!") + '\n' + missing, QMessageBox::Critical);
    return false;
}

#include "moc_fieldeditor.cpp"
