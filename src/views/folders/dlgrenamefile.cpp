/*
 * Splits a file name into base and extension, lets the user edit both, and joins them again. The
 * static askNewName runs the whole course: it builds the dialog, fills it through setName, waits,
 * and reads newName if the user accepted. The button beside the name opens a menu that appends the
 * current time in a chosen format.
 */
#include "views/folders/dlgrenamefile.h"

#include "core/appsettings.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "ui_dlgrenamefile.h"
#include "views/files/filenamevalidator.h"
#include "widgets/forms.h"
#include "widgets/themedmenu.h"

static const char geometryKey[] = "RenFile/geometry";

DlgRenameFile::DlgRenameFile(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgRenameFile)
{
    ui->setupUi(this);
    moveToEndOfTabOrder({ ui->tbInsert });
    ui->gridLayout->setColumnStretch(0, 1);
    ui->leExt->setMaximumWidth(10 * fontMetrics().horizontalAdvance('0'));
    auto *validator = new FilenameValidator(true, QString(), this);
    ui->leName->setValidator(validator);
    ui->leExt->setValidator(validator);
    connect(ui->tbInsert, &QToolButton::clicked, this, &DlgRenameFile::onMenu);
}

DlgRenameFile::~DlgRenameFile() = default;

QString DlgRenameFile::askNewName(QWidget *parent, const QString &name, bool nameOnly)
{
    // exec runs its own event loop, in which the parent may be destroyed and take the dialog
    // along. The QPointer then turns null, so the result is not read and the delete below does
    // nothing.
    const QPointer<DlgRenameFile> dialog = new DlgRenameFile(parent);
    restoreDialogSize(dialog, AppSettings::instance()->settings().value(geometryKey).toByteArray());
    dialog->setName(name, nameOnly);
    QString answer;
    if (dialog->exec() == QDialog::Accepted && dialog) {
        AppSettings::instance()->settings().setValue(geometryKey, dialog->saveGeometry());
        answer = dialog->newName();
    }
    delete dialog;
    return answer;
}

void DlgRenameFile::setName(const QString &name, bool nameOnly)
{
    for (QWidget *part : std::initializer_list<QWidget *>{ ui->label_3, ui->lDot, ui->leExt })
        part->setHidden(nameOnly);
    const QString fileName = fileNameOfPath(name);
    // Only the last dot splits: "archive.tar.gz" gives "archive.tar" and "gz". With no dot (-1) or
    // a leading one (0), as in ".profile", the whole name stays in the first field.
    const int dot = nameOnly ? -1 : fileName.lastIndexOf('.');
    ui->leName->setText(dot <= 0 ? fileName : fileName.left(dot));
    ui->leExt->setText(dot <= 0 ? QString() : fileName.mid(dot + 1));
    ui->leName->selectAll();
    ui->leName->setFocus();
}

// Without a name in front, the extension alone would make a hidden file.
QString DlgRenameFile::newName() const
{
    const QString base = ui->leName->text(), extension = ui->leExt->text();
    return base.isEmpty() || extension.isEmpty() ? base : base + '.' + extension;
}

void DlgRenameFile::onMenu()
{
    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const char *format : { "hh-mm-ss", "yyyy-MM-dd-hh-mm-ss", "yyyy-MM-dd-hh-mm", "yyyy-MM-dd-hh", "yyyy",
             "yyyy-MM", "yyyy-MM-dd", "MM-dd" }) {
        // With "log" in the field at 14:05:09, the first format gives "log-14-05-09". A further
        // choice appends to that.
        menu->addAction(format, this, [this, format] {
            ui->leName->setText(ui->leName->text() + '-' + QDateTime::currentDateTime().toString(format));
        });
    }
    // popup returns at once, so the menu lives on the heap and deletes itself when it closes.
    menu->popup(ui->tbInsert->mapToGlobal(ui->tbInsert->rect().topRight()));
}

#include "moc_dlgrenamefile.cpp"
