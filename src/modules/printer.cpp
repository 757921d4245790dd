#include "modules/printer.h"

#include <QDialogButtonBox>
#include <QPageSetupDialog>
#include <QPointer>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <QPushButton>

namespace {

class QtPrinter : public Printer {
public:
    bool choosePrinter(QWidget *parent, const QString &acceptText) override;
    bool choosePaper(QWidget *parent) override { return run(new QPageSetupDialog(&printer, parent)); }
    QString name() const override { return printer.printerName(); }
    void setName(const QString &name) override;
    QString pdfFile() const override { return printer.outputFileName(); }
    void setPdfFile(const QString &path) override;
    QPagedPaintDevice *device() override { return &printer; }
    void abort() override { printer.abort(); }
    bool hasFailed() const override { return printer.printerState() == QPrinter::Error; }

private:
    static bool run(QDialog *dialog)
    {
        const QPointer<QDialog> alive = dialog;
        const bool accepted = dialog->exec() == QDialog::Accepted && alive;
        delete alive;
        return accepted;
    }

    QPrinter printer{ QPrinter::HighResolution };
};

bool QtPrinter::choosePrinter(QWidget *parent, const QString &acceptText)
{
    auto *dialog = new QPrintDialog(&printer, parent);
    dialog->setOptions(QAbstractPrintDialog::PrintToFile | QAbstractPrintDialog::PrintCollateCopies);
    for (QDialogButtonBox *buttons : dialog->findChildren<QDialogButtonBox *>()) {
        if (QPushButton *accept = buttons->button(QDialogButtonBox::Ok))
            accept->setText(acceptText);
    }
    return run(dialog);
}

void QtPrinter::setName(const QString &name)
{
    if (!QPrinterInfo::printerInfo(name).isNull())
        printer.setPrinterName(name);
}

void QtPrinter::setPdfFile(const QString &path)
{
    if (!path.isEmpty())
        printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(path);
}

} // namespace

Printer *createPrinter()
{
    return new QtPrinter;
}
