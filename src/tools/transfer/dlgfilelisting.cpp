/*
 * Lets the user put together the columns of a file listing, one template text for each line, and
 * sends the listing to a preview, the clipboard or a file. All three ways read the columns with
 * templateLines and go through run, which turns the other controls into a ListingWriter and does
 * the work as a long task. Saving is the only one that closes the dialog first: execFor then
 * stores the settings, asks for the path and writes.
 */
#include "tools/transfer/dlgfilelisting.h"
#include "ui_dlgfilelisting.h"

#include "core/icons.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "items/templates/templatemenu.h"
#include "tools/transfer/listingwriter.h"
#include "views/files/openwith.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/forms.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"

#include <QClipboard>
#include <QFileDialog>
#include <QPointer>

ListingLine::ListingLine(QWidget *parent, const QString &text)
    : QWidget(parent)
    , menuButton(new QToolButton)
    , edit(new QLineEdit(text))
{
    auto *remove = new QToolButton;
    remove->setAutoRaise(true);
    // The Tab key passes over this button and goes on to the text.
    remove->setFocusPolicy(Qt::NoFocus);
    remove->setIcon(namedIcon("cmd_delete.png"));
    remove->setToolTip(tr("Remove column"));
    edit->setAccessibleName(tr("Column"));
    menuButton->setArrowType(Qt::RightArrow);
    menuButton->setToolTip(tr("Insert"));
    connect(remove, &QToolButton::clicked, this, &ListingLine::onDelete);
    connect(menuButton, &QToolButton::clicked, this, &ListingLine::onMenu);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(2);
    for (QWidget *widget : QWidgetList{ remove, edit, menuButton })
        layout->addWidget(widget);
}

QString ListingLine::text() const
{
    return edit->text();
}

void ListingLine::onMenu()
{
    showTemplateMenu(menuButton->mapToGlobal(menuButton->rect().topRight()), edit,
        TemplateMenuNoFileIndex | TemplateMenuNoZoom | TemplateMenuNoCounter | TemplateMenuXmp);
}

// The click comes from a child of this line, so the line can't be deleted before the signal has
// returned. Until then it is hidden, which templateLines takes as removed.
void ListingLine::onDelete()
{
    hide();
    deleteLater();
}

DlgFileListing::DlgFileListing(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgFileListing>())
{
    ui->setupUi(this);
    auto *container = new QWidget;
    lines = new QVBoxLayout(container);
    lines->setSpacing(2);
    // The stretch stays the last item of the layout and keeps the lines at the top.
    lines->addStretch();
    ui->saList->setWidget(container);

    const auto addButton = [this](const QString &text) {
        return ui->buttonBox->addButton(' ' + text + ' ', QDialogButtonBox::ActionRole);
    };
    // Buttons with the action role don't close the dialog by themselves. Preview and clipboard
    // therefore leave it open, and saving is connected to accept.
    connect(addButton(tr("Preview")), &QPushButton::clicked, this, &DlgFileListing::onPreview);
    connect(addButton(tr("Copy to Clipboard")), &QPushButton::clicked, this, &DlgFileListing::onClipboard);
    connect(addButton(tr("Save as...")), &QPushButton::clicked, this, &QDialog::accept);
    connect(ui->tbAdd, &QToolButton::clicked, this, [this] { addLine(QString()); });
}

// Defined here because the header's unique_ptr needs the complete Ui class to delete it.
DlgFileListing::~DlgFileListing() = default;

void DlgFileListing::addLine(const QString &text)
{
    // Inserts before the stretch: with two lines the count is 3 and the new line gets index 2.
    // Being created last, it would also come last in the tab order, so the controls below the list
    // are moved behind it again.
    lines->insertWidget(lines->count() - 1, new ListingLine(this, text));
    moveToEndOfTabOrder({ ui->cbFormat, ui->cbSubfolder, ui->cbImage, ui->cbAppend, ui->buttonBox });
}

QStringList DlgFileListing::templateLines() const
{
    QStringList texts;
    for (int i = 0; i < lines->count(); ++i) {
        const auto *line = qobject_cast<ListingLine *>(lines->itemAt(i)->widget());
        // The stretch has no widget and fails the cast. isHidden() is meant, not !isVisible():
        // execFor calls this after the dialog has closed, when no line is visible any more but
        // only removed ones are hidden.
        if (line && !line->isHidden() && !line->text().isEmpty())
            texts.append(line->text());
    }
    return texts;
}

// The result tells whether the dialog was accepted, not whether a file was written: it is also
// true when no path was chosen or the writing failed. Settings and columns are stored after a
// cancel too.
bool DlgFileListing::execFor(const SelectionSource &files)
{
    source = files;
    SettingsHelper helper("Listing");
    helper.addPair({ ui->cbFormat, "format", 0 });
    helper.addPair({ ui->cbSubfolder, "recursive", false });
    helper.addPair({ ui->cbImage, "imageOnly", false });
    helper.addPair({ ui->cbAppend, "fileAppend", false });
    restoreDialogState(helper, this);
    const QStringList defaults = { "{Directory}{Filename With Ext}", "{Size}", "{Format}", "{Comment}" };
    for (const QString &line : helper.settings().value("list", defaults).toStringList())
        addLine(line);

    const QPointer<DlgFileListing> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    saveDialogState(helper);
    helper.settings().setValue("list", templateLines());
    const QString path = accepted ? chooseFile(helper.settings().value("dstPath").toString()) : QString();
    if (!alive || path.isEmpty())
        return accepted;
    helper.settings().setValue("dstPath", folderOfPath(path));
    const QStringList columns = templateLines();
    const auto written
        = run([=](ListingWriter &writer, const QStringList &items) { return writer.write(path, items, columns); });
    // An empty optional is not equal to false, so only a real failure brings the message, not a
    // task that gave no answer.
    if (written == false)
        showMessage(parentWidget(), tr("Export file listing"), tr("The file could not be written:") + '\n' + path);
    return accepted;
}

// Returns an empty path when the user cancels. Without appending, the common save dialog is used.
// With it, an existing file is to be continued, so the question about overwriting is turned off
// and the suffix is added here: "list" becomes "list.csv", while "list.txt" stays as it is.
QString DlgFileListing::chooseFile(const QString &folder)
{
    const char *const suffixes[] = { "txt", "csv", "xml" };
    // No selection gives index -1, which is taken as 0, the text format.
    const QString suffix = suffixes[qBound(0, ui->cbFormat->currentIndex(), 2)];
    const QString title = tr("Export file listing"), start = folder.isEmpty() ? QDir::homePath() + '/' : folder;
    if (!ui->cbAppend->isChecked())
        return chooseSaveFile(parentWidget(), title, start, suffix);
    const QString path = QFileDialog::getSaveFileName(
        parentWidget(), title, answeringPlace(start), "*." + suffix, nullptr, QFileDialog::DontConfirmOverwrite);
    return path.isEmpty() || fileNameOfPath(path).contains('.') ? path : path + '.' + suffix;
}

// Reads all controls and the selected paths before the task starts, so that the task itself
// touches no widget.
std::optional<bool> DlgFileListing::run(const std::function<bool(ListingWriter &, const QStringList &)> &write)
{
    ListingWriter writer;
    writer.format = ui->cbFormat->currentIndex();
    writer.recursive = ui->cbSubfolder->isChecked();
    writer.imageOnly = ui->cbImage->isChecked();
    writer.append = ui->cbAppend->isChecked();
    const QStringList items = source.filePaths(SelectionSource::Selected | SelectionSource::WithFolders);
    return askDiskForMany(tr("File listing"), [=](LongWork &work) {
        // The captured writer is const inside the closure, so a copy takes the pointers to the
        // stop flag and the progress of this task.
        ListingWriter stoppable = writer;
        stoppable.stop = &work.stop;
        stoppable.done = &work.done;
        return write(stoppable, items);
    });
}

void DlgFileListing::onPreview()
{
    const QString path = QDir::tempPath() + "/lumora_filelisting.txt";
    const QStringList columns = templateLines();
    // If the first attempt fails, the old file is removed and the listing written afresh. When
    // there is nothing to remove, the failure stands.
    const auto written = run([=](ListingWriter &writer, const QStringList &items) {
        // An earlier preview may be in a format that can't be continued.
        return writer.write(path, items, columns) || (QFile::remove(path) && writer.write(path, items, columns));
    });
    if (written == true)
        OpenWith::openFiles({ "program" }, { path }, this);
    else if (written == false)
        showMessage(this, windowTitle(), tr("The file could not be written:") + '\n' + path);
}

void DlgFileListing::onClipboard()
{
    const QStringList columns = templateLines();
    // Shared, because the closure may be copied on its way to the task while the bytes are needed
    // here afterwards.
    const auto listing = std::make_shared<QByteArray>();
    const auto done = run([=](ListingWriter &writer, const QStringList &items) {
        *listing = writer.listing(items, columns);
        return true;
    });
    // Tests only whether there was an answer. Without one the clipboard keeps its content.
    if (done)
        QApplication::clipboard()->setText(QString::fromUtf8(*listing));
}

#include "moc_dlgfilelisting.cpp"
