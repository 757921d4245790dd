// An edit dialog with a box of presets: the values of last time, the default ones, and those that the user has saved
// under a name.
#pragma once

#include "tools/adjust/editdialog.h"

#include <QVariantMap>

class QComboBox;
class QToolButton;

class PresetDialog : public EditDialog {
    Q_OBJECT

protected:
    enum BuiltInPreset { LastUsedPreset, DefaultPreset, BuiltInPresetCount };

    using EditDialog::EditDialog;

    void setPresetControls(QComboBox *box, QToolButton *save, QToolButton *remove);
    // Selects none.
    void fillPresets(const QVariantMap &stored);
    // What to store: the user's presets and the current values.
    QVariantMap presetsToStore() const;
    // The values are no longer those of a preset.
    void forgetPreset();
    // What currentValues() gave for it. Null for the default values.
    QVariant presetAt(int index) const;

    virtual QByteArray currentValues() const = 0;
    virtual void onPreset(int index) = 0;

private:
    void onSavePreset();
    void onDelPreset();

    QComboBox *presetBox = nullptr;
    QToolButton *removeButton = nullptr;
    QVariantMap presets;
};
