#include "viewer/tools/viewwatermarkaction.h"

#include "image/pictureload.h"
#include "image/strangepictures.h"
#include "viewer/tools/toolprocesses.h"
#include "viewer/tools/watermarkobject.h"
#include "views/picture/mybitmapview.h"

static QImage imageFor(const Bitmap &host, Bitmap &watermark)
{
    if (watermark.isNull())
        return {};
    takeProfileOf(*host.zovBitmap(), watermark.zovBitmap());
    return paintableImage(watermark);
}

static WatermarkObject::Draw drawIn(const Bitmap &host, const QByteArray &drawing)
{
    if (drawing.isEmpty())
        return {};
    return [=](const QSize &size) {
        Bitmap drawn = Bitmap::fromImage(drawReadSvg(drawing, size));
        return imageFor(host, drawn);
    };
}

ViewWatermarkAction::ViewWatermarkAction(
    Bitmap &watermark, const QByteArray &drawing, MyView *host, BitmapUndoStack *undoStack, QWidget *parent)
    : ViewAction(host, undoStack, parent)
    , watermarkObject(new WatermarkObject(imageFor(view->bitmap(), watermark), this, drawIn(view->bitmap(), drawing)))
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
