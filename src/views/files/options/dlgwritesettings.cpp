#include "views/files/options/dlgwritesettings.h"

#include "core/appsettings.h"
#include "core/settingshelper.h"
#include "image/zovfrontend.h"
#include "ui_dlgwritesettings.h"
#include "widgets/forms.h"

static const char geometryKey[] = "formats/geometry";

DlgWriteSettings::DlgWriteSettings(int formatIndex, QWidget *parent)
    : QDialog(parent)
{
    Ui::DlgWriteSettingsClass ui;
    ui.setupUi(this);
    widget = ui.widget;
    widget->init(formatIndex, false);
    moveToEndOfTabOrder({ ui.buttonBox });
}

bool DlgWriteSettings::exec(SaveSettings &settings)
{
    if (widget->allFormats)
        restoreDialogSize(this, AppSettings::instance()->settings().value(geometryKey).toByteArray());
    widget->setOptions(settings);

    const QPointer<QDialog> alive(this);
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    if (accepted)
        widget->getOptions(settings);
    if (widget->allFormats)
        AppSettings::instance()->settings().setValue(geometryKey, saveGeometry());
    return accepted;
}

bool DlgWriteSettings::execForFormat(int formatIndex, SaveSettings *settings, QWidget *parent)
{
    if (formatIndex != -1 && !ZOV::hasWriteOptions(formatIndex))
        return true;
    QPointer<DlgWriteSettings> dialog = new DlgWriteSettings(formatIndex, parent);
    const bool accepted = dialog->exec(*settings);
    delete dialog;
    return accepted;
}
