// The slots of the commands that open dialogs and tools of their own.
#include "viewer/abstractviewwindow.h"

#include "disk/sidefiles/shots.h"
#include "image/drawings.h"
#include "items/model/subject.h"
#include "tools/adjust/adjustpanels.h"
#include "tools/adjust/dlgchangedepth.h"
#include "tools/adjust/dlgfilterpanel.h"
#include "tools/adjust/dlgprocess.h"
#include "tools/adjust/dlgresize.h"
#include "tools/adjust/dlgrotate.h"
#include "tools/adjust/dlguserfilter.h"
#include "tools/adjust/filterplugins/dlgadobeplugin.h"
#include "tools/create/dlgcontactsheet.h"
#include "tools/create/dlgstrip.h"
#include "tools/create/dlgwallpaper.h"
#include "tools/metadata/iptc/dlgiptc.h"
#include "tools/metadata/xmp/dlgeditxmp.h"
#include "tools/print/dlgprint.h"
#include "tools/share/dlgftp.h"
#include "tools/slideshow/dlgslideshow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilecommands.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewsaver.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

void AbstractViewWindow::onEnhance()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::EnhanceColors));
}

void AbstractViewWindow::onFilm()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Film));
}

void AbstractViewWindow::onFilter()
{
    imageEdits->adjust(createFilterDialog(this));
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
    imageEdits->adjust(new DlgChangeDepth(this));
}

void AbstractViewWindow::onRotate()
{
    imageEdits->adjust(new DlgRotate(this));
}

void AbstractViewWindow::onResize()
{
    auto *dialog = new DlgResize(this, DlgResize::Picture);
    if (isDrawing(currentFilename()) && !isModified() && files()->isFileUnchanged() && !files()->showsArchive()) {
        dialog->drawing = currentFilename();
        dialog->drawingPage = view()->bitmapView()->currentPage();
    }
    imageEdits->adjust(dialog);
}

void AbstractViewWindow::onCanvasResize()
{
    imageEdits->adjust(new DlgResize(this, DlgResize::Canvas));
}

void AbstractViewWindow::onUserFilter()
{
    imageEdits->adjust(new DlgUserFilter(this));
}

void AbstractViewWindow::onAdobePlugin()
{
    imageEdits->adjust(new DlgAdobePlugin(this));
}

void AbstractViewWindow::onRemoveBg()
{
    imageEdits->removeBackground();
}

void AbstractViewWindow::onConbright()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Conbright));
}

void AbstractViewWindow::onCurves()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Curves));
}

void AbstractViewWindow::onLevels()
{
    imageEdits->adjust(createAdjustmentDialog(this, Adjustment::Levels));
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
    imageEdits->draw();
}

void AbstractViewWindow::onEditPalette()
{
    imageEdits->editPalette();
}

void AbstractViewWindow::onSetDPI()
{
    imageEdits->setResolution();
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
    bitmapView()->stopAnimation();
    if (!view()->ensureDevelopedImage())
        return;
    // The bitmap view's file has the further pages, also those of a document in an archive.
    PictureSource picture(
        bitmapView()->fileName(), bitmapView()->currentPage(), bitmapView()->bitmap(), bitmapView()->fileInfo());
    if (!isModified() && isDrawing(picture.path))
        picture.bitmap.clear(); // made for the screen; paper shows more
    DlgPrint::execForPicture(this, picture);
}

void AbstractViewWindow::onPrintSelection()
{
    if (bitmapView()->selectionRect().isEmpty() || !view()->ensureDevelopedImage())
        return;
    const QRect area = bitmapView()->selectionRect();
    ZovFileInfo info;
    info.setPlainImage(area.width(), area.height(), -1);
    info.loadTransform = bitmapView()->fileInfo().loadTransform;
    DlgPrint::execForPicture(this, { currentFilename(), -1, bitmapView()->bitmap().copy(area), info });
}

void AbstractViewWindow::onExport()
{
    imageSaver->exportImage();
}

void AbstractViewWindow::onConvert()
{
    fileCommands->convertInBatch();
}

void AbstractViewWindow::onFTP()
{
    const PictureSources pictures = fileCommands->picturesToSend();
    if (!pictures.isEmpty())
        DlgFtp::execForFiles(this, pictures);
}

void AbstractViewWindow::onContactSheet()
{
    if (!fileCommands->settleEdits())
        return;
    const QPointer<DlgContactSheet> dialog = new DlgContactSheet(this);
    connect(dialog, &DlgContactSheet::openBrowserRequested, this, &AbstractViewWindow::browseRequested,
        Qt::QueuedConnection);
    QStringList files = fileList->filesToRead();
    takeFilmsOfPictures(&files);
    runContactSheetDialog(dialog, pictureSources(files));
    delete dialog;
}

void AbstractViewWindow::onStrip()
{
    const QPointer<DlgStrip> dialog = new DlgStrip(this);
    const Bitmap joined = runStripDialog(dialog, subject().pictures());
    delete dialog;
    if (!joined.isNull())
        emit openRequested(nextStripName(), joined, ZovFileInfo());
}

void AbstractViewWindow::onSlideshow()
{
    if (fileCommands->settleEdits())
        (new DlgSlideshow(this))->execForFiles(fileList->filesToRead());
}

void AbstractViewWindow::onWallpaper()
{
    bitmapView()->stopAnimation();
    if (!view()->ensureFullImage())
        return;
    const QPointer<DlgWallpaper> dialog = new DlgWallpaper(this);
    dialog->runForPicture(subject().picture());
    delete dialog;
}
