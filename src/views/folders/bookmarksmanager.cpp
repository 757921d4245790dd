#include "views/folders/bookmarksmanager.h"

#include "core/mythumbsettings.h"
#include "views/folders/bookmarksmodel.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QInputDialog>

BookmarksMenu::BookmarksMenu(QWidget *parent)
    : ModelMenu(parent)
{
    setHoverRole(BookmarksModel::UrlRole);
    connect(this, &ModelMenu::activated, this, [this](const QModelIndex &index) {
        // An empty folder of favourites shows as a plain entry.
        if (const QString url = index.data(BookmarksModel::UrlRole).toString(); !url.isEmpty())
            emit open(url);
    });
}

void BookmarksMenu::setInitialActions(const QList<QAction *> &actions)
{
    initialActions = actions;
    addActions(actions);
}

bool BookmarksMenu::prePopulated()
{
    setModel(BookmarksManager::instance()->bookmarksModel());
    setRootIndex(QModelIndex());
    addActions(initialActions);
    if (initialActions.isEmpty() && model()->rowCount() == 0)
        addAction(tr("No favorites"))->setEnabled(false);
    return true;
}

bool BookmarksMenu::hasSubmenu(const QModelIndex &index)
{
    return index.data(BookmarksModel::TypeRole) != BookmarkNode::Bookmark;
}

BookmarksManager::BookmarksManager()
{
    saveTimer.setSingleShot(true);
    saveTimer.setInterval(2000);
    connect(&saveTimer, &QTimer::timeout, this, &BookmarksManager::onSaveTimer);
}

BookmarksModel *BookmarksManager::bookmarksModel()
{
    if (!model) {
        model = new BookmarksModel(MyThumbSettings::instance()->favShowFiles, this);
        connect(model, &BookmarksModel::modified, &saveTimer, qOverload<>(&QTimer::start));
    }
    return model;
}

void BookmarksManager::addBookmark(const QString &title, const QString &path)
{
    bookmarksModel()->addBookmark(title, path);
}

void BookmarksManager::onSaveTimer()
{
    if (model)
        model->save();
}

bool BookmarksManager::checkFavorite(QWidget *parent, const QString &path)
{
    const auto folder = askForFacts(path);
    if (!folder || folder->exists)
        return folder.has_value();
    BookmarksModel *favorites = bookmarksModel();
    const QPersistentModelIndex entry
        = favorites->match(favorites->index(0, 0), BookmarksModel::UrlRole, path, 1, Qt::MatchExactly).value(0);
    if (!entry.isValid() || !confirmDeletion(parent, entry.data().toString()))
        return true;
    favorites->removeRow(entry.row());
    return false;
}

BookmarksMenu *BookmarksManager::createMenu(QWidget *parent)
{
    return new BookmarksMenu(parent);
}

bool BookmarksManager::confirmDeletion(QWidget *parent, const QString &label)
{
    const QString text
        = tr("This favorite points to a folder which doesn't exist. \n\nDo you want to delete the favorite \"%1\"?");
    return confirmWarning(parent, tr("Favorite doesn't exist"), text.arg(label), QMessageBox::Yes);
}

void promptAddFavorite(QWidget *parent, const QString &path)
{
    if (path.isEmpty() || path.startsWith(':'))
        return;
    const QString proposal = path.section('/', -1, -1, QString::SectionSkipEmpty);
    const QString name = QInputDialog::getText(
        parent, QString(), QCoreApplication::translate("BrowserWindow", "Favorite name:"), QLineEdit::Normal, proposal);
    if (!name.isEmpty())
        BookmarksManager::instance()->addBookmark(name, path);
}

#include "moc_bookmarksmanager.cpp"
