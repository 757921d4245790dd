/*
 * Keeps the pages in order and announces each change to the attached views, which is why every
 * change of the list stands between a begin and an end call. The delegate lets a plain list show
 * the same model without pictures.
 */
#include "tools/create/filelistmodel.h"

#include "core/pathparts.h"

void FileListModel::setEntries(const QList<PageEntry> &entries)
{
    beginResetModel();
    pages = entries;
    endResetModel();
}

// Goes from the last row to the first, so that a removal doesn't shift rows still to be removed:
// of 1 and 3, row 3 goes first and 1 keeps its number. The rows must be valid and distinct.
void FileListModel::remove(QList<int> rows)
{
    std::sort(rows.begin(), rows.end(), std::greater<>());
    for (int row : qAsConst(rows)) {
        beginRemoveRows(QModelIndex(), row, row);
        pages.removeAt(row);
        endRemoveRows();
    }
}

// Here target is the row's final place. Moving row 1 to 2 announces 3, but moving 2 to 1 announces
// 1. A target equal to row is refused by beginMoveRows(), and nothing changes.
void FileListModel::move(int row, int target)
{
    // The model's own words name the row before which it comes.
    if (target < 0 || target >= pages.size()
        || !beginMoveRows(QModelIndex(), row, row, QModelIndex(), target > row ? target + 1 : target))
        return;
    pages.move(row, target);
    endMoveRows();
}

int FileListModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : pages.size();
}

int FileListModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(ColumnCount);
}

QVariant FileListModel::data(const QModelIndex &index, int role) const
{
    if (index.row() < 0 || index.row() >= pages.size())
        return QVariant();
    const PageEntry &entry = pages[index.row()];
    const PictureSource &picture = entry.picture;
    const bool isText = role == Qt::DisplayRole || role == Qt::EditRole;
    if (index.column() == Name && role == Qt::DecorationRole)
        return entry.thumbnail;
    if (index.column() == Name && isText) {
        const QString name = fileNameOfPath(picture.path);
        // Pages count from 0 and are shown from 1; a negative page stands for the file as a whole
        // and gets no number.
        return picture.page < 0 ? name : name + QString(" [%1]").arg(picture.page + 1);
    }
    return index.column() == Folder && isText ? folderOfPath(picture.path) : QVariant();
}

QVariant FileListModel::headerData(int section, Qt::Orientation, int role) const
{
    if (role != Qt::DisplayRole || section < 0 || section >= ColumnCount)
        return QVariant();
    return section == Name ? tr("Name") : tr("Path");
}

// The base class measures through initStyleOption(), so the icon is already left out of this size.
QSize EmptyItemDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return QStyledItemDelegate::sizeHint(option, index) + QSize(16, 0);
}

void EmptyItemDelegate::initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    // The base class has just filled these in from the model's thumbnail, so they can be cleared
    // only after its call.
    option->features &= ~QStyleOptionViewItem::HasDecoration;
    option->icon = QIcon();
    option->decorationSize = QSize();
}

#include "moc_filelistmodel.cpp"
