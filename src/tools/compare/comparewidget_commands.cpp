// What is done to the compared files. Each command first marks the picture that it means.
#include "tools/compare/comparewidget.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/model/itemmodel.h"
#include "tools/compare/compareframe.h"
#include "views/filelist/thumbpainting.h"
#include "views/files/deletequestion.h"
#include "views/files/dlgfile.h"
#include "views/files/myfiledialog.h"
#include "views/files/openwith.h"
#include "views/files/openwithmenu.h"
#include "views/picture/mybitmapview.h"
#include "widgets/commands/commandinfo.h"
#include "widgets/diskanswer.h"
#include "widgets/themedmenu.h"

#include <QToolBar>

static const char closeCommand[] = "close";

void CompareWidget::addFrameCommands(CompareFrame *frame)
{
    QToolBar *frameBar = frame->toolBar();
    MyBitmapView *view = frame->view();
    const auto add = [=](const char *icon, const QString &text, const std::function<void()> &command) {
        return frameBar->addAction(namedIcon(icon), text, this, [=] {
            activate(indexOfFrame(frame));
            command();
        });
    };
    add("min_zoomout.png", tr("Zoom out"), [=] { view->zoomOut(); });
    add("min_zoomin.png", tr("Zoom in"), [=] { view->zoomIn(); });
    add("min_zoom.png", tr("Zoom 100%"), [=] { view->setZoom(); });
    add("min_bestfit.png", tr("Best fit"), [=] { view->bestFit(); });
    frameBar->addSeparator();
    add("cmd_copyTo.png", tr("Copy to"), [=] { transferFile(false); });
    add("cmd_moveTo.png", tr("Move to"), [=] { transferFile(true); });
    add("min_delete.png", tr("Delete"), [=] { deleteViewFile(); });
    frameBar->addSeparator();
    add("min_close.png", tr("Close"), [=] { removeView(indexOfFrame(frame)); })->setObjectName(closeCommand);
    frameBar->addSeparator();

    auto *open = new QToolButton(frameBar);
    open->setIcon(namedIcon("cmd_open.png"));
    open->setToolTip(tr("Open"));
    open->setPopupMode(QToolButton::MenuButtonPopup);
    open->setMenu(new ThemedMenu(frameBar));
    frameBar->addWidget(open);
    connect(open, &QToolButton::clicked, this, [=] { emit openRequested(filePath(indexOfFrame(frame)), true); });
    const auto path = [=] { return filePath(indexOfFrame(frame)); };
    connect(new OpenWithMenu(open->menu(), frame, path, false), &OpenWithMenu::openWith, this,
        [=](const QStringList &program) { OpenWith::openImage(program, path(), this, Bitmap()); });
    enableCommands(frame, false);
}

void CompareWidget::enableCommands(const CompareFrame *frame, bool on)
{
    for (QAction *action : frame->toolBar()->actions())
        action->setEnabled(on || action->objectName() == closeCommand);
}

// The list may have been read anew, which ends all indexes into it.
QModelIndex CompareWidget::fileIndex(int i) const
{
    const QString loaded = entries[i].frame->view()->fileName();
    if (entries[i].index.isValid() || loaded.isEmpty() || !model)
        return entries[i].index;
    return model->indexOfFilePath(loaded);
}

QString CompareWidget::filePath(int i) const
{
    const ItemData *item = ItemModel::itemOf(fileIndex(i));
    return item ? item->filePath() : entries[i].frame->view()->fileName();
}

ItemSelection CompareWidget::selectionForView(int i) const
{
    ItemSelection selection;
    selection.setModel(model);
    selection.append(QPersistentModelIndex(fileIndex(i)));
    if (CompanionFiles::instance()->useForDelete)
        model->addCompanions(selection);
    return selection;
}

void CompareWidget::transferFile(bool move)
{
    const QPointer<CompareWidget> alive = this;
    const ItemSelection selection = selectionForView(active);
    const QString folder = DlgFile::getFolder(this, !move, QFileInfo(filePath(active)).path());
    if (!alive || folder.isEmpty() || !selection.at(0).isValid())
        return;
    MyFileDialog dialog(this);
    if (move)
        dialog.moveFiles(selection, folder, true);
    else
        dialog.copyFiles(selection, folder);
    if (alive)
        removeLostFiles();
}

void CompareWidget::deleteViewFile()
{
    const QPointer<CompareWidget> alive = this;
    ItemSelection selection = selectionForView(active);
    selection.removeSharedCompanions();
    const bool toTrash = AppSettings::instance()->useRecycleBin;
    if (!DeleteQuestion(selection, toTrash).ask(this) || !alive || !selection.at(0).isValid())
        return;
    model->deleteIndexes(selection, toTrash);
    removeLostFiles();
}

void CompareWidget::removeView(int i)
{
    CompareFrame *frame = entries[i].frame;
    frame->view()->clear();
    frame->view()->setFileName(QString());
    enableCommands(frame, false);
    entries[i].index = QModelIndex();
    if (i >= viewCount)
        return;

    const CompareFrame *marked = entries[active].frame;
    entries.move(i, viewCount - 1);
    active = indexOfFrame(marked);
    if (viewCount <= 2)
        emit closeRequested();
    setViewCount(viewCount - 1);
}

// Deleted or moved, here or elsewhere.
void CompareWidget::removeLostFiles()
{
    QStringList files;
    for (int i = 0; i < entries.size(); ++i)
        files.append(filePath(i));
    const auto findLost = [files] {
        QVector<bool> lost;
        for (const QString &file : files)
            lost.append(!file.isEmpty() && !QFileInfo::exists(file));
        return lost;
    };
    const QVector<bool> lost = askDiskBriefly(findLost).value_or(QVector<bool>(files.size()));
    for (int i = files.size() - 1; i >= 0; --i) {
        if (lost[i])
            removeView(i);
    }
}

void CompareWidget::changeMarks(const QPersistentModelIndex &file, const RowCommand &change)
{
    if (file.isValid())
        change(model, { file.row() });
}

static auto ratingCommand(int rating)
{
    return [=](ItemModel *list, const QVector<int> &rows) { list->setRating(rows, rating); };
}

static auto colourLabelCommand(int label)
{
    return [=](ItemModel *list, const QVector<int> &rows) { list->setColorLabel(rows, label); };
}

void CompareWidget::onRating(int rating)
{
    changeMarks(fileIndex(active), ratingCommand(rating));
}

void CompareWidget::onColourLabel(int label)
{
    changeMarks(fileIndex(active), colourLabelCommand(label));
}

void CompareWidget::onTag()
{
    changeMarks(fileIndex(active), &ItemModel::toggleTagged);
}

void CompareWidget::onMenu(int i, const QPoint &globalPosition)
{
    activate(i);
    const QPointer<CompareWidget> alive = this;
    const QPersistentModelIndex file = fileIndex(i);
    ThemedMenu menu;
    QHash<const QAction *, RowCommand> commands;
    const auto add = [&](const QIcon &icon, const QString &text, int keys, const RowCommand &command) {
        QAction *action = menu.addAction(icon, text);
        action->setShortcut(keys);
        commands.insert(action, command);
    };
    const auto text = [](const char *source) { return QCoreApplication::translate("MenuBrowser", source); };

    add({}, text("Tag/Untag current"), Qt::CTRL | Qt::Key_T, &ItemModel::toggleTagged);
    menu.addSeparator();
    const char *const ratings[] = { "Unrated", "Poor", "Fair", "Average", "Good", "Excellent" };
    for (int rating = 0; rating <= 5; ++rating)
        add(rating ? ratingIcon(rating) : QIcon(), text(ratings[rating]), Qt::CTRL | Qt::Key(Qt::Key_0 + rating),
            ratingCommand(rating));
    menu.addSeparator();
    for (int label = 0; label <= 9; ++label)
        add(label ? colourLabelIcon(label) : QIcon(), label ? labelText(label) : text("Uncolored"),
            Qt::CTRL | Qt::SHIFT | Qt::Key(Qt::Key_0 + label), colourLabelCommand(label));

    const QAction *chosen = menu.exec(globalPosition);
    if (alive && chosen)
        changeMarks(file, commands.value(chosen));
}
