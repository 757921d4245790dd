#include "viewer/tools/viewwatermarkaction.h"

#include "viewer/tools/toolprocesses.h"
#include "viewer/tools/watermarkobject.h"
#include "views/picture/mybitmapview.h"

ViewWatermarkAction::ViewWatermarkAction(
    const Bitmap &watermark, MyView *host, BitmapUndoStack *undoStack, QWidget *parent)
    : ViewAction(host, undoStack, parent)
    , watermarkObject(new WatermarkObject(paintableImage(watermark), this))
{
    setViewMode(0);
    addLabel(tr("Opacity"));
    opacitySpin = addSpinBox(0, 100, 100);
    addSeparator();
    addButton(tr("Apply"), [this] { onApply(); });
    addButton(tr("Cancel"), [this] { deleteLater(); });

    settings.addPair({ opacitySpin, "opacity", 100 });
    restoreDialogState(settings, nullptr);
    connect(opacitySpin, qOverload<int>(&QSpinBox::valueChanged), this, &ViewWatermarkAction::onUpdate);
    onUpdate();
}

ViewWatermarkAction::~ViewWatermarkAction()
{
    saveDialogState(settings);
    view->setOverlayObject(nullptr);
}

void ViewWatermarkAction::onUpdate()
{
    watermarkObject->opacity = opacitySpin->value();
    view->setOverlayObject(watermarkObject);
}

void ViewWatermarkAction::onApply()
{
    BitmapProcessObject process(watermarkObject);
    finish(process);
}

#include "moc_viewwatermarkaction.cpp"
