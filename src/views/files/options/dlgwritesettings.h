// The modal dialog with the write options of one format, or of all formats for the index -1.
#pragma once

#include <QDialog>

class SaveSettings;
class WriteSettingsWidget;

class DlgWriteSettings : public QDialog {
public:
    DlgWriteSettings(int formatIndex, QWidget *parent);

    using QDialog::exec;
    // True when the user confirmed; only then is the record changed.
    bool exec(SaveSettings &settings);
    // The same; a format without options counts as confirmed and shows nothing.
    static bool execForFormat(int formatIndex, SaveSettings *settings, QWidget *parent);

private:
    WriteSettingsWidget *widget;
};
