// Shows one page as it will be printed. GUI thread.
#pragma once

#include "tools/print/printlayout.h"

#include <QImage>
#include <QStringList>
#include <QWidget>

class PrintPreview : public QWidget {
    Q_OBJECT

public:
    explicit PrintPreview(QWidget *parent = nullptr);

    // A null picture is still to come.
    void setPage(const PrintPage &newPage, const PrintOptions &newOptions, const QVector<QImage> &newPictures,
        const QStringList &newCaptions);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    PrintPage page;
    PrintOptions options;
    QVector<QImage> pictures;
    QStringList captions;
};
