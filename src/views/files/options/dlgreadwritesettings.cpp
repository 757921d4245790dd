#include "views/files/options/dlgreadwritesettings.h"

#include "core/appsettings.h"
#include "core/settingshelper.h"
#include "ui_dlgreadwritesettings.h"
#include "widgets/forms.h"

static const char geometryKey[] = "formats/geometry2";

DlgReadWriteSettings::DlgReadWriteSettings(QWidget *parent)
    : QDialog(parent)
{
    Ui::DlgReadWriteSettings ui;
    ui.setupUi(this);
    readWidget = ui.widget;
    writeWidget = ui.widget_2;
    readWidget->init(false);
    writeWidget->init(-1, false);
    moveToEndOfTabOrder({ ui.buttonBox });
}

void DlgReadWriteSettings::editOptions(LoadOptions &loadOptions, SaveSettings &saveSettings)
{
    restoreDialogSize(this, AppSettings::instance()->settings().value(geometryKey).toByteArray());
    readWidget->setOptions(loadOptions);
    writeWidget->setOptions(saveSettings);

    const QPointer<QDialog> alive(this);
    const bool accepted = exec() == Accepted;
    if (!alive)
        return;
    if (accepted) {
        readWidget->getOptions(loadOptions);
        writeWidget->getOptions(saveSettings);
    }
    AppSettings::instance()->settings().setValue(geometryKey, saveGeometry());
}
