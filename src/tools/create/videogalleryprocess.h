// Makes one sheet of evenly spaced frames of each film. The dialog sets the members before it starts the thread.
#pragma once

#include "image/bitmap.h"
#include "tools/create/creationprocess.h"

#include <QColor>

class VideoGalleryProcess : public CreationProcess {
    Q_OBJECT

public:
    VideoGalleryProcess() { qRegisterMetaType<Bitmap>("Bitmap"); }

    // Null when the film can't be shown.
    Bitmap createSheet(const QString &path) const;

    QStringList files;
    int width = 0; // of the sheet
    int spacing = 0;
    int columns = 0;
    int rows = 0;
    QString fontName;
    int fontSize = 0; // of the header
    QColor fontColor;
    QColor fontBackColor; // behind everything
    bool drawBorder = false;
    QColor borderColor;
    bool timecode = false;
    bool info = false;
    int start = 0; // percent of the film that are left out

signals:
    void imageCreated(const QString &filename, const Bitmap &bitmap);

protected:
    void run() override;

private:
    struct Film;

    bool hasCells() const;
    int cellWidth() const;
    QString headerText(const QString &path, const Film &film) const;
    void drawCells(QPainter *painter, const Film &film, int top) const;
};
