#include "viewer/viewedits.h"

#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "image/strangepictures.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "libzov/ops/zovops.h"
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
#include "viewer/viewfollower.h"
#include "viewer/viewoverlays.h"
#include "viewer/viewsaver.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QScopedValueRollback>

ViewEdits::ViewEdits(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
{
    stack.view = window->bitmapView();
    stack.setUndoLimit(AppSettings::instance()->undoMax);
    // Each step has the picture with the metadata of its time.
    connect(&stack, &QUndoStack::indexChanged, this, [this] {
        if (this->window->bitmapView()->hasOtherMetadata())
            this->window->bitmapView()->reloadInfo();
    });
    connect(&stack, &QUndoStack::indexChanged, this, &ViewEdits::modifiedChanged);
    connect(this, &ViewEdits::modifiedChanged, this, &ViewEdits::updateLogoutQuestion);
}

ViewEdits::~ViewEdits()
{
    stack.disconnect();
    delete currentTool;
}

bool ViewEdits::hasUnsavedWork() const
{
    return isModified() || (currentTool && currentTool->hasResult());
}

void ViewEdits::updateLogoutQuestion()
{
    if (!isModified())
        logoutQuestion.reset();
    else if (!logoutQuestion)
        logoutQuestion.emplace();
}

void ViewEdits::markModified()
{
    changedWithoutStep = unsavedWithoutStep = true;
    emit modifiedChanged();
}

void ViewEdits::markSaved()
{
    // The file may lack what the window still knows, so who comes back to it has it read anew.
    changedWithoutStep = true;
    unsavedWithoutStep = false;
    stack.setClean();
    emit modifiedChanged();
}

void ViewEdits::reset()
{
    changedWithoutStep = unsavedWithoutStep = false;
    window->bitmapView()->metadataEdits() = {};
    stack.clear();
    updateLogoutQuestion();
}

bool ViewEdits::prepareImage()
{
    window->bitmapView()->stopAnimation();
    if (!window->view()->ensureFullImage())
        return false;
    window->follower()->catchUp();
    return window->view()->ensureDevelopedImage();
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
    const QScopedValueRollback<bool> step(stack.keepsContent, true);
    apply([degrees](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) {
        return rotateKeepOrientation(source, target, degrees);
    });
}

void ViewEdits::flip(bool vertically)
{
    const QScopedValueRollback<bool> step(stack.keepsContent, window->bitmapView()->selectionRect().isEmpty());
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
    if (prepareImage() && !window->bitmapView()->selectionRect().isEmpty())
        apply(process);
}

void ViewEdits::deskew()
{
    if (!prepareImage())
        return;
    ZovDeskew process;
    BitmapViewProcess edit(window->bitmapView(), &stack);
    // Saved again, a page that was straight would only lose quality.
    if (edit.apply(process) && window->bitmapView()->bitmap().looksLike(edit.startImage()))
        edit.cancel();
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
    const QScopedValueRollback<bool> step(stack.keepsContent, true);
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
    MyBitmapView *view = window->bitmapView();
    view->metadataEdits().clean(flags, view->fileInfo());
    view->reloadInfo();
    markModified();
}

void ViewEdits::editMetadata(MetadataDialog *editor)
{
    const QPointer<MetadataDialog> dialog = editor;
    MyBitmapView *view = window->bitmapView();
    ViewFileList *files = window->files();
    // All pages share one description, which stands with the first. The others would show empty fields for it, and
    // a page that only took it in memory could just be saved as a copy.
    const bool hasPages = files->selection() && view->pageCount() > 1;
    if ((files->isShared() || hasPages) && !files->showsArchive()) {
        const auto shown = files->selectShown();
        if (dialog->execForSelection(SelectionSource(shown.get())) && dialog) {
            view->reloadInfo();
            window->overlays()->update();
        }
    } else if (prepareImage()) {
        const auto takeChange = [&](const MetadataEdits::Change &change, bool inMemoryOnly) {
            // What is in the file would else disappear under an older edit.
            if (inMemoryOnly || !view->metadataEdits().isEmpty())
                changeMetadata(change);
            else
                view->reloadInfo();
            window->overlays()->update();
        };
        dialog->execForImage(window->currentFilename(), view->bitmap(), view->fileInfo(), files->model(), takeChange);
    }
    delete dialog;
}

void ViewEdits::changeMetadata(const MetadataEdits::Change &change)
{
    window->bitmapView()->metadataEdits().add(change);
    window->bitmapView()->reloadInfo();
    markModified();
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
    if (written)
        window->bitmapView()->reloadInfo();
    window->overlays()->update();
}

void ViewEdits::countColors()
{
    if (!prepareImage())
        return;
    const unsigned count = zovCountColors(window->bitmapView()->bitmap().zovBitmap());
    showMessage(window, tr("Colors count"), tr("Number of unique colors: %1").arg(count), QMessageBox::Information);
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
    if (watermark.load(file) != ZOV_OK || !alive)
        return;
    QByteArray drawing;
    if (FileTypeManager::instance()->is(file, FileTypeManager::Svg))
        drawing = askDisk([file] { return readSvg(file); }).value_or(QByteArray());
    if (alive && canOpenTool())
        openTool(new ViewWatermarkAction(watermark, drawing, window->view(), &stack));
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
