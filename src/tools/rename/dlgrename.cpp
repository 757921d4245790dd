#include "tools/rename/dlgrename.h"

#include "core/icons.h"
#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/sidefile.h"
#include "items/model/itemselection.h"
#include "items/operations/batchrename.h"
#include "items/templates/templatemenu.h"
#include "tools/rename/dlgrenamedup.h"
#include "ui_dlgrename.h"
#include "views/picture/mybitmapview.h"
#include "widgets/fields/combohistory.h"
#include "widgets/formbinder.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QMessageBox>
#include <QMimeData>
#include <QPointer>
#include <QTimer>
#include <QtConcurrentRun>

static const int pathRole = Qt::UserRole;
static const int keptRole = Qt::UserRole; // of the new name
static const int historyLength = 20;

bool DlgRename::planRename(QWidget *parent, const ItemSelection &selection, RenamePlan *plan)
{
    const QPointer<DlgRename> dialog = new DlgRename(parent, selection);
    const bool accepted = dialog->exec() == Accepted && dialog;
    if (accepted) {
        dialog->writeSettings();
        QHash<QString, int> rowOfPath;
        for (const ItemSelection::Item &item : selection) {
            if (item.isValid())
                rowOfPath.insert(item.filePath(), item.row());
        }
        const QTreeWidget *list = dialog->ui->twList;
        for (int i = 0; i < list->topLevelItemCount(); ++i) {
            const QTreeWidgetItem *row = list->topLevelItem(i);
            const QString path = row->data(OldName, pathRole).toString(), newName = row->text(NewName);
            if (row->data(NewName, keptRole).toBool())
                plan->kept.append(path);
            else if (rowOfPath.contains(path))
                plan->rows.append({ rowOfPath.value(path), newName });
            else if (newName != row->text(OldName) && !selection.containsFile(path))
                plan->others.append({ path, newName });
        }
    }
    delete dialog;
    return accepted;
}

DlgRename::DlgRename(QWidget *parent, const ItemSelection &selection)
    : QDialog(parent, Qt::Window)
    , ui(new Ui::DlgRename)
    , selection(selection)
{
    ui->setupUi(this);
    ui->cbTemplate->menuFlags = TemplateMenuNoFileIndex | TemplateMenuNoZoom | TemplateMenuXmp;
    ui->lPreview->view()->setZoomFilters(0, -1);
    ui->lPreview->view()->setFit(MyBitmapView::FitLarger);
    readSettings();
    for (const ItemSelection::Item &item : selection)
        addFile(item.filePath());
    connectControls();
    connect(&builder, &QFutureWatcher<BuiltNames>::finished, this, &DlgRename::onNamesBuilt);

    const QTreeWidgetItem *first = ui->twList->topLevelItem(0);
    if (first && ui->gbTemplate->isChecked() && ui->cbNewTemplateDialog->isChecked())
        useTemplateOf(first);
    updateFileList();
    ui->twList->resizeColumnToContents(OldName);
    // Beside a long name, the new one must still be seen.
    ui->twList->setColumnWidth(OldName, qMin(ui->twList->columnWidth(OldName), width() * 2 / 5));
    ui->twList->resizeColumnToContents(Directory);
    ui->twList->setCurrentItem(ui->twList->topLevelItem(0));
    if (ui->gbTemplate->isChecked())
        ui->cbTemplate->setFocus();
    QTimer::singleShot(0, this, &DlgRename::askAboutCompanions);
}

DlgRename::~DlgRename()
{
    building->stop = true;
}

void DlgRename::connectControls()
{
    onEveryChange({ ui->gbTemplate, ui->gbExt, ui->gbCase, ui->gbReplace, ui->sbStart, ui->sbStep, ui->cbCase,
                      ui->leExt, ui->cbReplaceCase, ui->cbRegExp, ui->cbExcludeExt, ui->cbIgnoreExt, ui->cbClean },
        this, [this] { updateFileList(); });
    connect(ui->cbTemplate, &MyTemplateComboEdit::templateChanged, this, &DlgRename::updateFileList);
    for (const QComboBox *combo : { ui->cbFrom, ui->cbWith })
        connect(combo, &QComboBox::editTextChanged, this, &DlgRename::updateFileList);
    connect(ui->pbDuplicate, &QPushButton::clicked, this, &DlgRename::onDuplicateOptions);
    connect(ui->pbClear, &QPushButton::clicked, this, &DlgRename::onClearTemplate);

    connect(ui->twList, &QTreeWidget::itemDoubleClicked, this, &DlgRename::useTemplateOf);
    connect(ui->twList, &QTreeWidget::itemSelectionChanged, this, &DlgRename::onSelectionChanged);
    connect(ui->twList, &RenameTreeWidget::filesDropped, this, [this](const QStringList &paths) {
        for (const QString &path : paths)
            addFile(path);
        updateFileList();
    });

    const struct {
        QToolButton *button;
        const char *icon;
        bool fromFront;
        std::function<int(int)> target;
    } moves[] = {
        { ui->tbTop, "arrow_top2.png", true, [](int) { return 0; } },
        { ui->tbUp, "arrow_top.png", true, [](int row) { return row - 1; } },
        { ui->tbDown, "arrow_bottom.png", false, [](int row) { return row + 1; } },
        { ui->tbBottom, "arrow_bottom2.png", true, [this](int) { return ui->twList->topLevelItemCount() - 1; } },
    };
    for (const auto &move : moves) {
        move.button->setIcon(namedIcon(move.icon));
        connect(move.button, &QToolButton::clicked, this,
            [this, fromFront = move.fromFront, target = move.target] { moveRows(fromFront, target); });
    }
}

// A file that is listed already would only be in its own way, and the folder's descriptions are found by their name.
void DlgRename::addFile(const QString &path)
{
    if (path.isEmpty() || listedPaths.contains(path) || fileNameOfPath(path) == descriptionFileName)
        return;
    listedPaths.insert(path);
    auto *row = new QTreeWidgetItem(ui->twList, { fileNameOfPath(path), QString(), folderOfPath(path) });
    row->setData(OldName, pathRole, path);
    row->setFlags(row->flags() & ~Qt::ItemIsDropEnabled);
}

static void addPairs(SettingsHelper &helper, Ui::DlgRename *ui)
{
    helper.addPair({ ui->splitter, "splitter" });
    helper.addPair({ ui->gbTemplate, "useTemplate", false });
    helper.addPair({ ui->sbStart, "start", 1 });
    helper.addPair({ ui->sbStep, "step", 1 });
    helper.addPair({ ui->cbNewTemplateDialog, "templateAtStart", false });
    helper.addPair({ ui->gbCase, "useCase", false });
    helper.addPair({ ui->cbCase, "case", 0 });
    helper.addPair({ ui->gbExt, "useExt", false });
    helper.addPair({ ui->leExt, "ext", "jpg" });
    helper.addPair({ ui->gbReplace, "useReplace", false });
    helper.addPair({ ui->cbReplaceCase, "replaceCase", false });
    helper.addPair({ ui->cbRegExp, "replaceReg", false });
    helper.addPair({ ui->cbExcludeExt, "excludeExt", false });
    helper.addPair({ ui->cbIgnoreExt, "ignoreExt", false });
    helper.addPair({ ui->cbClean, "cleanDiatricic", false });
}

void DlgRename::readSettings()
{
    SettingsHelper helper("Rename");
    addPairs(helper, ui.get());
    restoreDialogState(helper, this);
    const QSettings &store = helper.settings();
    ui->cbTemplate->addHistory(store.value("template").toStringList());
    ui->cbFrom->addItems(store.value("replace").toStringList());
    ui->cbWith->addItems(store.value("with").toStringList());
    duplicates = { store.value("alwaysAdded", false).toBool(), store.value("useNumbers", true).toBool(),
        store.value("suffix", duplicates.suffix).toString() };
}

void DlgRename::writeSettings()
{
    SettingsHelper helper("Rename");
    addPairs(helper, ui.get());
    helper.window = this;
    saveDialogState(helper);
    QSettings &store = helper.settings();
    store.setValue("template", ui->cbTemplate->history(historyLength));
    for (QComboBox *combo : { ui->cbFrom, ui->cbWith })
        moveToTopOfHistory(combo, combo->currentText());
    helper.setComboHistory(ui->cbFrom, "replace", historyLength);
    helper.setComboHistory(ui->cbWith, "with", historyLength);
    store.setValue("alwaysAdded", duplicates.alwaysAdded);
    store.setValue("useNumbers", duplicates.useNumbers);
    store.setValue("suffix", duplicates.suffix);
}

RenameOptions DlgRename::options() const
{
    RenameOptions options;
    if (ui->gbTemplate->isChecked())
        options.nameTemplate = ui->cbTemplate->templateText();
    options.keepUnnamed = keepUnnamed;
    options.start = ui->sbStart->value();
    options.step = ui->sbStep->value();
    options.ignoreExtension = ui->cbIgnoreExt->isChecked();
    if (ui->gbExt->isChecked())
        options.extension = ui->leExt->text();
    if (ui->gbCase->isChecked())
        options.nameCase = NameCase(ui->cbCase->currentIndex() + 1);
    if (ui->gbReplace->isChecked()) {
        options.replaced = ui->cbFrom->currentText();
        options.replacement = ui->cbWith->currentText();
    }
    options.caseSensitive = ui->cbReplaceCase->isChecked();
    options.keepExtension = ui->cbExcludeExt->isChecked();
    options.regularExpression = ui->cbRegExp->isChecked();
    options.foldAccents = ui->cbClean->isChecked();
    options.duplicates = duplicates;
    return options;
}

void DlgRename::updateFileList()
{
    const int count = ui->twList->topLevelItemCount();
    setWindowTitle(tr("Batch rename") + " - " + tr("(%1 files)").arg(count));
    namesAreShown = false;
    outdated = true;
    building->stop = true;
    if (!builder.isRunning())
        startBuilding();
}

void DlgRename::startBuilding()
{
    QVector<RenameEntry> entries;
    for (int i = 0; i < ui->twList->topLevelItemCount(); ++i) {
        const QTreeWidgetItem *row = ui->twList->topLevelItem(i);
        entries.append({ row->text(Directory), row->text(OldName) });
    }
    outdated = false;
    building->stop = false;
    ui->twList->setCursor(Qt::BusyCursor);
    builder.setFuture(QtConcurrent::run(withSettings(
        [entries, options = options(), building = building] { return build(entries, options, building); })));
}

DlgRename::BuiltNames DlgRename::build(
    const QVector<RenameEntry> &entries, const RenameOptions &options, const std::shared_ptr<Building> &building)
{
    QStringList unnamed;
    const QStringList names = buildNewNames(entries, options, &building->cache, &building->stop, &unnamed);
    QVector<BatchRenameEntry> renames;
    for (int i = 0; i < names.size(); ++i)
        renames.append({ entries[i].folder, entries[i].name, names[i] });
    return { names, building->stop ? QSet<int>() : impossibleRenames(renames), unnamed };
}

static void showNewName(QTreeWidgetItem *row, int column, const QString &name, bool isImpossible)
{
    row->setText(column, name);
    row->setData(column, keptRole, isImpossible);
    // A selected row shows no colour of its own.
    row->setIcon(column, isImpossible ? QApplication::style()->standardIcon(QStyle::SP_MessageBoxWarning) : QIcon());
    row->setToolTip(column,
        isImpossible ? DlgRename::tr("Another file has this name, or the file can't be reached. It keeps its old name.")
                     : QString());
}

void DlgRename::onNamesBuilt()
{
    if (outdated)
        return startBuilding();
    const auto [names, impossible, unnamed] = builder.result();
    {
        // Each change would be announced to the view by itself.
        const QSignalBlocker blocker(ui->twList->model());
        for (int i = 0; i < names.size(); ++i)
            showNewName(ui->twList->topLevelItem(i), NewName, names[i], impossible.contains(i));
    }
    ui->twList->viewport()->update();
    ui->twList->resizeColumnToContents(NewName);
    ui->twList->unsetCursor();
    namesAreShown = true;
}

// The names that the options ask for. False when the user stops it.
bool DlgRename::waitForNames()
{
    while (!namesAreShown) {
        const QPointer<DlgRename> alive = this;
        const bool finished = runLongReading({}, [names = QFuture<BuiltNames>(builder.future())](LongWork &work) {
            while (!names.isFinished() && !work.stop)
                QThread::msleep(5);
        });
        if (!finished || !alive)
            return false;
        onNamesBuilt();
    }
    return true;
}

void DlgRename::accept()
{
    if (!waitForNames())
        return;
    // The name may be all that tells the date of a picture that came by a messenger.
    const QStringList unnamed = builder.result().unnamed;
    if (!unnamed.isEmpty() && !keepUnnamed) {
        const QPointer<DlgRename> alive = this;
        const int answer = askUser(this, tr("Batch rename"),
            tr("The template gives no name to %1 of the files, \"%2\" among them: they lack what it asks for.\n\n"
               "Do you want them to keep their names?")
                .arg(unnamed.size())
                .arg(unnamed.first()),
            QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::Yes);
        if (!alive || answer == QMessageBox::Cancel)
            return;
        keepUnnamed = answer == QMessageBox::Yes;
        if (keepUnnamed)
            updateFileList();
        if (!waitForNames())
            return;
    }
    QDialog::accept();
}

void DlgRename::useTemplateOf(const QTreeWidgetItem *row)
{
    int start = 1;
    const QString text = templateFromFileName(row->text(OldName), &start);
    ui->sbStart->setValue(start);
    ui->cbTemplate->setTemplate(text);
}

QList<int> DlgRename::selectedRows() const
{
    QList<int> rows;
    for (QTreeWidgetItem *row : ui->twList->selectedItems())
        rows.append(ui->twList->indexOfTopLevelItem(row));
    std::sort(rows.begin(), rows.end());
    return rows;
}

void DlgRename::moveRows(bool fromFront, const std::function<int(int)> &target)
{
    QTreeWidget *list = ui->twList;
    QList<QTreeWidgetItem *> chosen;
    for (int row : selectedRows())
        chosen.append(list->topLevelItem(row));
    if (!fromFront)
        std::reverse(chosen.begin(), chosen.end());
    {
        const QSignalBlocker blocker(list);
        for (QTreeWidgetItem *item : qAsConst(chosen)) {
            const int from = list->indexOfTopLevelItem(item), to = target(from);
            // A chosen neighbour stands at the end of the list already.
            if (to < 0 || to >= list->topLevelItemCount()
                || (qAbs(to - from) == 1 && list->topLevelItem(to)->isSelected()))
                continue;
            list->insertTopLevelItem(to, list->takeTopLevelItem(from));
            item->setSelected(true);
        }
    }
    updateFileList();
}

void DlgRename::onSelectionChanged()
{
    const QList<int> rows = selectedRows();
    for (QToolButton *button : { ui->tbTop, ui->tbUp, ui->tbDown, ui->tbBottom })
        button->setEnabled(!rows.isEmpty());
    if (!rows.isEmpty())
        ui->lPreview->view()->loadPage(ui->twList->topLevelItem(rows.first())->data(OldName, pathRole).toString(), 0);
}

void DlgRename::onDuplicateOptions()
{
    editDuplicateNameOptions(this, duplicates);
    updateFileList();
}

void DlgRename::onClearTemplate()
{
    if (askUser(this, QString(), tr("Do you want to delete all your name templates?"),
            QMessageBox::Yes | QMessageBox::Cancel, QMessageBox::NoButton, QMessageBox::Warning)
        != QMessageBox::Yes)
        return;
    ui->cbTemplate->findChild<QComboBox *>()->clear();
    ui->cbTemplate->setTemplate(QString());
}

// Files that follow others of `paths` by themselves.
static QSet<QString> companionsAmong(const QStringList &paths, const LongWork &work)
{
    const QSet<QString> chosen(paths.begin(), paths.end());
    QSet<QString> found;
    CompanionFinder finder;
    for (const QString &path : paths) {
        if (work.stop)
            break;
        if (found.contains(path))
            continue;
        const QString folder = folderOfPath(path), photo = fileNameOfPath(path);
        const auto isChosen = [&](const QString &name) { return chosen.contains(folder + name); };
        QStringList names = finder.companions(folder, photo);
        if (std::any_of(names.begin(), names.end(), isChosen))
            names = finder.followers(folder, photo, chosen); // which may read each of them
        for (const QString &name : names + finder.backups(folder, photo)) {
            if (isChosen(name))
                found.insert(folder + name);
        }
    }
    return found;
}

QList<QTreeWidgetItem *> DlgRename::companionRows() const
{
    QStringList paths;
    for (int i = 0; i < ui->twList->topLevelItemCount(); ++i)
        paths.append(ui->twList->topLevelItem(i)->data(OldName, pathRole).toString());
    const QPointer<const DlgRename> alive = this;
    const auto companions = askDiskForMany(QString(), [paths](LongWork &work) { return companionsAmong(paths, work); });
    QList<QTreeWidgetItem *> rows;
    for (int i = 0; alive && companions && i < ui->twList->topLevelItemCount(); ++i) {
        QTreeWidgetItem *row = ui->twList->topLevelItem(i);
        if (companions->contains(row->data(OldName, pathRole).toString()))
            rows.append(row);
    }
    return rows;
}

void DlgRename::askAboutCompanions()
{
    const QList<QTreeWidgetItem *> companions = companionRows();
    if (companions.isEmpty())
        return;
    for (QTreeWidgetItem *row : companions)
        row->setForeground(OldName, Qt::red);
    ui->twList->scrollToItem(companions.last());
    if (askUser(this, tr("Companion renaming"),
            tr("Companion files are detected in filelist, they are automatically renamed to follow master filename. \n\n"
               "Do you want to remove them from this list?"),
            QMessageBox::Yes | QMessageBox::No, QMessageBox::Yes, QMessageBox::Warning)
        != QMessageBox::Yes)
        return;
    for (const QTreeWidgetItem *row : companions)
        listedPaths.remove(row->data(OldName, pathRole).toString());
    qDeleteAll(companions);
    updateFileList();
}

QStringList RenameTreeWidget::mimeTypes() const
{
    return { "text/uri-list" };
}

Qt::DropActions RenameTreeWidget::supportedDropActions() const
{
    return Qt::CopyAction;
}

bool RenameTreeWidget::dropMimeData(QTreeWidgetItem *, int, const QMimeData *data, Qt::DropAction)
{
    QStringList files;
    for (const QString &path : localPathsOf(data->urls())) {
        if (QFileInfo(path).isFile())
            files.append(path);
    }
    emit filesDropped(files);
    return true;
}

#include "moc_dlgrename.cpp"
