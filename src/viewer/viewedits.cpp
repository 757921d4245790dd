#include "viewer/viewedits.h"

#include "core/appsettings.h"
#include "core/filedialogs.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "tools/adjust/dlgpalette.h"
#include "tools/adjust/dlgsetdpi.h"
#include "tools/adjust/editdialog.h"
#include "tools/adjust/removebackground.h"
#include "tools/metadata/dlgclean.h"
#include "tools/metadata/files/dlgcomment.h"
#include "tools/metadata/metadatadialog.h"
#include "tools/paint/paintdialog.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/tools/viewcropaction.h"
#include "viewer/tools/viewspotlightaction.h"
#include "viewer/tools/viewtextaction.h"
#include "viewer/tools/viewwatermarkaction.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewoverlays.h"
#include "viewer/viewsaver.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

ViewEdits::ViewEdits(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
{
    stack.view = window->bitmapView();
    stack.setUndoLimit(AppSettings::instance()->undoMax);
    connect(&stack, &QUndoStack::indexChanged, this, &ViewEdits::cleanShownImage);
    connect(&stack, &QUndoStack::indexChanged, this, &ViewEdits::modifiedChanged);
}

ViewEdits::~ViewEdits()
{
    stack.disconnect();
    delete currentTool;
}

void ViewEdits::markModified()
{
    changedWithoutStep = unsavedWithoutStep = true;
    emit modifiedChanged();
}

void ViewEdits::markSaved()
{
    unsavedWithoutStep = false;
    cleanedFlags = 0;
    stack.setClean();
    emit modifiedChanged();
}

void ViewEdits::reset()
{
    changedWithoutStep = unsavedWithoutStep = false;
    cleanedFlags = 0;
    stack.clear();
}

bool ViewEdits::prepareImage()
{
    window->bitmapView()->stopAnimation();
    return window->view()->ensureFullImage();
}

void ViewEdits::apply(BitmapProcessBase &process)
{
    if (prepareImage())
        BitmapViewProcess(window->bitmapView(), &stack).apply(process);
}

void ViewEdits::apply(const ZovBitmapProcess::Function &function)
{
    ZovBitmapProcess process(function);
    apply(process);
}

void ViewEdits::rotate(int degrees)
{
    apply([degrees](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) {
        return rotateKeepOrientation(source, target, degrees);
    });
}

void ViewEdits::flip(bool vertically)
{
    apply([vertically](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) {
        return flipWithRegions(source, target, area, vertically);
    });
}

void ViewEdits::clearSelectedArea()
{
    BitmapProcessCut process;
    process.color = ViewSettings::instance()->clearColor;
    // To the library no selection would mean everything.
    if (prepareImage() && !window->bitmapView()->selectionRect().isEmpty())
        apply(process);
}

void ViewEdits::removeRedEyes()
{
    BitmapProcessRedeyes process;
    apply(process);
}

void ViewEdits::deskew()
{
    ZovDeskew process;
    process.color = ViewSettings::instance()->clearColor;
    apply(process);
}

void ViewEdits::adjust(EditDialog *dialog)
{
    const QPointer<EditDialog> alive(dialog);
    if (prepareImage()) {
        BitmapViewProcess edit(window->bitmapView(), &stack);
        dialog->exec(edit);
    }
    delete alive;
}

void ViewEdits::replaceImage(const Bitmap &image)
{
    const BitmapViewProcess edit(window->bitmapView(), &stack);
    applyBitmapToView(window->bitmapView(), image);
}

void ViewEdits::removeBackground()
{
    if (!prepareImage())
        return;
    BitmapViewProcess edit(window->bitmapView(), &stack);
    ::removeBackground(window, edit);
}

void ViewEdits::draw()
{
    if (!prepareImage())
        return;
    const QPointer<PaintDialog> dialog = new PaintDialog(window);
    const Bitmap painted = dialog->edit(window->currentFilename(), window->bitmapView()->bitmap());
    if (!dialog)
        return; // and the window with it
    delete dialog;
    if (!painted.isNull())
        replaceImage(painted);
}

void ViewEdits::editPalette()
{
    if (!prepareImage())
        return;
    Bitmap image = window->bitmapView()->bitmap();
    BitmapPalette palette = image.palette();
    const QPointer<DlgPalette> dialog = new DlgPalette(window);
    const bool accepted = dialog->exec(palette);
    if (!dialog)
        return;
    delete dialog;
    if (!accepted)
        return;
    image.setPalette(palette);
    replaceImage(image);
}

void ViewEdits::setResolution()
{
    if (!prepareImage())
        return;
    Bitmap image = window->bitmapView()->bitmap();
    const QPointer<DlgSetDpi> dialog = new DlgSetDpi(window);
    const bool accepted = dialog->exec(image);
    if (!dialog)
        return;
    delete dialog;
    if (accepted)
        replaceImage(image);
}

void ViewEdits::cleanMetadata()
{
    if (!prepareImage())
        return;
    QPointer<DlgClean> dialog = new DlgClean(window);
    const int flags = dialog->exec(false);
    if (!dialog)
        return;
    delete dialog;
    if (!flags)
        return;
    cleanedFlags |= flags;
    cleanShownImage();
    markModified();
}

void ViewEdits::cleanShownImage()
{
    if (!cleanedFlags || window->bitmapView()->bitmap().isNull())
        return;
    // On a copy: the image may be shared with another tab or with the browser's preview.
    Bitmap cleaned = window->bitmapView()->bitmap();
    cleaned.detach();
    cleaned.cleanMetadata(cleanedFlags);
    applyBitmapToView(window->bitmapView(), cleaned);
}

void ViewEdits::editMetadata(MetadataDialog *editor)
{
    const QPointer<MetadataDialog> dialog = editor;
    MyBitmapView *view = window->bitmapView();
    ViewFileList *files = window->files();
    bool written = false, inMemoryOnly = false;
    Bitmap image;
    if (files->isShared() && !files->showsArchive()) {
        const auto shown = files->selectShown();
        written = dialog->execForSelection(SelectionSource(shown.get()));
    } else if (prepareImage()) {
        image = view->bitmap();
        written = dialog->execForImage(window->currentFilename(), image, view->fileInfo(), files->model(), &inMemoryOnly);
    }
    if (!dialog)
        return; // and the window with it
    delete dialog;
    if (!written)
        return;
    if (!image.isNull()) {
        BitmapProcessCopy process;
        process.bitmap = image;
        view->applyProcess(&process);
    }
    if (inMemoryOnly)
        markModified();
    else if (isPristine())
        view->reloadInfo();
    window->overlays()->update();
}

void ViewEdits::editComment()
{
    ViewFileList *files = window->files();
    if (!files->selection())
        return;
    const QPointer<DlgComment> dialog = new DlgComment(window);
    const auto shown = files->selectShown();
    const bool written = dialog->execForSelection(SelectionSource(shown.get()));
    if (!dialog)
        return;
    delete dialog;
    if (written && isPristine())
        window->bitmapView()->reloadInfo();
    window->overlays()->update();
}

void ViewEdits::countColors()
{
    if (!prepareImage())
        return;
    const unsigned count = zovCountColors(window->bitmapView()->bitmap().zovBitmap());
    QMessageBox::information(window, tr("Colors count"), tr("Number of unique colors: %1").arg(count));
}

bool ViewEdits::canOpenTool()
{
    return !currentTool && prepareImage();
}

void ViewEdits::openTool(ViewAction *tool)
{
    currentTool = tool;
    static_cast<QBoxLayout *>(window->view()->parentWidget()->layout())->insertWidget(0, tool);
    connect(tool, &QObject::destroyed, window, &AbstractViewWindow::scheduleUpdate);
    window->updateMenu();
}

void ViewEdits::crop()
{
    if (currentTool) {
        currentTool->apply();
    } else if (!prepareImage()) {
        return;
    } else if (window->bitmapView()->selectionRect().isValid()) {
        BitmapViewProcess edit(window->bitmapView(), &stack);
        cropToSelection(edit);
    } else {
        auto *tool = new ViewCropAction(window->view(), &stack);
        connect(tool, &ViewCropAction::saveRequested, window->saver(), &ViewSaver::saveToolResult);
        openTool(tool);
    }
}

void ViewEdits::addText()
{
    if (canOpenTool())
        openTool(new ViewTextAction(window->view(), &stack));
}

void ViewEdits::addSpotlight()
{
    if (canOpenTool())
        openTool(new ViewSpotlightAction(window->view(), &stack));
}

void ViewEdits::addWatermark()
{
    if (!canOpenTool())
        return;
    QString &lastFolder = AppSettings::instance()->importPathname;
    const QPointer<ViewEdits> alive = this;
    const QString file = openImageFilter(window, lastFolder.isEmpty() ? window->currentFilename() : lastFolder);
    if (!alive || file.isEmpty())
        return;
    lastFolder = PathParts(file).folder;
    Bitmap watermark;
    if (watermark.load(file) == ZOV_OK && canOpenTool())
        openTool(new ViewWatermarkAction(watermark, window->view(), &stack));
}

void ViewEdits::cancelTool()
{
    if (currentTool)
        currentTool->cancel();
}

void ViewEdits::settleTool()
{
    if (currentTool)
        currentTool->settle();
}

void ViewEdits::closeTool()
{
    delete currentTool;
}

#include "moc_viewedits.cpp"
