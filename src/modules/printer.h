// What the module "printer" exports: Qt's printer with its dialogs. GUI thread, but one worker may paint while
// the GUI thread waits for it.
#pragma once

#include <QPagedPaintDevice>
#include <QWidget>

class Printer {
public:
    virtual ~Printer() = default;

    // Printer, copies, or a PDF file, with that text on the button that accepts. Both answer false when the user has
    // cancelled.
    virtual bool choosePrinter(QWidget *parent, const QString &acceptText) = 0;
    // Paper, orientation and margins; they are read from the device's layout.
    virtual bool choosePaper(QWidget *parent) = 0;

    // Empty while none is chosen. An unknown name changes nothing.
    virtual QString name() const = 0;
    virtual void setName(const QString &name) = 0;
    // Empty for real paper. Setting one asks no questions.
    virtual QString pdfFile() const = 0;
    virtual void setPdfFile(const QString &path) = 0;

    // Under which print queues list the job, and the title of a PDF file.
    virtual void setJobName(const QString &name) = 0;

    virtual QPagedPaintDevice *device() = 0;
    // Ends a painter on the device and hands the pages over, or drops them. False when they were refused.
    virtual bool end(QPainter &painter, bool discard) = 0;
};

// The caller owns it.
extern "C" Q_DECL_EXPORT Printer *createPrinter();
