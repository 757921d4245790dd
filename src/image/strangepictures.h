// What a drawing or a web page may bring along. Qt follows each link in them: to devices that never end, to the file
// itself, or to pictures that are nobody else's business. Any thread.
#pragma once

#include <QBrush>
#include <QImage>

// The drawing as Qt may get it, unpacked and with links only into itself. Empty when it is damaged or too large.
QByteArray readSvg(const QString &path);
// As sharp in any size; without one, in its own. Null when it is damaged or too large.
QImage drawSvg(const QString &path, QSize size = {}, const QBrush &ground = {});
// The same for what readSvg() has answered.
QImage drawReadSvg(const QByteArray &drawing, QSize size = {}, const QBrush &ground = {});

// Whether Qt lays out a web page within seconds.
bool isSimplePage(const QString &page);

// Null unless these are the bytes of a picture that links to nothing. Reduced when it would take much memory.
QImage plainPicture(const QByteArray &data);
// The picture that a "data:" link holds.
QImage pictureInLink(const QString &link);
