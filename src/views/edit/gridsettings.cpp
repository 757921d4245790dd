#include "views/edit/gridsettings.h"

#include "core/appsettings.h"
#include "core/recordstream.h"

GridSettings GridSettings::fromByteArray(const QByteArray &bytes)
{
    RecordStream in(bytes);
    qint32 version = 0;
    in >> version;
    if (version != 1 && version != 2)
        return GridSettings();
    GridSettings grid;
    in >> grid.name >> grid.square >> grid.horizontalMode >> grid.horizontalSpacing >> grid.horizontalDivisions
        >> grid.verticalMode >> grid.verticalSpacing >> grid.verticalDivisions >> grid.thickness >> grid.color
        >> grid.labelStyle;
    if (version == 2)
        in >> grid.horizontalOffset >> grid.verticalOffset >> grid.useSubdivisions >> grid.subdivisions;
    return in.status() == QDataStream::Ok ? grid : GridSettings();
}

QByteArray GridSettings::toByteArray() const
{
    QByteArray bytes;
    RecordStream out(&bytes);
    out << qint32(2) << name << square << horizontalMode << horizontalSpacing << horizontalDivisions << verticalMode
        << verticalSpacing << verticalDivisions << thickness << color << labelStyle << horizontalOffset
        << verticalOffset << useSubdivisions << subdivisions;
    return bytes;
}

GridSettings &loadDefaultGrid(GridSettings &grid)
{
    grid = GridSettings::fromByteArray(AppSettings::instance()->settings().value("Grid/default").toByteArray());
    return grid;
}
