/*
 * Keeps the user's presets in a map, which is what gets stored, and again as items of the box with
 * the same bytes as data. setPresetControls() must come first, as the other methods use the box
 * and the button.
 */
#include "tools/adjust/presetdialog.h"

#include "core/icons.h"
#include "widgets/dlghistorylist.h"

#include <QComboBox>
#include <QSignalBlocker>
#include <QToolButton>

static const char lastUsed[] = "<Last Used>";

void PresetDialog::setPresetControls(QComboBox *box, QToolButton *save, QToolButton *remove)
{
    presetBox = box;
    removeButton = remove;
    save->setIcon(namedIcon("cmd_save.png"));
    remove->setIcon(namedIcon("cmd_delete.png"));
    connect(box, qOverload<int>(&QComboBox::currentIndexChanged), this, &PresetDialog::onPreset);
    connect(save, &QToolButton::clicked, this, &PresetDialog::onSavePreset);
    connect(remove, &QToolButton::clicked, this, &PresetDialog::onDelPreset);
}

void PresetDialog::fillPresets(const QVariantMap &stored)
{
    presets = stored;
    // The first item added would become current and call onPreset() before the user has chosen
    // anything.
    const QSignalBlocker blocker(presetBox);
    presetBox->clear();
    presetBox->addItems({ tr(lastUsed), tr("<Default>") });
    for (auto preset = presets.cbegin(); preset != presets.cend(); ++preset) {
        // It already has its fixed place at the top; presetAt() takes its values from the map.
        if (preset.key() != lastUsed)
            presetBox->addItem(preset.key(), preset.value());
    }
    presetBox->setCurrentIndex(-1);
}

QVariantMap PresetDialog::presetsToStore() const
{
    // Only the copy gets the current values, so the "last used" entry of an open dialog still
    // gives those of last time.
    QVariantMap stored = presets;
    stored[lastUsed] = currentValues();
    return stored;
}

void PresetDialog::forgetPreset()
{
    const QSignalBlocker blocker(presetBox);
    presetBox->setCurrentIndex(-1);
    removeButton->setEnabled(false);
}

QVariant PresetDialog::presetAt(int index) const
{
    return index == LastUsedPreset ? presets.value(lastUsed) : presetBox->itemData(index);
}

void PresetDialog::onSavePreset()
{
    QStringList names = presets.keys();
    names.removeAll(lastUsed);
    const QString name = DlgHistoryList::askName(this, names);
    if (name.isEmpty() || name == lastUsed)
        return;
    const QByteArray values = currentValues();
    presets[name] = values;
    int index = presetBox->findText(name, Qt::MatchExactly | Qt::MatchCaseSensitive);
    // A new name gives -1, and the label of a built-in entry 0 or 1; both get an item of their
    // own.
    if (index < BuiltInPresetCount) {
        index = presetBox->count();
        presetBox->addItem(name);
    }
    presetBox->setItemData(index, values);
    // Not blocked, so onPreset() may run here; the item's data must be set by then.
    presetBox->setCurrentIndex(index);
    removeButton->setEnabled(true);
}

void PresetDialog::onDelPreset()
{
    const int index = presetBox->currentIndex();
    if (index < BuiltInPresetCount)
        return;
    presets.remove(presetBox->itemText(index));
    // Removing the current item selects another, which must not be applied as if the user had
    // picked it.
    const QSignalBlocker blocker(presetBox);
    presetBox->removeItem(index);
    forgetPreset();
}

#include "moc_presetdialog.cpp"
