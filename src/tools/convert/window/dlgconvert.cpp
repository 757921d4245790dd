/*
 * Ties the pages of the batch window together: the input list, the actions with their preview, the
 * output settings and the run. The button and the hot folders both go through startConversion() to
 * askAndStart(), which gathers the settings, looks for a place for the results, asks the user and
 * hands over to the run page. That page reports back to onRunStarted() and onRunFinished(), which
 * lock and free the others. All windows stand in one shared list, by which new files from hot
 * folders go to a single window. Dialogs run an event loop in which the window may be closed, so
 * several methods check a QPointer after them.
 */
#include "tools/convert/window/dlgconvert.h"
#include "ui_dlgconvert.h"

#include "core/appsettings.h"
#include "core/pathparts.h"
#include "core/product.h"
#include "core/settingshelper.h"
#include "disk/folderwalk.h"
#include "items/model/itemmodel.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/markwriter.h"
#include "platform/associations.h"
#include "platform/paths.h"
#include "tools/convert/window/dlgconvertthread.h"
#include "tools/convert/window/dlghotfolder.h"
#include "tools/convert/window/hotfolders.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QBuffer>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QMenu>
#include <QMessageBox>
#include <QMimeData>
#include <QPointer>

// The same pair looks up, adds and removes the entry in the folder menu. If it were changed, an
// entry made earlier would no longer be found.
static const char folderClass[] = "Directory", folderVerb[] = "Transmuto";

// In the order of creation, which matters to takesNewFiles(): it falls back on the first.
QList<DlgConvert *> DlgConvert::windows;

DlgConvert::DlgConvert(QWidget *parent)
    : QWidget(parent)
    , ui(std::make_unique<Ui::DlgConvertClass>())
    , processList(std::make_shared<ActionRegistry>())
    , hotFolders(HotFolders::shared())
{
    windows.append(this);
    ui->setupUi(this);
    setAcceptDrops(true);
    baseTitle = windowTitle();
    ui->cbFormatColor->hide();
    ui->pbStop->hide();
    ui->cbScript->installEventFilter(this);
    ui->tbFacebook->setVisible(!product::address(product::Facebook).isEmpty());
    // The page of the run opens with the first run; onRunStarted() enables it.
    ui->tabWidget->setTabEnabled(ui->tabWidget->indexOf(ui->tab_4), false);
    ui->wFilelist->setFilterVisible(true);
    ui->wFilelist->setViewFlag(false);

    connectInput();
    connectActions();
    connectRun();
    connectScripts();
    // Has to come before restoreActions(), which reads the check box for saved actions that is
    // restored here.
    restoreSettings();
    restoreActions();
    // An empty list sends no signal, so the titles and the state of the buttons are set once by
    // hand.
    updateListCount();
    onActionsChanged();

    connect(ui->tabWidget, &QTabWidget::currentChanged, this, &DlgConvert::onTabIndexChanged);
    connect(ui->pbClose, &QPushButton::clicked, this, &DlgConvert::rejected);
    // Without a function set from outside, the button does nothing.
    connect(ui->pbLoadSettings, &QPushButton::clicked, this, [this] {
        if (editFormats)
            editFormats(this);
    });
    connect(ui->cbConvert, &QCheckBox::clicked, this, &DlgConvert::onContextConvert);
    connect(ui->cpBackColor, &MyColorButton::colorChanged, ui->gbPreview, &ConvertPreview::setBackgroundColor);
    connect(ui->tbFacebook, &QToolButton::clicked, this,
        [] { QDesktopServices::openUrl(product::address(product::Facebook)); });
}

// What the pages tell while they go is of no interest any more. The preview looks into the list of files, and the run
// uses the actions, so these two go first.
DlgConvert::~DlgConvert()
{
    // Must come before remind(): while this window is in the list, takesNewFiles() of the others
    // could still point to it.
    windows.removeOne(this);
    hotFolders->remind(); // another window takes them
    for (QObject *part : findChildren<QObject *>())
        part->disconnect(this);
    // A deleted QObject takes itself out of its parent's children, so the normal cleanup doesn't
    // delete these two a second time.
    delete ui->gbPreview;
    delete ui->tab_4;
}

void DlgConvert::connectInput()
{
    const ItemModel *files = ui->wFilelist->model();
    connect(files, &ItemModel::rowsInserted, this, &DlgConvert::updateListCount);
    connect(files, &ItemModel::rowsRemoved, this, &DlgConvert::updateListCount);
    connect(files, &ItemModel::modelReset, this, &DlgConvert::updateListCount);
    connect(ui->wFilelist, &FileListWidget::doubleClicked, this, &DlgConvert::onDoubleClicked);
    connect(ui->pbHotFolders, &QPushButton::clicked, this, &DlgConvert::onHotFolders);
    // The queued connection puts the handling off to the event loop. A conversion with its
    // questions thus never begins inside the code that sent the request, such as the end of a run
    // or a closing window.
    connect(
        hotFolders.get(), &HotFolders::processNeeded, this, &DlgConvert::onHotFoldersRequested, Qt::QueuedConnection);
}

void DlgConvert::connectActions()
{
    connect(ui->tbAdd, &QToolButton::clicked, this, &DlgConvert::onAdd);
    connect(ui->tbClear, &QToolButton::clicked, ui->apActionList, &ConvertActionPanel::clearAll);
    connect(ui->apActionList, &ConvertActionPanel::settingsChanged, this, &DlgConvert::onActionsChanged);
    connect(ui->apActionList, &ConvertActionPanel::itemCountChanged, this, &DlgConvert::onActionsChanged);
    ui->gbPreview->registry = processList;
    ui->gbPreview->setFiles(ui->wFilelist->model());
    // The preview is given a function instead of a list, so it gets the steps as they are when it
    // asks.
    ui->gbPreview->listActions = [this] { return ui->apActionList->entries(); };
}

void DlgConvert::connectRun()
{
    connect(ui->pbConvert, &QPushButton::clicked, this, &DlgConvert::onConvert);
    connect(ui->pbStop, &QPushButton::clicked, ui->tab_4, &ConvertStatus::stop);
    connect(ui->tab_4, &ConvertStatus::started, this, &DlgConvert::onRunStarted);
    connect(ui->tab_4, &ConvertStatus::finished, this, &DlgConvert::onRunFinished);
    connect(ui->tab_4, &ConvertStatus::titleChangeRequest, this, &DlgConvert::titleChangeRequest);
    connect(ui->tab_4, &ConvertStatus::browseRequested, this, &DlgConvert::browseRequested);
    connect(ui->tab_4, &ConvertStatus::resultSaved, hotFolders.get(), &HotFolders::noteResult);
    ui->tab_4->listActions = [this] { return ui->apActionList->scriptEntries(); };
}

// Serves both restoreSettings() and saveSettings(), so that key and default stand in one place. A
// control added here is covered in both directions.
void DlgConvert::addPairs(SettingsHelper &helper) const
{
    helper.addPair({ ui->cbReload, "LoadLastScript", false });
    helper.addPair({ ui->cbClearFilename, "ClearFilename", false });
    helper.addPair({ ui->cbHotFolderProcess, "HotFoldersProcess", false });
    helper.addPair({ ui->cbSaveActions, "SaveActions", true });
    helper.addPair({ ui->cbRestoreInput, "RestoreInput", false });
    helper.addPair({ ui->cpBackColor, "BackColor", QColor(Qt::black) });
}

void DlgConvert::restoreSettings()
{
    SettingsHelper helper("Convert");
    QSettings &settings = helper.settings();
    ui->tab_3->restoreSettings(helper);
    addPairs(helper);
    // The size and place belong to the dialog around this widget. With a parent of another kind
    // the cast gives null.
    restoreDialogState(helper, qobject_cast<QDialog *>(parentWidget()));
    // Asked only after the stored states have been restored; before that the box would show its
    // state from the form.
    if (ui->cbClearFilename->isChecked())
        ui->tab_3->clearFilename();
    // The constructor connects the colour button only after this method, so the restored colour
    // has to be passed on by hand.
    ui->gbPreview->setBackgroundColor(ui->cpBackColor->currentColor());
    ui->gbPreview->setOn(settings.value("Preview", true).toBool());
    ui->gbPreview->setPicture(settings.value("PictFilename").toString());
    ui->wFilelist->restoreSettings(&settings);
    restoreScripts(helper);

    for (QWidget *widget : std::initializer_list<QWidget *>{ ui->label_11, ui->cbUpdate })
        widget->setVisible(!product::address(product::UpdateServer).isEmpty());
    // Kept in the general settings of the program, not in the "Convert" group used above; without
    // a stored value the third entry is chosen.
    ui->cbUpdate->setCurrentIndex(AppSettings::instance()->settings().value("Start/checkFreq", 2).toInt());
    // The state is read from the system and not from the settings, so it shows whether the menu
    // entry exists now. As onContextConvert() is connected to clicked, which setChecked() doesn't
    // send, nothing is registered or removed here.
    ui->cbConvert->setChecked(platform::hasFolderVerb(folderClass, folderVerb));
}

void DlgConvert::saveSettings()
{
    SettingsHelper helper("Convert");
    QSettings &settings = helper.settings();
    ui->tab_3->saveSettings(helper);
    addPairs(helper);
    helper.window = qobject_cast<QDialog *>(parentWidget());
    saveDialogState(helper);
    settings.setValue("Preview", ui->gbPreview->isOn());
    settings.setValue("PictFilename", ui->gbPreview->picture());
    ui->wFilelist->saveSettings(&settings);
    settings.setValue("Path", scriptFolder);
    settings.setValue("script", scriptList());
    // With the box off an empty value is written instead of none, so that a name from an earlier
    // session doesn't come back. The input files below are treated the same way.
    settings.setValue("LastScript", ui->cbReload->isChecked() ? ui->cbScript->currentText() : QString());
    settings.setValue(
        "inputFiles", ui->cbRestoreInput->isChecked() ? QVariant(ui->wFilelist->fileNames()) : QVariant(QString()));

    QBuffer lastActions;
    const bool withActions = ui->cbSaveActions->isChecked();
    // Written even when the actions aren't to be saved, then with an empty list of steps, because
    // restoreActions() takes the output format from the same script in either case.
    writeScript(&lastActions, QString(), withActions ? ui->apActionList->scriptEntries() : QList<ScriptEntry>(),
        { ui->tab_3->formatEntries(), {}, {} });
    settings.setValue("lastActions", lastActions.data());
    AppSettings::instance()->settings().setValue("Start/checkFreq", ui->cbUpdate->currentIndex());
}

void DlgConvert::restoreActions()
{
    QByteArray stored = SettingsHelper("Convert").settings().value("lastActions").toByteArray();
    // QBuffer keeps only a pointer to the byte array, so the array has to be a local that lives as
    // long as the buffer.
    QBuffer device(&stored);
    Script script;
    // If nothing readable is stored, the actions and the output page stay as they are.
    if (!readScriptDevice(&device, *processList, &script))
        return;
    if (ui->cbSaveActions->isChecked())
        ui->apActionList->setActions(script.actions);
    ui->tab_3->setOutputParams(script.output);
}

static QStringList withoutFolders(const QStringList &paths)
{
    // Works on its own copy of the paths and touches no widget. Files keep their place in the
    // order, and a folder is replaced by the pictures found in it: a.jpg, a folder with two
    // pictures and b.jpg give four paths.
    const auto read = [paths](LongWork &work) {
        QStringList files;
        for (const QString &path : paths) {
            if (QFileInfo(path).isDir())
                files += imageFilesInFolder(path, true, [&] { return work.stop.load(); });
            else
                files.append(path);
        }
        return files;
    };
    // Without an answer the list is empty, so files named directly aren't used either, and
    // addFiles() then shows the input page.
    return askDiskForMany(DlgConvert::tr("Reading the folders..."), read).value_or(QStringList());
}

void DlgConvert::addFiles(const QStringList &paths, const QString &scriptPath)
{
    // What only makes sense where this window is the whole program.
    for (QWidget *widget :
        std::initializer_list<QWidget *>{ ui->wLinks, ui->gbExtraSettings, ui->cbExifRotate, ui->cbRestoreInput })
        widget->hide();
    // May be reached more than once: when the page is already out, indexOf() gives -1 and
    // removeTab() does nothing.
    ui->tabWidget->removeTab(ui->tabWidget->indexOf(ui->tab_5));

    const QPointer<DlgConvert> alive = this;
    // The script comes before the files. Loading it can take the window away, hence the check that
    // follows before any widget is used.
    if (!scriptPath.isEmpty())
        loadScriptFile(scriptPath);
    if (!alive)
        return;
    const QStringList files = withoutFolders(paths);
    if (!alive)
        return;
    ui->wFilelist->addFiles(files);
    // During a run the page with its log stays in front. Otherwise the user lands on the output
    // settings, or on the input list if no file came.
    if (!ui->tab_4->isRunning())
        ui->tabWidget->setCurrentWidget(files.isEmpty() ? ui->tabFileList : ui->tab_3);
}

void DlgConvert::updateListCount()
{
    const int count = ui->wFilelist->model()->rowCount();
    ui->tabWidget->setTabText(ui->tabWidget->indexOf(ui->tabFileList), tr("Input: %n file(s)", nullptr, count));
    // An empty list can't be started from the button; startConversion() checks for itself as well,
    // since hot folders don't use the button.
    ui->pbConvert->setEnabled(count > 0);
}

void DlgConvert::onActionsChanged()
{
    const ConvertActionPanel *actions = ui->apActionList;
    // Three steps with two of them ticked read "Actions [2/3]".
    const QString title = tr("Actions") + QString(" [%1/%2]").arg(actions->checkedCount()).arg(actions->count());
    ui->gbSettings->setTitle(title);
    ui->tabWidget->setTabText(ui->tabWidget->indexOf(ui->tab), title);
    ui->tbClear->setEnabled(actions->count() > 0);
    ui->gbPreview->onSettingsChanged();
}

void DlgConvert::onAdd()
{
    QMenu *menu = createAddMenu(*processList, this);
    // popup() returns at once, so the menu can't be deleted at the end of this method. It goes
    // when it closes, and the choice arrives through the signal.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    connect(menu, &QMenu::triggered, ui->apActionList, [this](const QAction *action) {
        ui->apActionList->addAction(action->data().value<ProcessBase *>(), ui->gbPreview->pictureSize());
    });
    menu->popup(ui->tbAdd->mapToGlobal(ui->tbAdd->rect().topRight()));
}

void DlgConvert::onDoubleClicked(const QString &path)
{
    // The dialog is a child of the window. Should the window go while it is open, the pointer
    // becomes null and the delete at the end does nothing.
    const QPointer<QDialog> dialog = new QDialog(this);
    auto *picture = new MyBitmapWidget(dialog);
    (new QVBoxLayout(dialog))->addWidget(picture);
    dialog->setWindowTitle(fileNameOfPath(path));
    dialog->resize(640, 480);
    if (picture->view()->loadWithProgress(QFileInfo(path), batchLoadParams()))
        dialog->exec();
    delete dialog;
}

// A turn of the wheel on the way is not to replace all steps by those of the next preset.
bool DlgConvert::eventFilter(QObject *watched, QEvent *event)
{
    // True means handled, so the box with the scripts never sees the wheel. The constructor
    // installs the filter on that box alone; other events go the usual way.
    return event->type() == QEvent::Wheel || QWidget::eventFilter(watched, event);
}

// Only keys that the focused control has no use for arrive here.
void DlgConvert::keyPressEvent(QKeyEvent *event)
{
    const QWidget *page = ui->tabWidget->currentWidget();
    if (page == ui->tabFileList && event->key() == Qt::Key_Delete)
        ui->wFilelist->onRemove();
    else if (page == ui->tab && event->key() == Qt::Key_Space)
        ui->gbPreview->onSwitchTab();
    else
        QWidget::keyPressEvent(event);
}

void DlgConvert::dragEnterEvent(QDragEnterEvent *event)
{
    // Refused until the delivery is over too, because isRunning() stays true that long.
    event->setAccepted(event->mimeData()->hasUrls() && !ui->tab_4->isRunning());
}

void DlgConvert::dropEvent(QDropEvent *event)
{
    ui->wFilelist->model()->addFiles(localPathsOf(event->mimeData()->urls()), -1, true);
    ui->tabWidget->setCurrentWidget(ui->tabFileList);
    event->setDropAction(Qt::CopyAction); // or the other program deletes what it takes for moved
    event->accept();
}

void DlgConvert::onHotFolders()
{
    const QPointer<DlgHotFolder> dialog = new DlgHotFolder(this);
    if (dialog->execSettings())
        hotFolders->start();
    delete dialog;
}

// Each new file goes to one window: the first that converts at once, or else the first.
bool DlgConvert::takesNewFiles() const
{
    const auto converts = [](const DlgConvert *window) { return window->ui->cbHotFolderProcess->isChecked(); };
    // With three windows of which the second and third have the box ticked, the second gets the
    // files; with none ticked, the first does. The list holds at least this window, so first() has
    // something to return.
    const auto converting = std::find_if(windows.begin(), windows.end(), converts);
    return this == (converting == windows.end() ? windows.first() : *converting);
}

// Every open window gets the request, and all but the one chosen by takesNewFiles() return. The
// flag starting covers the time of the questions, when isRunning() is still false though a
// conversion is on its way.
void DlgConvert::onHotFoldersRequested()
{
    // The files wait in their list until the run and its delivery are over.
    if (!takesNewFiles() || ui->tab_4->isRunning() || starting)
        return;
    // Taken only after the checks above: files fetched by a window that then turned back would be
    // lost to the others.
    const QStringList files = hotFolders->takeNewFiles();
    if (files.isEmpty())
        return;
    // Files that aren't converted at once, because the box is off or the user declined, go to the
    // input list and so aren't lost.
    if (!ui->cbHotFolderProcess->isChecked() || !startConversion(files, true))
        ui->wFilelist->model()->addFiles(files);
}

void DlgConvert::onContextConvert(bool add)
{
    if (add)
        platform::addFolderVerb(
            folderClass, folderVerb, tr("Convert with Transmuto"), QCoreApplication::applicationFilePath());
    else
        platform::removeFolderVerb(folderClass, folderVerb);
}

void DlgConvert::onConvert()
{
    startConversion(ui->wFilelist->fileNames(), false);
}

// What lies in an archive is converted as a copy, and beside that the results would go with it.
bool DlgConvert::hasPlaceForResults(const ConvertSettings &settings) const
{
    const auto isExtracted = [](const QString &path) { return TemporaryFileList::instance()->holds(path); };
    // One of three is enough: the results are delivered in another way, the folder is a full path,
    // or no input is a temporary file. A relative folder such as "out" together with a picture
    // from an archive fails.
    return ui->tab_3->runOptions().output != ConvertDelivery::Folder || QDir::isAbsolutePath(settings.folder)
        || std::none_of(settings.inputs.begin(), settings.inputs.end(), isExtracted);
}

// Told before the work: without its folder, the ZIP file can't be written afterwards. A bare name means one beside the
// pictures.
bool DlgConvert::findArchiveFolder(const QString &input, QString *archive)
{
    *archive = QDir(TemporaryFileList::instance()->folderForResults(input)).absoluteFilePath(*archive);
    // By now the name is a full path: "trip.zip" has been placed in the folder for the results of
    // the first picture, while a path that was already absolute is left alone by
    // absoluteFilePath(). The caller's string is changed in either case.
    const QString folder = folderOfPath(*archive);
    const QPointer<DlgConvert> alive = this;
    const auto facts = askForFacts(folder);
    // No answer about the folder counts as a no, without a message. If the window has gone, there
    // is nothing left to show one on.
    if (!facts || !alive)
        return false;
    if (!facts->isDir)
        showMessage(
            this, baseTitle, tr("The folder for the ZIP file doesn't exist:\n%1").arg(platform::nativePath(folder)));
    return facts->isDir;
}

bool DlgConvert::startConversion(const QStringList &paths, bool fromHotFolders)
{
    if (paths.isEmpty())
        return false;
    const QPointer<DlgConvert> alive = this;
    // Set during the questions, so that onHotFoldersRequested(), called from the event loop of a
    // dialog, doesn't begin a second conversion.
    starting = true;
    const bool started = askAndStart(paths, fromHotFolders);
    // True although nothing may have started: the caller in onHotFoldersRequested() would
    // otherwise go on to use the widgets of a deleted window.
    if (!alive)
        return true;
    starting = false;
    // Requests that came during the questions were turned away, so they are called up again here.
    // After a successful start onRunFinished() does this.
    if (!started)
        hotFolders->remind();
    return started;
}

bool DlgConvert::askAndStart(const QStringList &paths, bool fromHotFolders)
{
    ConvertSettings settings = ui->tab_3->settings();
    settings.inputs = paths;
    // The first of equal paths stays in its place, so the order of the list is kept.
    settings.inputs.removeDuplicates(); // a folder is easily added to files that lie in it
    settings.actions = ui->apActionList->entries();
    settings.registry = processList;

    // Checked before the user is asked anything, and the page where a folder can be chosen is
    // brought to the front.
    if (!hasPlaceForResults(settings)) {
        ui->tabWidget->setCurrentWidget(ui->tab_3);
        showMessage(this, baseTitle,
            tr("Pictures from an archive, or never saved, have no folder of their own. "
               "Please choose one for the results."),
            QMessageBox::Information);
        return false;
    }

    ConvertRunOptions options = ui->tab_3->runOptions();
    // Runs from hot folders follow one another unasked, so their reports are added to the log
    // instead of replacing it.
    options.keepLog = fromHotFolders;
    if (options.output == ConvertDelivery::Zip && !options.target.isEmpty()
        && !findArchiveFolder(paths.first(), &options.target))
        return false;
    // Gathered after findArchiveFolder(), so the target is the full path. With a bare ZIP name,
    // new files from another folder give another target, and the question comes again.
    const QVariantList asked = { settings.delOrg, settings.filename, settings.checkFilesize, settings.overwrite,
        settings.folder, settings.format, ConvertLog::changesText(settings), options.output, options.target };
    const QPointer<DlgConvert> alive = this;
    // Hot folders ask only if something in the list differs from what was last agreed to, for
    // example the format. A run from the button goes through askBeforeRun() each time.
    const bool wanted = (fromHotFolders && asked == confirmedForHotFolders) || ui->tab_3->askBeforeRun(settings);
    if (wanted)
        MarkWriter::instance()->finish(); // of what was rated since the files were handed over
    // The question and the waiting both come before this check, and either may have seen the
    // window close. Members are used again only after it.
    if (!alive || !wanted)
        return false;
    // Kept only after a yes, and only for hot folders: agreeing to a run from the button doesn't
    // spare them the question.
    if (fromHotFolders)
        confirmedForHotFolders = asked;

    // Left empty for hot folders. onRunFinished() takes that as a sign to neither clear the input
    // list nor close the window, since the files there were not part of the run.
    listedInputs = fromHotFolders ? QSet<QString>() : QSet<QString>(paths.begin(), paths.end());
    ui->wFilelist->model()->stopLoading();
    ui->tab_4->logFolder = scriptFolder;
    if (ui->tab_4->start(settings, options))
        return true;
    showMessage(this, baseTitle, tr("There is no place for the converted files in the temporary folder."));
    return false;
}

void DlgConvert::onRunStarted()
{
    // The run uses the actions, so the pages where they and the input could be changed are locked
    // until onRunFinished().
    for (QWidget *page : std::initializer_list<QWidget *>{ ui->tabFileList, ui->tab, ui->tab_3 })
        ui->tabWidget->setTabEnabled(ui->tabWidget->indexOf(page), false);
    ui->tabWidget->setTabEnabled(ui->tabWidget->indexOf(ui->tab_4), true);
    ui->tabWidget->setCurrentWidget(ui->tab_4);
    ui->frame->setEnabled(false);
    ui->pbConvert->hide();
    ui->pbClose->hide();
    ui->pbStop->show();
}

void DlgConvert::onRunFinished()
{
    for (QWidget *page : std::initializer_list<QWidget *>{ ui->tabFileList, ui->tab, ui->tab_3 })
        ui->tabWidget->setTabEnabled(ui->tabWidget->indexOf(page), true);
    ui->frame->setEnabled(true);
    ui->pbConvert->show();
    ui->pbClose->show();
    ui->pbStop->hide();
    // The run page has put its result into the title. The next change of page puts the usual title
    // back.
    titleChanged = true;
    ui->wFilelist->model()->startLoading();
    // Files that arrived during the run were left waiting by onHotFoldersRequested() and are
    // called up now.
    hotFolders->remind();
    // The user may want to go on with the rest, and should see how far it came.
    if (listedInputs.isEmpty() || ui->tab_4->wasStopped())
        return;
    const QStringList files = ui->wFilelist->fileNames();
    // After a run with 5 inputs, a sixth file added meanwhile keeps the whole list from being
    // cleared, the 5 included.
    const auto wasInput = [this](const QString &path) { return listedInputs.contains(path); };
    // Others were handed over during the run.
    if (ui->tab_3->clearsInput() && std::all_of(files.begin(), files.end(), wasInput))
        ui->wFilelist->onRemoveAll();
    // Comes last, as whoever gets the signal may close the window.
    if (ui->tab_3->closesWindow())
        emit rejected();
}

bool DlgConvert::askCancelRun()
{
    return ui->tab_4->askCancelRun();
}

// "[Finished]" or "[Stopped...]" stands there until the user goes on.
void DlgConvert::onTabIndexChanged()
{
    // The flag is reset as it is read, so moving on between the pages doesn't send the title
    // again.
    if (std::exchange(titleChanged, false))
        emit titleChangeRequest(baseTitle);
}

#include "moc_dlgconvert.cpp"
