/*
 * Fills one hash from two queries, ratings with colors and then albums; images with none of these
 * get no entry.
 */
#include "catalog/imagemarks.h"

#include "catalog/cdb.h"

QHash<int, ImageMarks> marksOfImages(CDB *catalog, const QVector<int> &imageIds)
{
    const QByteArray among = " ImageID IN (" + sqlIdList(imageIds) + ')';
    QHash<int, ImageMarks> marks;
    // The unary plus keeps SQLite from using an index on these columns, leaving the ImageID list
    // to narrow the rows.
    catalog->query("SELECT ImageID, Rating, Color FROM Images WHERE (+Rating<>0 OR +Color<>0) AND" + among, {},
        [&](const SqlRow &row) {
            marks[row.integer(0)] = { row.integer(1), row.integer(2), {} };
        });
    catalog->query("SELECT ImageID, AlbumName FROM Albums JOIN AlbumsLink USING (AlbumID) WHERE AlbumName<>'Tag' AND"
            + among + " ORDER BY AlbumName",
        {}, [&](const SqlRow &row) { marks[row.integer(0)].albums.append(row.text(1)); });
    return marks;
}
