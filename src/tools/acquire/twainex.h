// Scans pictures for the main window. Made at the first use; GUI thread.
#pragma once

#include <QObject>
#include <QPointer>

class Bitmap;

class TwainEx : public QObject {
    Q_OBJECT

public:
    TwainEx(QObject *parent, QWidget *window);

    void selectSource();
    void scan();

signals:
    // Once for each page, with its resolution.
    void scanDone(const Bitmap &page);

private:
    const QPointer<QWidget> window;
};
