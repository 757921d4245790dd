/*
 * Keeps the groups of alike files in a flat table and paints them with thumbnails that are loaded
 * on demand. The constructor puts the groups in order; later sorting, removing and choosing a
 * reference change them in place and tell the views. Painting a cell asks the model for its
 * preview, the first request starts a load in the pool, and its answer is stored in the shared
 * file entry and repaints the rows that hold the file. The flags in that entry keep a file that
 * stands in several groups from being loaded more than once.
 */
#include "tools/search/similar/similarentrymodel.h"

#include "core/displaytext.h"
#include "image/zovfrontend.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "platform/text.h"

#include <QPainter>

static constexpr int previewSide = 64;
// The first order; later the file without a similarity, which is the reference, comes to the front.
static constexpr int plainSimilarity = -1;

SimilarEntryModel::SimilarEntryModel(const QVector<SimilarFiles> &found, SimilarMethod method, QObject *parent)
    : QAbstractItemModel(parent)
    , groups(found)
    , loadParams(makePreviewLoadParams())
{
    // The width is that of the longest group, so shorter rows have cells without a file; index()
    // gives no valid index for those.
    for (const SimilarFiles &group : qAsConst(groups))
        columns = qMax(columns, group.size());
    sortForMethod(method);
}

SimilarEntryModel::~SimilarEntryModel()
{
    // Drops the loads that are still queued; those that already run are not stopped by this.
    loaders->clear();
}

SimilarFile SimilarEntryModel::entry(const QModelIndex &index) const
{
    // value() gives an empty group or a null pointer for a place out of range, so an outdated
    // index needs no check of its own.
    return index.isValid() ? groups.value(index.row()).value(index.column()) : SimilarFile();
}

SimilarFiles SimilarEntryModel::othersWith(const SimilarFile &file) const
{
    // A file that shares two groups with this one is listed twice.
    SimilarFiles others;
    for (const SimilarFiles &group : groups) {
        if (group.contains(file))
            others += group;
    }
    others.removeAll(file);
    return others;
}

QModelIndex SimilarEntryModel::index(int row, int column, const QModelIndex &parent) const
{
    const bool exists
        = !parent.isValid() && row >= 0 && row < groups.size() && column >= 0 && column < groups[row].size();
    return exists ? createIndex(row, column) : QModelIndex();
}

int SimilarEntryModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : groups.size();
}

QVariant SimilarEntryModel::data(const QModelIndex &index, int role) const
{
    if (!entry(index))
        return QVariant();
    switch (role) {
    case Qt::DisplayRole: // this and the next only make room for what the delegate paints
        return QStringLiteral("XXXXXX");
    case Qt::DecorationRole: {
        QPixmap placeholder(previewSide, previewSide);
        placeholder.fill(Qt::black);
        return QIcon(placeholder);
    }
    case Qt::ToolTipRole:
        return plainToolTip(entry(index)->path);
    case MarkedRowRole:
        return index.row() == markedRow;
    case GroupSizeRole:
        return groupSize(index.row());
    default:
        return QVariant();
    }
}

void SimilarEntryModel::updateRow(int row)
{
    // The row may be -1, when none is marked yet, or one that is gone; then nothing is emitted.
    if (row >= 0 && row < groups.size())
        emit dataChanged(createIndex(row, 0), createIndex(row, columns - 1));
}

bool SimilarEntryModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (role != MarkedRowRole)
        return false;
    const int before = markedRow;
    // A false value leaves the mark where it is. When the mark moves from row 2 to row 5, both are
    // repainted, the old one to lose its look.
    if (value.toBool())
        markedRow = index.row();
    updateRow(before);
    if (markedRow != before)
        updateRow(markedRow);
    return true;
}

static bool isBefore(const SimilarFile &a, const SimilarFile &b, int type)
{
    // Newest and largest come first. Equal values fall through to the name, so the order does not
    // depend on how the files were found.
    if (type == SimilarEntryModel::ByDate && a->modified != b->modified)
        return a->modified > b->modified;
    if (type == SimilarEntryModel::BySize && a->size != b->size)
        return a->size > b->size;
    // A similarity of 0 belongs to the reference and goes first: 80, 0, 95 becomes 0, 95, 80. With
    // plainSimilarity the same files become 95, 80, 0.
    if (type == SimilarEntryModel::BySimilarity && a->similarity != b->similarity)
        return a->similarity == 0 || (b->similarity != 0 && a->similarity > b->similarity);
    if (type == plainSimilarity && a->similarity != b->similarity)
        return a->similarity > b->similarity;
    return platform::compareNames(a->name(true), b->name(true)) < 0;
}

static void sortFiles(SimilarFiles::iterator first, SimilarFiles::iterator end, int type)
{
    std::stable_sort(first, end, [type](const SimilarFile &a, const SimilarFile &b) { return isBefore(a, b, type); });
}

void SimilarEntryModel::sortForMethod(SimilarMethod method)
{
    // Each group needs at least one file here, as its first one names it. No view can know the
    // model yet, since only the constructor calls this, so no layout signals are needed.
    std::stable_sort(groups.begin(), groups.end(), [](const SimilarFiles &a, const SimilarFiles &b) {
        return a.first()->name(true).toLower() < b.first()->name(true).toLower();
    });
    const int type = method == SameFileName ? int(ByDate) : method == SameFileData ? int(ByName) : plainSimilarity;
    for (SimilarFiles &group : groups)
        sortFiles(group.begin() + 1, group.end(), type);
}

// The reference stays in front, except that of two files either may lead.
void SimilarEntryModel::sort(int column, Qt::SortOrder)
{
    emit layoutAboutToBeChanged();
    // With two files, sorting starts at the first column and can change the reference; in larger
    // groups it starts at the second.
    for (SimilarFiles &group : groups)
        sortFiles(group.begin() + (group.size() > 2 ? 1 : 0), group.end(), column);
    emit layoutChanged();
}

void SimilarEntryModel::removeEntry(const SimilarFile &file)
{
    // Goes from the last row to the first, so that removing a row does not shift those still to be
    // visited.
    for (int row = groups.size() - 1; row >= 0; --row) {
        const int column = groups[row].indexOf(file);
        if (column < 0)
            continue;
        if (groups[row].size() > 2) {
            removeFromGroup(row, column);
            continue;
        }
        beginRemoveRows(QModelIndex(), row, row);
        groups.remove(row);
        // The mark follows its row: with row 5 marked, removing row 3 makes it 4, and removing row
        // 5 itself clears it. A mark of -1 stays.
        markedRow = markedRow == row ? -1 : markedRow - (markedRow > row);
        endRemoveRows();
    }
}

// What is selected stays selected; in place of the removed file, its neighbour.
void SimilarEntryModel::removeFromGroup(int row, int column)
{
    emit layoutAboutToBeChanged();
    groups[row].remove(column);
    for (const QModelIndex &index : persistentIndexList()) {
        // The size is already the new one. Of four files, removing column 1 moves indexes 2 and 3
        // to 1 and 2, while an index on 1 stays and now means the next file. Removing column 3
        // moves its index to 2, as that place no longer exists.
        const bool moves = index.column() > column || index.column() == groups[row].size();
        if (index.row() == row && moves)
            changePersistentIndex(index, createIndex(row, index.column() - 1));
    }
    emit layoutChanged();
}

void SimilarEntryModel::useAsReference(const QModelIndex &index)
{
    if (!entry(index))
        return;
    emit layoutAboutToBeChanged();
    // The files that stood before the new reference move one place to the right and keep their
    // order.
    groups[index.row()].move(index.column(), 0);
    emit layoutChanged();
}

QImage SimilarEntryModel::preview(const QModelIndex &index)
{
    const SimilarFile file = entry(index);
    // A null image after the first request means that the load still runs or has failed;
    // previewDone tells which.
    if (!file || file->previewRequested)
        return file ? file->preview : QImage();
    // Set before the load starts, because each repaint until the answer would otherwise start
    // another one.
    file->previewRequested = true;
    // The path and the parameters are copied, so the load does not touch the shared entry.
    const auto load = [path = file->path, params = loadParams] {
        return ZOV::thumbnailImage(path, previewSide, previewSide, params, nullptr);
    };
    askDiskAside(loaders.get(), this, 0, load, [this, file](const QImage &image, bool) {
        file->preview = image;
        file->previewDone = true;
        // The rows are looked up only now, because groups may have been removed since the request.
        // The captured pointer keeps the entry alive even if no group holds it any more.
        for (int row = 0; row < groups.size(); ++row) {
            if (groups[row].contains(file))
                updateRow(row);
        }
    });
    return QImage();
}

SimilarEntryDelegate::SimilarEntryDelegate(SimilarEntryModel *model)
    : QStyledItemDelegate(model)
    , model(model)
{
}

void SimilarEntryDelegate::paint(
    QPainter *painter, const QStyleOptionViewItem &original, const QModelIndex &index) const
{
    const SimilarFile file = model->entry(index);
    QStyleOptionViewItem option = original;
    initStyleOption(&option, index);
    const QStyle *style = option.widget ? option.widget->style() : QApplication::style();
    // The marked row is drawn with the style's look for alternate rows.
    if (index.data(SimilarEntryModel::MarkedRowRole).toBool())
        option.features |= QStyleOptionViewItem::Alternate;
    if (index.column() == 0)
        option.state &= ~QStyle::State_MouseOver;
    style->drawPrimitive(QStyle::PE_PanelItemViewItem, &option, painter, option.widget);

    // The two pixels above and below are the 4 that sizeHint adds.
    const QRect cell = option.rect.adjusted(0, 2, 0, -2);
    const QRect place(cell.topLeft(), QSize(cell.width(), previewSide));
    const QImage preview = model->preview(index);
    if (!preview.isNull()) {
        // While the load runs neither branch draws, so the place stays blank; the file's icon
        // appears only when there is no thumbnail. It is fetched once and kept in the entry.
        style->drawItemPixmap(painter, place, Qt::AlignCenter, QPixmap::fromImage(preview));
    } else if (file->previewDone) {
        if (file->icon.isNull())
            file->icon = icons.icon(QFileInfo(file->path));
        file->icon.paint(painter, place);
    }
    const bool isSelected = option.state & QStyle::State_Selected;
    style->drawItemText(painter, cell, Qt::AlignBottom | Qt::AlignHCenter, option.palette, true,
        option.fontMetrics.elidedText(file->name(true), Qt::ElideMiddle, cell.width()),
        isSelected ? QPalette::HighlightedText : QPalette::Text);
}

QSize SimilarEntryDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    // The width comes from the placeholder text and icon of data(), not from the real name, which
    // paint shortens to fit. With a font 16 pixels high, the height is 16 + 64 + 4 = 84.
    return { QStyledItemDelegate::sizeHint(option, index).width(), option.fontMetrics.height() + previewSide + 4 };
}

#include "moc_similarentrymodel.cpp"
