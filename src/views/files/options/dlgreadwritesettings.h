// The modal dialog with the load and save options of every format. Made for one call of editOptions().
#pragma once

#include <QDialog>

class LoadOptions;
class ReadSettingsWidget;
class SaveSettings;
class WriteSettingsWidget;

class DlgReadWriteSettings : public QDialog {
public:
    explicit DlgReadWriteSettings(QWidget *parent = nullptr);

    // Changes the records only when the user confirms.
    void editOptions(LoadOptions &loadOptions, SaveSettings &saveSettings);

private:
    ReadSettingsWidget *readWidget;
    WriteSettingsWidget *writeWidget;
};
