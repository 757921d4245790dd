// The slots of the commands on the image, its selection and the clipboard.
#include "viewer/abstractviewwindow.h"

#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "libzov/ops/zovops.h"
#include "viewer/viewclipboard.h"
#include "viewer/viewedits.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

#include <QClipboard>
#include <QColorDialog>

void AbstractViewWindow::onAutoLevels()
{
    imageEdits->apply(zovAutoLevels);
}

void AbstractViewWindow::onAutoContrast()
{
    imageEdits->apply(zovAutoContrast);
}

void AbstractViewWindow::onNegative()
{
    imageEdits->apply(zovNegate);
}

void AbstractViewWindow::onLogLut()
{
    imageEdits->apply(zovLogLut);
}

void AbstractViewWindow::onNormalize()
{
    imageEdits->apply(zovNormalize);
}

void AbstractViewWindow::onEqualize()
{
    imageEdits->apply(zovEqualize);
}

void AbstractViewWindow::onDesaturate()
{
    imageEdits->apply(zovDesaturate);
}

void AbstractViewWindow::onHorzFlip()
{
    imageEdits->flip(false);
}

void AbstractViewWindow::onVertFlip()
{
    imageEdits->flip(true);
}

void AbstractViewWindow::onSwap(int mode)
{
    imageEdits->apply([mode](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) {
        return zovSwapChannels(source, target, area, mode);
    });
}

void AbstractViewWindow::onRotate90()
{
    imageEdits->rotate(90);
}

void AbstractViewWindow::onRotate180()
{
    imageEdits->rotate(180);
}

void AbstractViewWindow::onRotate270()
{
    imageEdits->rotate(-90);
}

void AbstractViewWindow::onExtractChannel(int channel)
{
    imageEdits->apply([channel](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) {
        return zovExtractChannel(source, target, channel);
    });
}

void AbstractViewWindow::onRemoveAlpha()
{
    imageEdits->apply(
        [](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) { return zovRemoveAlpha(source, target); });
}

void AbstractViewWindow::onRedEyes()
{
    imageEdits->removeRedEyes();
}

void AbstractViewWindow::onAutoDeskew()
{
    imageEdits->deskew();
}

void AbstractViewWindow::onCrop()
{
    imageEdits->crop();
}

void AbstractViewWindow::onText()
{
    imageEdits->addText();
}

void AbstractViewWindow::onSpotlight()
{
    imageEdits->addSpotlight();
}

void AbstractViewWindow::onWatermark()
{
    imageEdits->addWatermark();
}

void AbstractViewWindow::onCleanMetadata()
{
    imageEdits->cleanMetadata();
}

void AbstractViewWindow::onColorsCount()
{
    imageEdits->countColors();
}

void AbstractViewWindow::onClear()
{
    imageEdits->clearSelectedArea();
}

void AbstractViewWindow::onCopy()
{
    clipboard->copy(true);
}

void AbstractViewWindow::onCopyImage()
{
    clipboard->copy(false);
}

void AbstractViewWindow::onCopyFilename()
{
    QGuiApplication::clipboard()->setText(fileNameOfPath(currentFilename()));
}

void AbstractViewWindow::onCopyFullFilename()
{
    QGuiApplication::clipboard()->setText(QDir::toNativeSeparators(currentFilename()));
}

void AbstractViewWindow::onCopyPathname()
{
    QGuiApplication::clipboard()->setText(QDir::toNativeSeparators(PathParts(currentFilename()).folder));
}

void AbstractViewWindow::onCut()
{
    // Without the file: pasting that would bring back all of the picture.
    clipboard->copy(false);
    onClear();
}

void AbstractViewWindow::onPaste()
{
    clipboard->paste();
}

void AbstractViewWindow::onPasteSpecial(int side)
{
    clipboard->pasteBeside(side);
}

void AbstractViewWindow::onSelectAll()
{
    host->ensureFullImage();
    bitmapView()->selectAll();
    scheduleUpdate();
}

void AbstractViewWindow::onSelectNone()
{
    bitmapView()->clearSelection();
    scheduleUpdate();
}

void AbstractViewWindow::onSelectionSwap()
{
    MyBitmapView *view = bitmapView();
    const QRect area = view->selectionRect();
    const int orientation = view->selectionOrientation();
    const bool landscape = orientation == ViewSelection::Automatic ? area.width() > area.height()
                                                                   : orientation == ViewSelection::Landscape;
    view->setSelectionOrientation(landscape ? ViewSelection::Portrait : ViewSelection::Landscape);
}

void AbstractViewWindow::onSaveSelection()
{
    ViewSettings::instance()->savedSelection = bitmapView()->selectionRect();
}

void AbstractViewWindow::onRestoreSelection()
{
    host->ensureFullImage();
    bitmapView()->setSelection(ViewSettings::instance()->savedSelection);
    scheduleUpdate();
}

void AbstractViewWindow::onSetRatio(int id)
{
    bitmapView()->setSelectionRatioPreset(id);
}

void AbstractViewWindow::onSetSize(int id)
{
    bitmapView()->setSelectionRatioPreset(id);
}

void AbstractViewWindow::onBackColor()
{
    QColor &color = ViewSettings::instance()->clearColor;
    if (const QColor chosen = QColorDialog::getColor(color, this); chosen.isValid())
        color = chosen;
}
