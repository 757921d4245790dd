/*
 * Reads an image's album names through the link table, sorted by name and without the album called
 * Tag.
 */
#include "catalog/imagealbums.h"

#include "catalog/cdb.h"

QStringList albumsOfImage(CDB *catalog, int imageId)
{
    QStringList names;
    catalog->query("SELECT AlbumName FROM Albums JOIN AlbumsLink USING (AlbumID)"
                   " WHERE AlbumName<>'Tag' AND ImageID=? ORDER BY AlbumName",
        { imageId }, [&](const SqlRow &row) { names.append(row.text(0)); });
    return names;
}
