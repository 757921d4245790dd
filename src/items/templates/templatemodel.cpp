#include "items/templates/templatemodel.h"

#include "core/appsettings.h"

static const char settingsKey[] = "General/TemplateList";

TemplateModel::TemplateModel(QObject *parent)
    : QAbstractListModel(parent)
    , entries{ { tr("Default"), QString() } }
{
    const QVariantMap stored = AppSettings::instance()->settings().value(settingsKey).toMap();
    for (auto preset = stored.cbegin(); preset != stored.cend(); ++preset)
        entries.append({ preset.key(), preset->toString() });
}

int TemplateModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : entries.size();
}

QVariant TemplateModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::UserRole))
        return {};
    return role == Qt::DisplayRole ? entries[index.row()].name : entries[index.row()].text;
}

bool TemplateModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (index.row() < 1)
        return false;
    if (role == Qt::EditRole)
        entries[index.row()].name = value.toString();
    else if (role == Qt::UserRole)
        entries[index.row()].text = value.toString();
    emit dataChanged(index, index);
    return true;
}

bool TemplateModel::insertRows(int row, int count, const QModelIndex &parent)
{
    if (count < 1 || row < 0 || row > entries.size())
        return false;
    beginInsertRows(parent, row, row + count - 1);
    entries.insert(row, count, TemplateEntry());
    endInsertRows();
    return true;
}

bool TemplateModel::removeRows(int row, int count, const QModelIndex &parent)
{
    if (count < 1 || row < 0 || row + count > entries.size())
        return false;
    beginRemoveRows(parent, row, row + count - 1);
    entries.remove(row, count);
    endRemoveRows();
    save();
    return true;
}

void TemplateModel::save() const
{
    QVariantMap stored;
    for (int row = 1; row < entries.size(); ++row)
        stored.insert(entries[row].name, entries[row].text);
    AppSettings::instance()->settings().setValue(settingsKey, stored);
}

#include "moc_templatemodel.cpp"
