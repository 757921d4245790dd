#include "items/model/itemmimedata.h"

bool ItemMimeData::hasFormat(const QString &format) const
{
    if (format == itemListFormat())
        return !selection.isEmpty();
    if (format == indexListFormat())
        return !rows.isEmpty();
    return QMimeData::hasFormat(format);
}

#include "moc_itemmimedata.cpp"
