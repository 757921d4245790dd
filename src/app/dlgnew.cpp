#include "app/dlgnew.h"

#include "core/settingshelper.h"
#include "libzov/core/zov.h"
#include "ui_dlgnew.h"

std::optional<NewImageParams> askForNewImage(QWidget *parent)
{
    const QPointer<QDialog> dialog = new QDialog(parent);
    Ui::DlgNew ui;
    ui.setupUi(dialog);

    SettingsHelper helper("New");
    helper.addPair({ ui.sbWidth, "width", 640 });
    helper.addPair({ ui.sbHeight, "height", 400 });
    helper.addPair({ ui.sbDpi, "dpi", 72 });
    helper.addPair({ ui.cbMode, "mode", 2 });
    helper.addPair({ ui.cpBackColor, "backColor", QColor(Qt::black) });
    restoreDialogState(helper, dialog);

    std::optional<NewImageParams> params;
    if (dialog->exec() == QDialog::Accepted && dialog) {
        saveDialogState(helper);
        const int mode = ui.cbMode->currentIndex();
        params = { QSize(ui.sbWidth->value(), ui.sbHeight->value()), int(ui.sbDpi->value()),
            mode == 0       ? ZOV_GREY
                : mode == 1 ? ZOV_COLORS
                            : ZOV_RGB,
            ui.cpBackColor->currentColor() };
    }
    delete dialog;
    return params;
}
