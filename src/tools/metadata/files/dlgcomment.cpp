#include "tools/metadata/files/dlgcomment.h"

#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/settingshelper.h"
#include "core/textcodecs.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/itemprocess.h"
#include "ui_dlgcomment.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QPushButton>

DlgComment::DlgComment(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgCommentClass)
{
    ui->setupUi(this);
    connect(ui->cbUseSame, &QCheckBox::toggled, this, [this](bool same) {
        if (same) {
            ui->cbComment->setChecked(true);
            ui->cbDescription->setChecked(true);
            const QString text = ui->teComment->toPlainText();
            if (ui->cbComment->isEnabled() && text != ui->teDescription->toPlainText())
                ui->teDescription->setPlainText(text);
        }
        onUpdate();
    });
    connect(ui->cbComment, &QGroupBox::toggled, this, &DlgComment::onUpdate);
    connect(ui->cbDescription, &QGroupBox::toggled, this, &DlgComment::onUpdate);
    connect(ui->teComment, &QPlainTextEdit::textChanged, this, &DlgComment::onUpdate);
    for (const QPlainTextEdit *edit : { ui->teDescription, ui->teComment })
        connect(edit, &QPlainTextEdit::textChanged, this, [this] { hasUnwrittenText = true; });
    connect(ui->photo, &PhotoStepper::currentChanged, this, &DlgComment::updateCurrent);
    ui->photo->mayLeave = [this] { return mayLeave(); };
    connect(ui->pbWrite, &QPushButton::clicked, this, [this] { write(false); });
    connect(ui->pbWriteAll, &QPushButton::clicked, this, [this] { write(true); });
}

DlgComment::~DlgComment() = default;

bool DlgComment::execForSelection(const SelectionSource &source)
{
    const ItemSelection files = source.persistentSelection(
        SelectionSource::Selected | SelectionSource::WithFolders | SelectionSource::ToChange);
    if (files.isEmpty())
        return false;
    SettingsHelper helper("Comment");
    helper.addPair({ ui->splitter, "splitter" });
    helper.addPair({ ui->cbUseSame, "use_same" });
    helper.addPair({ ui->cbComment, "comment" });
    helper.addPair({ ui->cbDescription, "description" });
    restoreDialogState(helper, this);
    (ui->cbComment->isChecked() ? ui->teComment : ui->teDescription)->setFocus();
    ui->pbWriteAll->setVisible(files.count() > 1);
    ui->photo->setFiles(files);
    const QPointer<DlgComment> alive = this;
    exec();
    if (!alive)
        return false;
    saveDialogState(helper);
    return written;
}

void DlgComment::onUpdate()
{
    const bool withComment = ui->cbComment->isEnabled() && ui->cbComment->isChecked();
    const bool same = ui->cbUseSame->isChecked() && withComment;
    if (same && ui->teComment->document()->isModified()) {
        ui->teDescription->setPlainText(ui->teComment->toPlainText());
        ui->teDescription->document()->setModified(true);
    }
    ui->teDescription->setEnabled(ui->cbDescription->isChecked() && !same);
    const bool any = withComment || ui->cbDescription->isChecked();
    ui->pbWrite->setEnabled(any);
    ui->pbWriteAll->setEnabled(any);
}

// Where the disk has told nothing, the user may try.
static bool mayHaveComment(const ItemSelection &shown, const ZovFileInfo &file)
{
    const ItemData *item = shown.isEmpty() ? nullptr : shown.itemData(0);
    const bool isFolder = item && item->isDir();
    return !isFolder
        && (!file.wasRead() || file.formatIndex() == knownFormatIndex(KnownFormat::Jpeg)
            || file.formatIndex() == knownFormatIndex(KnownFormat::Png));
}

static QString readComment(const QString &path, ZovFileInfo &file)
{
    const bool isRead = ZOV::loadInfo(path, file, true);
    return isRead && file.info.comment ? decodeWithCodec(file.info.comment, MyThumbSettings::instance()->commentCodec)
                                       : QString();
}

void DlgComment::updateCurrent()
{
    const QString path = ui->photo->currentPath();
    const QPointer<DlgComment> alive = this;
    ZovFileInfo file;
    const QString comment = readComment(path, file);
    const auto description = askDisk([path] { return DescriptionFile().description(path); });
    if (!alive)
        return;
    ui->cbComment->setEnabled(mayHaveComment(ui->photo->currentFile(), file));
    ui->teComment->setPlainText(comment);
    ui->teDescription->setPlainText(description.value_or(QString()));
    onUpdate();
    hasUnwrittenText = false;
}

// Null leaves that text of the file as it is; an empty one removes it.
static QString textOf(const QGroupBox *box, const QPlainTextEdit *edit)
{
    const QString text = edit->toPlainText();
    return !box->isEnabled() || !box->isChecked() ? QString() : text.isEmpty() ? QString("") : text;
}

// Null texts replace nothing.
static bool wouldReplace(const QStringList &paths, const QString &description, const QString &comment, LongWork &work)
{
    const auto isLost = [](const QString &old, const QString &text) {
        return !old.isEmpty() && old.simplified() != text.simplified();
    };
    DescriptionFile descriptions;
    work.count = paths.size();
    return std::any_of(paths.begin(), paths.end(), [&](const QString &path) {
        ++work.done;
        ZovFileInfo file;
        return !work.stop
            && ((!description.isNull() && isLost(descriptions.description(path), description))
                || (!comment.isNull() && isLost(readComment(path, file), comment)));
    });
}

// The ticks are those of last time, so a text that nobody has typed may only be there because the shown file has it.
bool DlgComment::confirmShownTexts(QString &description, QString &comment, const QPlainTextEdit *commentSource)
{
    const bool keepsDescription = !ui->teDescription->document()->isModified(),
               keepsComment = !commentSource->document()->isModified();
    const QString shownDescription = keepsDescription ? description : QString(),
                  shownComment = keepsComment ? comment : QString();
    if (shownDescription.isNull() && shownComment.isNull())
        return true;
    const QPointer<DlgComment> alive = this;
    const auto replaces = askDiskForMany(QString(), [=, paths = ui->photo->files().filePaths()](LongWork &work) {
        return wouldReplace(paths, shownDescription, shownComment, work);
    });
    if (!alive || !replaces || !*replaces)
        return alive && replaces;
    const auto answer = askUser(this, windowTitle(),
        tr("Other files have different texts, which would be replaced by those of the shown file.\n"
           "Do you want to replace them? With \"No\", only what you have typed is written."),
        QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::No);
    if (answer == QMessageBox::No) {
        description = keepsDescription ? QString() : description;
        comment = keepsComment ? QString() : comment;
    }
    return alive && answer != QMessageBox::Cancel && !(description.isNull() && comment.isNull());
}

bool DlgComment::mayLeave()
{
    if (!hasUnwrittenText)
        return true;
    const QPointer<DlgComment> alive = this;
    const auto answer = askUser(this, windowTitle(), tr("Do you want to save your changes?"),
        QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    if (alive && answer == QMessageBox::Yes)
        write(false);
    return answer == QMessageBox::No || (alive && !hasUnwrittenText);
}

// What could not be written is named by the list.
void DlgComment::write(bool all)
{
    const ItemSelection &files = ui->photo->files();
    auto *model = qobject_cast<ItemModel *>(files.model());
    QString description = textOf(ui->cbDescription, ui->teDescription);
    // The others may have a place for a comment where the shown file has none. An empty text is no order to clear it.
    const bool forOthers = all && ui->cbUseSame->isChecked() && ui->cbComment->isChecked()
        && !ui->cbComment->isEnabled() && !description.isEmpty();
    QString comment = forOthers ? description : textOf(ui->cbComment, ui->teComment);
    if (all && !confirmShownTexts(description, comment, forOthers ? ui->teDescription : ui->teComment))
        return;
    const bool alsoXmp = MyThumbSettings::instance()->metadataOptions.xmpComment;
    const QVector<int> rows = (all ? files : ui->photo->currentFile()).rows();
    if (rows.isEmpty()) { // the folder has gone
        ItemProcess::reportFailures(this, { ui->photo->currentPath() });
        return;
    }
    const QPointer<DlgComment> alive = this;
    written = true;
    const bool isComplete = ItemProcess::setDescriptions(model, rows, description, comment, alsoXmp);
    if (!alive)
        return;
    hasUnwrittenText = !isComplete;
    if (all || files.count() == 1)
        accept();
}

#include "moc_dlgcomment.cpp"
