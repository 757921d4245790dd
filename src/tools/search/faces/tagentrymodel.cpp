#include "tools/search/faces/tagentrymodel.h"

#include "catalog/cdb.h"
#include "platform/text.h"
#include "platform/wholefile.h"

#include <QCompleter>
#include <QFile>
#include <QLineEdit>
#include <QPixmap>

static constexpr int longestHistory = 51;

void TagEntryModel::setEntries(const QVector<TagEntry> &newEntries)
{
    beginResetModel();
    list = newEntries;
    endResetModel();
}

QList<FaceRegion> TagEntryModel::regions() const
{
    QList<FaceRegion> regions;
    for (const TagEntry &entry : list)
        regions.append(entry.region);
    return regions;
}

void TagEntryModel::markAsStored()
{
    for (int i = 0; i < list.size(); ++i)
        list[i].stored = i;
}

int TagEntryModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : list.size();
}

QVariant TagEntryModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const TagEntry &entry = list[index.row()];
    switch (role) {
    case Qt::DisplayRole:
        return entry.region.name.isEmpty() ? tr("Enter a name") : entry.region.name;
    case Qt::EditRole:
        return entry.region.name;
    case Qt::DecorationRole:
        return QPixmap::fromImage(entry.face);
    default:
        return {};
    }
}

bool TagEntryModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (!index.isValid() || role != Qt::EditRole)
        return false;
    list[index.row()].region.name = value.toString();
    emit dataChanged(index, index, { Qt::EditRole });
    return true;
}

Qt::ItemFlags TagEntryModel::flags(const QModelIndex &) const
{
    return Qt::ItemIsSelectable | Qt::ItemIsEditable | Qt::ItemIsEnabled;
}

// The names typed last come first in the file, and only so many are kept.
TagEntryDelegate::~TagEntryDelegate()
{
    if (changed)
        platform::writeWholeFile(historyPath, platform::WriteAs::ownFile(),
            QStringList(names.mid(0, longestHistory)).join('\n').toUtf8() + '\n');
}

void TagEntryDelegate::loadHistory(const QString &path)
{
    historyPath = path;
    names.clear();
    QFile file(path);
    if (file.open(QIODevice::ReadOnly))
        names = platform::textFromLocal(file.readAll()).split('\n', Qt::SkipEmptyParts);
    names.sort(Qt::CaseInsensitive);
    for (const TextNumber &person : CDB::instance()->getPropValueCounts(CDB::personNames))
        names.append(person.text);
    names.removeDuplicates();
}

void TagEntryDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    if (auto *edit = qobject_cast<QLineEdit *>(editor)) {
        auto *completer = new QCompleter(names, edit);
        completer->setCaseSensitivity(Qt::CaseInsensitive);
        edit->setCompleter(completer);
    }
    QStyledItemDelegate::setEditorData(editor, index);
}

void TagEntryDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    const auto *edit = qobject_cast<QLineEdit *>(editor);
    if (edit && !edit->text().isEmpty()) {
        names.removeAll(edit->text());
        names.prepend(edit->text());
        changed = true;
    }
    QStyledItemDelegate::setModelData(editor, model, index);
}

#include "moc_tagentrymodel.cpp"
