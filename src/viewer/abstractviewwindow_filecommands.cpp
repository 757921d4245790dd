// The slots of the commands on files.
#include "viewer/abstractviewwindow.h"

#include "core/appsettings.h"
#include "disk/archive/archivereader.h"
#include "image/loadoptions.h"
#include "items/model/itemmodel.h"
#include "items/model/subject.h"
#include "items/operations/itemprocess.h"
#include "platform/shell.h"
#include "tools/share/dlgemail.h"
#include "viewer/quickslideshow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilecommands.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewsaver.h"
#include "views/files/options/dlgreadwritesettings.h"
#include "views/picture/mybitmapview.h"
#include "widgets/filedialogs.h"

void AbstractViewWindow::onBrowse()
{
    emit browseRequested(currentFilename());
}

void AbstractViewWindow::onOpenFile()
{
    if (const QString file = openImageFilter(this, currentFilename()); !file.isEmpty())
        emit openRequested(file, true);
}

void AbstractViewWindow::onReload()
{
    fileList->reload();
}

void AbstractViewWindow::onFullscreen()
{
    emit showFullscreenRequested();
}

void AbstractViewWindow::onOpenExplorer()
{
    const ArchivedFile entry = ArchivedFile::fromPath(currentFilename());
    if (QDir::isAbsolutePath(currentFilename()))
        platform::showInFileManager(entry ? entry.archive : currentFilename());
}

void AbstractViewWindow::onFormatSettings()
{
    QPointer<DlgReadWriteSettings> dialog = new DlgReadWriteSettings(this);
    SaveSettings chosen = LoadOptions::instance()->saveSettings;
    dialog->editOptions(*LoadOptions::instance(), chosen);
    LoadOptions::instance()->setSaveSettings(chosen);
    delete dialog;
}

void AbstractViewWindow::onCustomizeToolbar()
{
    const int toolBarPage = 2;
    emit settingsRequested(toolBarPage);
}

void AbstractViewWindow::onUserAction()
{
    if (const auto *button = qobject_cast<QAction *>(sender()))
        fileCommands->runUserAction(button->data().toStringList());
}

void AbstractViewWindow::onFileFirst()
{
    fileList->goTo(ItemSelectionModel::FirstFile);
}

void AbstractViewWindow::onFileLast()
{
    fileList->goTo(ItemSelectionModel::LastFile);
}

void AbstractViewWindow::onFilePrevious()
{
    fileList->goTo(ItemSelectionModel::PreviousFile);
}

void AbstractViewWindow::onFileNext()
{
    fileList->goTo(ItemSelectionModel::NextFile);
}

void AbstractViewWindow::onFileRandom()
{
    fileList->goTo(ItemSelectionModel::RandomFile);
}

void AbstractViewWindow::onQuickSlide()
{
    quickSlides->setRunning(!quickSlides->isRunning());
}

void AbstractViewWindow::onSave()
{
    imageSaver->save();
}

void AbstractViewWindow::onSaveAs()
{
    imageSaver->saveCurrent(true);
}

void AbstractViewWindow::onSaveCopy()
{
    imageSaver->saveCurrent(false);
}

void AbstractViewWindow::onSaveIfNeeded()
{
    if (isModified())
        imageSaver->save();
}

void AbstractViewWindow::onSaveSelectionAs()
{
    imageSaver->saveSelection();
}

void AbstractViewWindow::onDelete()
{
    fileCommands->deleteFile(AppSettings::instance()->useRecycleBin);
}

void AbstractViewWindow::onDeleteFileWithoutBin()
{
    fileCommands->deleteFile(false);
}

void AbstractViewWindow::onDelKey()
{
    if (imageEdits->tool())
        return;
    if (bitmapView()->selectionRect().isEmpty()) {
        onDelete();
    } else {
        onClear();
        onSelectNone();
    }
}

void AbstractViewWindow::onRename()
{
    fileCommands->rename();
}

void AbstractViewWindow::onCopyTo()
{
    fileCommands->copyTo();
}

void AbstractViewWindow::onMoveTo()
{
    fileCommands->moveTo();
}

void AbstractViewWindow::onProperties()
{
    fileCommands->showProperties();
}

void AbstractViewWindow::onSendEmail()
{
    const PictureSources pictures = fileCommands->picturesToSend();
    if (pictures.isEmpty())
        return;
    QPointer<DlgEmail> dialog = new DlgEmail(this);
    dialog->execAndSend(pictures, QString(), true);
    delete dialog;
}

void AbstractViewWindow::onRiot()
{
    fileCommands->runOptimiser();
}

void AbstractViewWindow::onRating(int rating)
{
    fileCommands->mark([rating](ItemModel *model, int row) { model->setRatingAt(row, rating); });
}

void AbstractViewWindow::onRatingAndMove(int rating)
{
    onRating(rating);
    onFileNext();
}

void AbstractViewWindow::onRatingDefault()
{
    fileCommands->mark([](ItemModel *model, int row) { model->increaseRating({ row }); });
}

void AbstractViewWindow::onColourLabel(int label)
{
    fileCommands->mark([label](ItemModel *model, int row) { model->setColorLabelAt(row, label); });
}

void AbstractViewWindow::onColourLabelAndMove(int label)
{
    onColourLabel(label);
    onFileNext();
}

void AbstractViewWindow::onLabelDefault()
{
    fileCommands->mark([](ItemModel *model, int row) { model->nextColorLabel({ row }); });
}

void AbstractViewWindow::onTagCurrent()
{
    fileCommands->mark([](ItemModel *model, int row) { model->toggleTagged({ row }); });
}

void AbstractViewWindow::onLosslessRotate90()
{
    fileCommands->transformLosslessly(ItemProcess::Rotate90);
}

void AbstractViewWindow::onLosslessRotate270()
{
    fileCommands->transformLosslessly(ItemProcess::Rotate270);
}

void AbstractViewWindow::onLosslessRotate180()
{
    fileCommands->transformLosslessly(ItemProcess::Rotate180);
}

void AbstractViewWindow::onLosslessRotateExif()
{
    fileCommands->transformLosslessly(ItemProcess::RotateByExif);
}

void AbstractViewWindow::onLosslessResetExif()
{
    fileCommands->transformLosslessly(ItemProcess::ResetExifOrientation);
}

void AbstractViewWindow::onLosslessFlipHorz()
{
    fileCommands->transformLosslessly(ItemProcess::FlipHorizontally);
}

void AbstractViewWindow::onLosslessFlipVert()
{
    fileCommands->transformLosslessly(ItemProcess::FlipVertically);
}

void AbstractViewWindow::onLosslessCrop()
{
    fileCommands->cropLosslessly();
}

void AbstractViewWindow::onGoogleMap()
{
    fileCommands->openMap("googlemap");
}

void AbstractViewWindow::onOpenStreet()
{
    fileCommands->openMap("openstreet");
}

void AbstractViewWindow::onGeoHack()
{
    fileCommands->openMap(AppSettings::instance()->mapService);
}

void AbstractViewWindow::onGoogleEarthApp()
{
    fileCommands->openGlobe();
}
