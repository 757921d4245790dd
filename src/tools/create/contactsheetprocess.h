// Lays pictures out on pages: a grid of thumbnails with captions, below a header and above a footer. Writes all
// pages, or makes one of them for the preview.
#pragma once

#include "image/picturesource.h"
#include "image/savesettings.h"
#include "tools/create/creationprocess.h"

#include <QColor>
#include <QFont>

struct ContactSheetParams {
    int pageWidth = 0;
    int pageHeight = 0;
    int dpi = 72;
    int rows = 1;
    int columns = 1;
    int horzSpacing = 0;
    int vertSpacing = 0;
    int horzMargin = 0;
    int vertMargin = 0;
    QColor backColor = Qt::white;
    QColor textBackColor = Qt::white;
    QColor textColor = Qt::black;
    QColor thumbBackColor = Qt::white;
    QString backImage; // these five: empty for none
    bool useTextBackColor = false;
    bool useThumbBackColor = false;
    bool fill = false; // crops the pictures
    QFont font;
    QString header;
    QString footer;
    QString info;
    QString outputFolder;
    QString fileNameTemplate;
    int formatIndex = -1;
    SaveSettings saveSettings;
};

class ContactSheetProcess : public CreationProcess {
    Q_OBJECT

public:
    ContactSheetProcess(const PictureSources &pictures, const ContactSheetParams &params);

    // With -1 all pages are written.
    bool startJob(QWidget *parent, int page = -1);

    // Read these after startJob().
    int pageCount() const { return pages; }
    const Bitmap &resultPage() const { return result; }
    QString writtenFolder() const { return folder; }

protected:
    void run() override;

private:
    struct Cell {
        QImage picture;
        QString caption;
        QString annotation;
        bool readable = true;
    };

    QImage renderPage(int page);
    QString fillIn(QString text, int page) const;
    void drawCell(QPainter &painter, const Cell &cell, const QRect &thumbnail, const QRect &caption);
    QVector<Cell> loadCells(int firstFile, int count, const QSize &area);
    void loadCell(const PictureSource &picture, const QSize &area, Cell *cell) const;
    void writePage(const Bitmap &page, int number);

    const PictureSources pictures;
    const ContactSheetParams params;
    const QString folder;
    int requestedPage = -1;
    int pages = 0;
    int nextNumber = 0; // of a file
    Bitmap result;
};
