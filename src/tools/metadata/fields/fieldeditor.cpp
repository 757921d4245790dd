#include "tools/metadata/fields/fieldeditor.h"

#include "widgets/notice.h"

#include <QAbstractButton>
#include <QBoxLayout>
#include <QLabel>
#include <QMessageBox>
#include <QSettings>

// The keys of the buttons around the field and of the fields that are shown before it.
static QList<QKeySequence> takenLetters(const QWidget *field)
{
    QList<QKeySequence> taken;
    for (const QAbstractButton *button : field->window()->findChildren<QAbstractButton *>()) {
        if (button->isVisibleTo(field->window()))
            taken << button->shortcut();
    }
    for (const QLabel *label : field->window()->findChildren<QLabel *>()) {
        if (label->buddy() && label->isVisible() && !field->isAncestorOf(label))
            taken << QKeySequence::mnemonic(label->text());
    }
    return taken;
}

// Many names of a page begin alike. Of the letters that are free, the first of a word is found best.
static QString withOwnLetter(const QString &name, const QWidget *field)
{
    const QList<QKeySequence> taken = takenLetters(field);
    for (const bool insideWords : { false, true }) {
        for (int i = 0; i < name.size(); ++i) {
            const bool insideWord = i > 0 && name[i - 1].isLetterOrNumber();
            const QString marked = QString(name).insert(i, '&');
            if (name[i].isLetterOrNumber() && insideWord == insideWords
                && !taken.contains(QKeySequence::mnemonic(marked)))
                return marked;
        }
    }
    return name; // a long form has more fields than there are letters
}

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

void FieldEditor::showEvent(QShowEvent *event)
{
    input->setLabelText(labelText());
    QWidget::showEvent(event);
}

void FieldEditor::saveSettings(QSettings &settings) const
{
    if (combo())
        combo()->saveValues(settings, settingsKey);
}

QString FieldEditor::labelText() const
{
    const QString caption = labelShown && !name.isEmpty() ? withOwnLetter(name, this) : QString();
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
