/*
 * Turns a picture by a chosen angle, with a live preview on the picture itself. The controls that
 * shape the result feed onValueChanged(), whose timer calls showPreview(); that starts a process
 * with the current values or puts the start image back. exec() restores the settings, runs the
 * dialog and hands a process with the final values to finish(). BitmapProcessRotate then rotates,
 * crops if asked, and turns the regions to match.
 */
#include "tools/adjust/dlgrotate.h"

#include "core/icons.h"
#include "core/settingshelper.h"
#include "image/pictureload.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/corners.h"
#include "ui_dlgrotate.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/mybitmapview.h"
#include "widgets/formbinder.h"

#include <QPointer>

int BitmapProcessRotate::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    // Between black and white there is nothing to smooth with.
    const bool canSmooth = source->bitsPerComponent != 1;
    const QColor fill = inProfileOf(*source, color);
    // Alpha is passed as 0 unless the smooth rotation runs, so the alpha of the chosen colour
    // counts there alone.
    const uint8_t background[4] = { uint8_t(fill.red()), uint8_t(fill.green()), uint8_t(fill.blue()),
        uint8_t(smooth && canSmooth ? fill.alpha() : 0) };
    const int status = smooth && canSmooth ? zovRotateAngle(source, target, angle, background)
                                           : zovRotateAngleSimple(source, target, angle, background);
    if (status)
        return status;
    // Both steps below work from the size before the turn, which the target no longer has.
    const QSize before(source->width, source->height);
    if (crop)
        cutCorners(target, before, angle);
    turnRegions(target, before, angle);
    return ZOV_OK;
}

DlgRotate::DlgRotate(QWidget *parent)
    : EditDialog(parent)
    , ui(std::make_unique<Ui::DlgRotate>())
{
    ui->setupUi(this);
    ui->tbReset->setIcon(namedIcon("cmd_reset.png"));
    ui->cpBackColor->alpha = true;
    ui->sbAngle->setFocus();
    connect(
        ui->hsAngle, &QSlider::valueChanged, ui->sbAngle, [this](int tenths) { ui->sbAngle->setValue(tenths / 10.0); });
    connect(ui->sbAngle, qOverload<double>(&QDoubleSpinBox::valueChanged), ui->hsAngle, [this](double angle) {
        // The slider knows tenths only, and must not take the rest from the box.
        const QSignalBlocker blocker(ui->hsAngle);
        // For 12.34 the slider gets 123. Unblocked, it would answer with 12.3.
        ui->hsAngle->setValue(int(angle * 10));
    });
    connect(ui->tbReset, &QToolButton::clicked, this, [this] { ui->sbAngle->setValue(0); });
    onEveryChange(
        { ui->sbAngle, ui->cpBackColor, ui->cbSmooth, ui->cbCrop, ui->cbPreview }, this, [this] { onValueChanged(); });
}

DlgRotate::~DlgRotate() = default;

std::unique_ptr<BitmapProcessRotate> DlgRotate::createProcess() const
{
    auto process = std::make_unique<BitmapProcessRotate>();
    process->angle = ui->sbAngle->value();
    process->smooth = ui->cbSmooth->isChecked();
    process->crop = ui->cbCrop->isChecked();
    process->color = ui->cpBackColor->currentColor();
    return process;
}

void DlgRotate::showPreview()
{
    if (ui->cbPreview->isChecked())
        previewOnImage(createProcess());
    else
        endPreview();
}

void DlgRotate::wheelEvent(QWheelEvent *event)
{
    QCoreApplication::sendEvent(ui->sbAngle, event);
}

bool DlgRotate::exec(BitmapViewProcess &edited)
{
    const QPointer<MyBitmapView> view = edited.view();
    const bool hadGrid = view->showGrid();
    SettingsHelper helper("Rotate");
    helper.addPair({ ui->cbSmooth, "smooth", true });
    helper.addPair({ ui->cbCrop, "crop", true });
    helper.addPair({ ui->cbGrid, "grid", false });
    helper.addPair({ ui->cbPreview, "preview", true });
    helper.addPair({ ui->sbAngle, "angle", 0.0 });
    helper.addPair({ ui->cpBackColor, "bcolor", QColor(Qt::black) });
    restoreDialogState(helper, this);
    // After the restore, since it is the remembered colour that may have to change to suit this
    // picture.
    fitGround(ui->cpBackColor, edited.startImage());
    // The remembered angle is used only where reset_angle is stored as false. Without that entry
    // the dialog opens at 0.
    if (helper.settings().value("reset_angle", true).toBool())
        ui->sbAngle->setValue(0);
    // The grid belongs to the view and not to the result, so cbGrid is wired apart from the
    // preview. With the view as context, the connection ends when the view goes.
    const auto showGrid = [this, view] { view->setShowGrid(ui->cbGrid->isChecked()); };
    connect(ui->cbGrid, &QCheckBox::toggled, view, showGrid);
    showGrid();

    const QPointer<DlgRotate> alive = this;
    const bool accepted = execOn(edited);
    // The view is tracked apart from the dialog, so its grid goes back to the old state even when
    // the dialog is gone.
    if (view)
        view->setShowGrid(hadGrid);
    if (!alive)
        return false;
    // Saved after a cancel, too. It has to follow the check above, since helper refers to controls
    // of the dialog.
    saveDialogState(helper);
    return accepted && finish(*createProcess());
}

#include "moc_dlgrotate.cpp"
