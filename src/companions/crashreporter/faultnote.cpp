/*
 * Shows what is known of a crash and, when the user asks, hands the dump and his words to a
 * ReportSender. While an upload runs, both buttons are off and a wish to close is only noted; the
 * window then closes once the outcome has been shown. Whether a report was sent or not, the
 * destructor deletes the dump.
 */
#include "companions/crashreporter/faultnote.h"

#include "companions/crashreporter/reportsender.h"
#include "ui_faultnote.h"

#include <QFile>
#include <QFileInfo>
#include <QIcon>
#include <QMessageBox>

QString CrashDetails::dumpPath() const
{
    // The destructor deletes the file named here, so a name with "/", which could lead to another
    // folder, gives no path at all. "ab12" in "/tmp/d" gives "/tmp/d/ab12.dmp".
    const bool isPlainName = !dumpId.isEmpty() && !dumpId.contains('/');
    return isPlainName && !dumpFolder.isEmpty() ? dumpFolder + '/' + dumpId + ".dmp" : QString();
}

Faultnote::Faultnote(const CrashDetails &details)
    : ui(std::make_unique<Ui::Dialog>())
    , details(details)
{
    ui->setupUi(this);
    ui->lineEdit->setText(details.dumpPath());
    ui->descriptionTextEdit->setPlainText(details.comments);
    ui->pushButtonDelete->hide();
    if (!details.uploadAllowed) {
        for (QWidget *widget :
            std::initializer_list<QWidget *>{ ui->uploadButton, ui->pushButtonDelete, ui->lineEdit, ui->lineEditEmail })
            widget->setEnabled(false);
    }
    if (details.server.isEmpty()) {
        // Nobody waits for a report: keep to the apology.
        ui->label->setText(ui->label->text().section("\n\n", 0, 0));
        for (QWidget *widget : std::initializer_list<QWidget *>{
                 ui->uploadButton, ui->label_4, ui->lineEditEmail, ui->label_5, ui->label_3, ui->descriptionTextEdit })
            widget->hide();
        ui->pushButtonClose->setDefault(true);
        // With the fields hidden the layout needs less height; the width stays.
        resize(width(), sizeHint().height());
    }
    connect(ui->uploadButton, &QPushButton::clicked, this, &Faultnote::upload);
    connect(ui->pushButtonClose, &QPushButton::clicked, this, &Faultnote::reject);
}

Faultnote::~Faultnote()
{
    if (!details.dumpPath().isEmpty())
        QFile::remove(details.dumpPath());
}

void Faultnote::upload()
{
    auto *sender = new ReportSender("checkpoint", this);
    connect(
        sender, &ReportSender::finished, this, [this, sender](ReportSender::Result result, const QString &response) {
            // Deferred, because the sender is still in the middle of its own signal.
            sender->deleteLater();
            // Comes first: it enables the upload button, which a success then disables again, and
            // it lets reject() below really close the window.
            setUploading(false);
            const bool sent = result == ReportSender::Succeeded;
            if (sent)
                ui->uploadButton->setEnabled(false);
            QString text = response;
            if (!sent) {
                text = details.contact.isEmpty()
                    ? tr("The server seems to be down.")
                    : tr("The server seems to be down. Please send the report to ") + details.contact + '.';
            }
            QMessageBox box(sent ? QMessageBox::Information : QMessageBox::Warning, tr("Report upload"), text,
                QMessageBox::Ok, this);
            box.setTextFormat(Qt::PlainText); // the server's words
            box.exec();
            if (closeAfterwards)
                reject();
        });
    // Before send(), which may emit finished() before it returns; set afterwards, the window would
    // stay locked.
    setUploading(true);
    sender->send(details.server,
        { { "prod", details.product }, { "ver", details.version }, { "os", details.system },
            { "comments_", ui->lineEditEmail->text() + '\n' + ui->descriptionTextEdit->toPlainText() } },
        "upload_file_minidump", details.dumpPath());
}

void Faultnote::setUploading(bool uploading)
{
    isUploading = uploading;
    ui->uploadButton->setEnabled(!uploading);
    ui->pushButtonClose->setEnabled(!uploading);
    if (uploading)
        setCursor(Qt::BusyCursor);
    else
        unsetCursor();
}

// Escape and the close button of the window frame come here too, not just pushButtonClose.
void Faultnote::reject()
{
    if (isUploading)
        closeAfterwards = true;
    else
        QDialog::reject();
}

#include "moc_faultnote.cpp"
