#include "modules/printer.h"

#include <QDialogButtonBox>
#include <QLibrary>
#include <QLineEdit>
#include <QPageSetupDialog>
#include <QPainter>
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
    void setJobName(const QString &name) override { printer.setDocName(name); }
    QPagedPaintDevice *device() override { return &printer; }
    bool end(QPainter &painter, bool discard) override;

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
    // Only on X11 does Qt propose a whole name.
    for (QLineEdit *file : dialog->findChildren<QLineEdit *>("filename")) {
        if (file->text().endsWith('/'))
            file->setText(file->text() + "print.pdf");
    }
    const QPageSize paper = printer.pageLayout().pageSize();
    if (!run(dialog))
        return false;
    // The dialog begins with the printer's usual paper instead of the chosen one.
    if (printer.pageLayout().pageSize().isEquivalentTo(QPrinterInfo(printer).defaultPageSize()))
        printer.setPageSize(paper);
    return true;
}

bool QtPrinter::end(QPainter &painter, bool discard)
{
    // Qt can't take a job back, and doesn't look at the print server's answer. The server is set for this thread alone.
    const bool toPaper = printer.outputFormat() != QPrinter::PdfFormat;
    const auto setServer = reinterpret_cast<void (*)(const char *)>(QLibrary::resolve("cups", 2, "cupsSetServer"));
    const auto lastStatus = reinterpret_cast<int (*)()>(QLibrary::resolve("cups", 2, "cupsLastError"));
    const bool hideServer = toPaper && discard && setServer;
    if (hideServer)
        setServer("/dev/null");
    const bool ended = painter.end();
    if (hideServer)
        setServer(nullptr);
    constexpr int firstError = 0x400;
    return ended && printer.printerState() != QPrinter::Error && (!toPaper || !lastStatus || lastStatus() < firstError);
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
