/*
 * Carries out the browser window's commands on the files selected in its list. Most handlers get
 * their input from committedSelection(), which calls the info pane's checkChanges() before it
 * looks at the selection, and pass it to a dialog or a job. Commands that change files or the
 * catalog tell the docks afterwards through operationIsDone(). Toolbar buttons arrive in
 * runButton(), which picks the action by the suffix of the button's target.
 */
#include "browser/window/toolcommands.h"

#include "browser/archive/dlgarchive.h"
#include "browser/info/previewinfo.h"
#include "browser/model/itemmodel.h"
#include "browser/model/itemprocess.h"
#include "browser/model/itemselectionmodel.h"
#include "browser/views/mythumbview.h"
#include "browser/window/browserdocks.h"
#include "browser/window/browserwindow.h"
#include "browser/window/maplinks.h"
#include "browser/window/useraction.h"
#include "catalog/maintenance/catalogtransfer.h"
#include "metadata/iptc/iptcjob.h"
#include "platform/notbuilt.h"
#include "platform/shell.h"
#include "share/dlgemail.h"

ToolCommands::ToolCommands(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
}

// Checking comes first, so that the command starts only after the info pane has dealt with its
// changes. Handlers that do not use this function call checkChanges() themselves.
SelectionSource ToolCommands::committedSelection() const
{
    parts.info->checkChanges();
    return SelectionSource(parts.files->selectionModel());
}

void ToolCommands::packIntoArchive()
{
    // The window may be destroyed while the dialog runs and take the dialog along; the pointer is
    // then null and the delete does nothing.
    QPointer<DlgArchive> dialog = new DlgArchive(parts.window);
    dialog->exec(committedSelection());
    delete dialog;
}

void ToolCommands::convertInto(int format)
{
    parts.info->checkChanges();
    ItemProcess::convertIntoOfView(parts.window, parts.files, format);
}

void ToolCommands::sendByEmail()
{
    QPointer<DlgEmail> dialog = new DlgEmail(parts.window);
    dialog->execAndSend(committedSelection().filePaths(SelectionSource::Selected), QString(), true);
    delete dialog;
}

void ToolCommands::showProperties()
{
    // Folders count here as well, unlike in the commands that ask for Selected alone.
    const QStringList paths = committedSelection().filePaths(SelectionSource::Selected | SelectionSource::WithFolders);
    if (!paths.isEmpty())
        platform::showProperties(paths, parts.window);
}

void ToolCommands::showOnMap(const QString &service)
{
    const QList<ItemData *> items = committedSelection().items(SelectionSource::Selected);
    // A map link stands for one place, so nothing happens for an empty or multiple selection.
    if (items.size() == 1)
        openMapLink(items.first(), service);
}

void ToolCommands::exportKml()
{
    exportToGoogleEarth(committedSelection().items(SelectionSource::Selected));
}

void ToolCommands::importCatalog()
{
    parts.info->checkChanges();
    runCatalogImport(parts.window);
    parts.docks->operationIsDone();
}

void ToolCommands::runButton(const QAction *button)
{
    // The first text is the target, the second an extra argument for a user action. value() gives
    // an empty string for a part that is not there, so short lists are allowed. The suffixes are
    // compared with regard to case.
    const QStringList data = button ? button->data().toStringList() : QStringList();
    const QString target = data.value(0);
    if (target.endsWith(".lxmp")) {
        NOT_BUILT("applying XMP templates");
    } else if (target.endsWith(".iptc")) {
        applyIptcTemplate(target);
    } else if (target.endsWith(".lbs")) {
        NOT_BUILT("running batch scripts");
    } else {
        runUserAction(target, committedSelection().openWithFiles(SelectionSource::Selected), parts.files->pathname(),
            data.value(1));
    }
}

void ToolCommands::applyIptcTemplate(const QString &templatePath)
{
    // Fetched once, so that stopping, applying and restarting all concern the same model.
    const SelectionSource source = committedSelection();
    // Loading rests while the template is applied and must be started again afterwards; an early
    // return in between would leave it stopped.
    source.model()->stopLoading(true);
    applyIptcTemplateToSelection(parts.window, source, templatePath);
    source.model()->restartLoading();
    parts.docks->operationIsDone();
    parts.files->refresh();
}
