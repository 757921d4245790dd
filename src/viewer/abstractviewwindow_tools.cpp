// The slots of the commands that open dialogs and tools of their own.
#include "viewer/abstractviewwindow.h"

#include "platform/notbuilt.h"
#include "tools/adjust/adjustpanels.h"
#include "tools/metadata/iptc/dlgiptc.h"
#include "tools/metadata/xmp/dlgeditxmp.h"
#include "tools/share/dlgftp.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilecommands.h"

void AbstractViewWindow::onEnhance()
{
    NOT_BUILT("enhancing colours");
}

void AbstractViewWindow::onFilm()
{
    NOT_BUILT("film simulation");
}

void AbstractViewWindow::onFilter()
{
    NOT_BUILT("effects");
}

void AbstractViewWindow::onVignetting()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Vignetting));
}

void AbstractViewWindow::onWhiteBalance()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::WhiteBalance));
}

void AbstractViewWindow::onChangeDepth()
{
    NOT_BUILT("changing the colour depth");
}

void AbstractViewWindow::onRotate()
{
    NOT_BUILT("rotating by any angle");
}

void AbstractViewWindow::onResize()
{
    NOT_BUILT("resizing");
}

void AbstractViewWindow::onCanvasResize()
{
    NOT_BUILT("resizing the canvas");
}

void AbstractViewWindow::onUserFilter()
{
    NOT_BUILT("user filters");
}

void AbstractViewWindow::onAdobePlugin()
{
    NOT_BUILT("filter plug-ins");
}

void AbstractViewWindow::onRemoveBg()
{
    NOT_BUILT("removing the background");
}

void AbstractViewWindow::onConbright()
{
    NOT_BUILT("the conbright adjustment");
}

void AbstractViewWindow::onCurves()
{
    NOT_BUILT("curves");
}

void AbstractViewWindow::onLevels()
{
    NOT_BUILT("levels");
}

void AbstractViewWindow::onShadow()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::ShadowHighlight));
}

void AbstractViewWindow::onPosterize()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Posterize));
}

void AbstractViewWindow::onSepia()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Sepia));
}

void AbstractViewWindow::onSolarize()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Solarize));
}

void AbstractViewWindow::onAutoCrop()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::AutoCrop));
}

void AbstractViewWindow::onOffset()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Offset));
}

void AbstractViewWindow::onOldCamera()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::OldCamera));
}

void AbstractViewWindow::onDraw()
{
    NOT_BUILT("the paint editor");
}

void AbstractViewWindow::onEditPalette()
{
    NOT_BUILT("editing the palette");
}

void AbstractViewWindow::onSetDPI()
{
    NOT_BUILT("setting the resolution");
}

void AbstractViewWindow::onSetComment()
{
    imageEdits->editComment();
}

void AbstractViewWindow::onEditIPTC()
{
    imageEdits->editMetadata(new DlgIptc(this));
}

void AbstractViewWindow::onEditXMP()
{
    imageEdits->editMetadata(new DlgEditXMP(this));
}

void AbstractViewWindow::onPrint()
{
    NOT_BUILT("printing");
}

void AbstractViewWindow::onPrintSelection()
{
    NOT_BUILT("printing the selection");
}

void AbstractViewWindow::onExport()
{
    NOT_BUILT("exporting");
}

void AbstractViewWindow::onConvert()
{
    fileCommands->convertInBatch();
}

void AbstractViewWindow::onFTP()
{
    if (!QDir::isRelativePath(currentFilename()))
        DlgFtp::execForFiles(this, { currentFilename() });
}

void AbstractViewWindow::onContactSheet()
{
    NOT_BUILT("contact sheets");
}

void AbstractViewWindow::onStrip()
{
    NOT_BUILT("joining images");
}

void AbstractViewWindow::onSlideshow()
{
    NOT_BUILT("the slideshow editor");
}

void AbstractViewWindow::onWallpaper()
{
    NOT_BUILT("setting the wallpaper");
}
