#include "tests/endtoend/photosteps.h"

#include "catalog/sqlconnection.h"
#include "core/icons.h"
#include "tests/support/desktop.h"

#include <QDebug>
#include <QDir>
#include <QImage>
#include <QRegularExpression>

bool testing::makePhotos(const QString &folder, const QString &extension)
{
    const auto make = [&](const QString &name, const QColor &color) {
        QImage picture(photoSize, QImage::Format_RGB32);
        picture.fill(color);
        return picture.save(folder + '/' + name + '.' + extension);
    };
    return make("a", red) && make("b", green) && make("c", violet);
}

bool testing::hasThumbnails(const QList<QColor> &wanted)
{
    return eventually([&] {
        const QList<QColor> all = { red, green, violet };
        return std::all_of(all.begin(), all.end(),
            [&](const QColor &color) { return patchesOf(color).isEmpty() != wanted.contains(color); });
    });
}

bool testing::select(const QColor &photo)
{
    const auto clickThumbnail = [&] {
        if (const QVector<QRect> patches = patchesOf(photo); patches.size() == 1)
            click(patches.first().center());
    };
    return activeWindowIs(browserTitle) && eventually([&] { return !patchesOf(photo).isEmpty(); })
        && repeatUntil(clickThumbnail, [&] { return patchesOf(photo).size() == 2; });
}

bool testing::viewerShows(const QColor &photo, const QSize &size)
{
    QSize seen;
    if (eventually([&] { return (seen = patchesOf(photo).value(0).size()) == size; }))
        return true;
    qWarning() << "The picture on the screen measures" << seen;
    return false;
}

bool testing::answer(const QString &titlePattern, const QString &key)
{
    if (!activeWindowIs(titlePattern))
        return false;
    press(key);
    return true;
}

bool testing::transfer(const QString &key, const QString &titlePattern, const QString &folder)
{
    press(key);
    if (!activeWindowIs(titlePattern))
        return false;
    press("ctrl+a");
    // With the last slash nothing is left to propose, so no list takes the Return key.
    type(folder + '/');
    // A busy program may still show the list for an earlier letter.
    const auto isGone = [&] { return !activeTitle().contains(QRegularExpression(titlePattern)); };
    return repeatUntil([] { press("Return"); }, isGone);
}

QPoint testing::placeOfIcon(const char *name, int side)
{
    return placeOf(namedIcon(name).pixmap(side).toImage());
}

bool testing::chooseFromMenu(const QString &key, const char *icon)
{
    // The tool bars above the menu may show the same drawing.
    const QImage drawing = namedIcon(icon).pixmap(16).toImage();
    const int top = placeOf(drawing).y();
    press(key);
    QPoint row;
    if (!eventually([&] { return !(row = placeOf(drawing, top)).isNull(); }))
        return false;
    click(row);
    return true;
}

QStringList testing::catalogRows(const QString &catalogFile, const char *query)
{
    SqlConnection catalog;
    QStringList rows;
    const bool read = catalog.open(catalogFile.toUtf8(), SqlConnection::Access::existing)
        && catalog.query(query, {}, [&](const SqlRow &row) { rows.append(row.text(0)); }) == 0;
    return read ? rows : QStringList();
}

bool testing::folderHolds(const QString &folder, const QStringList &names)
{
    QStringList found;
    if (eventually([&] { return (found = QDir(folder).entryList(QDir::Files | QDir::Hidden)) == names; }))
        return true;
    qWarning() << folder << "holds" << found;
    return false;
}

bool testing::catalogAnswers(const QString &catalogFile, const char *query, const QStringList &wanted)
{
    QStringList rows;
    if (eventually([&] { return (rows = catalogRows(catalogFile, query)) == wanted; }))
        return true;
    qWarning() << "The catalog answers" << rows;
    return false;
}
