#include "tools/metadata/metadatadialog.h"

#include "core/appsettings.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "image/zovfileinfo.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/itemprocess.h"
#include "items/templates/templateengine.h"
#include "metadata/writing/metadatatarget.h"
#include "platform/processend.h"
#include "tools/metadata/photostepper.h"
#include "tools/metadata/templates/dlgiptctemplate.h"
#include "widgets/diskanswer.h"
#include "widgets/dlgmessage.h"
#include "widgets/notice.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QCloseEvent>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QSettings>

MetadataDialog::MetadataDialog(const char *settingsGroup, QWidget *parent)
    : QDialog(parent)
    , group(settingsGroup)
{
}

void MetadataDialog::setControls(const Controls &newControls)
{
    controls = newControls;
    const struct {
        QDialogButtonBox::StandardButton which;
        QString text;
        std::function<void()> press;
    } buttons[] = {
        { QDialogButtonBox::Save, tr("&Write"), [this] { write(model); } },
        { QDialogButtonBox::SaveAll, tr("Write &to all files"), [this] { askAndWriteAll(); } },
        { QDialogButtonBox::Open, tr("&Apply"), [this] { write(nullptr); } },
        { QDialogButtonBox::Cancel, {}, [this] { reject(); } },
    };
    for (const auto &row : buttons) {
        QPushButton *button = controls.buttonBox->button(row.which);
        if (!row.text.isEmpty())
            button->setText(row.text);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, row.press);
    }
    connect(controls.pbLoad, &QAbstractButton::clicked, this, [this] { loadTemplate(); });
    connect(controls.pbSave, &QAbstractButton::clicked, this, [this] { askAndSaveTemplate(); });
    connect(controls.pbClear, &QAbstractButton::clicked, this, [this] {
        clearFields();
        markChanged();
    });
    connect(controls.photo, &PhotoStepper::currentChanged, this, [this] {
        readCurrent();
        showMetadata();
        changed = false;
        setMetadataHidden(false);
    });
    hiddenHint
        = new QLabel(tr("The fields don't show what the files hold, since \"Don't load field values\" is ticked."));
    hiddenHint->hide();
    qobject_cast<QBoxLayout *>(layout())->insertWidget(0, hiddenHint);
    connect(controls.cbClearFields, &QCheckBox::clicked, this, [this](bool clear) {
        AppSettings::instance()->settings().setValue(settingsKey("clearAlways"), clear);
        if (clear || changed || !hidden)
            return;
        showMetadata();
        setMetadataHidden(false);
    });
    controls.photo->mayLeave = [this] { return mayLeave(); };
}

void MetadataDialog::setMetadataHidden(bool hides)
{
    hidden = hides;
    hiddenHint->setVisible(hides);
}

// Nothing that was written can be cancelled.
void MetadataDialog::noteWritten()
{
    written = true;
    controls.buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Close"));
}

// "Cancel" drops what was typed, "Close" doesn't.
void MetadataDialog::reject()
{
    const QPointer<MetadataDialog> alive = this;
    if (!written || (mayLeave() && alive))
        QDialog::reject();
}

// Neither the window's close button nor a logout says that the texts may go.
void MetadataDialog::closeEvent(QCloseEvent *event)
{
    const QPointer<MetadataDialog> alive = this;
    const bool leaves = mayClose();
    if (!alive)
        return;
    if (!leaves)
        return event->ignore();
    changed = false; // else it would ask once more
    QDialog::closeEvent(event);
}

// Who types from field to field must not write by accident.
void MetadataDialog::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        focusNextChild();
    else
        QDialog::keyPressEvent(event);
}

int MetadataDialog::runDialog()
{
    QSettings &settings = AppSettings::instance()->settings();
    restoreDialogSize(this, settings.value(settingsKey("geometry")).toByteArray());
    const QPointer<MetadataDialog> alive = this;
    const int result = exec();
    if (!alive)
        return Rejected;
    settings.setValue(settingsKey("geometry"), saveGeometry());
    saveSettings(settings);
    return result;
}

bool MetadataDialog::execForSelection(const SelectionSource &source)
{
    const ItemSelection files = source.persistentSelection(SelectionSource::Selected | SelectionSource::ToChange);
    if (files.isEmpty())
        return false;
    const QSettings &settings = AppSettings::instance()->settings();
    model = source.model();
    readSettings(settings);
    const bool several = files.count() > 1, clear = settings.value(settingsKey("clearAlways"), true).toBool();
    setMultipleSelectionEnabled(several);
    controls.cbClearFields->setChecked(clear);
    controls.cbClearFields->setVisible(several);
    controls.buttonBox->button(QDialogButtonBox::SaveAll)->setVisible(several);
    controls.buttonBox->button(QDialogButtonBox::Open)->hide();
    controls.photo->setFiles(files);
    if (several && clear) {
        QMetaObject::invokeMethod(
            this,
            [this] {
                clearFields();
                setMetadataHidden(true);
            },
            Qt::QueuedConnection);
    }
    runDialog();
    return written;
}

void MetadataDialog::execForImage(
    const QString &path, const Bitmap &picture, const ZovFileInfo &info, ItemModel *list, const TakeChange &take)
{
    takeChange = take;
    image = picture;
    imagePath = path;
    imageInfo = &info;
    model = list;
    readSettings(AppSettings::instance()->settings());
    setMultipleSelectionEnabled(false);
    controls.cbClearFields->hide();
    controls.buttonBox->button(QDialogButtonBox::SaveAll)->hide();
    controls.photo->setImage(image);
    runDialog();
}

bool MetadataDialog::execForTemplateFile(const QString &path)
{
    templatePath = path;
    return runDialog() == Accepted;
}

void MetadataDialog::readCurrent()
{
    // What can't be read would be replaced by what the fields show.
    const bool inFile
        = QDir::isAbsolutePath(imagePath) && askForFacts(imagePath).value_or(platform::FileFacts()).isFile;
    const bool editable = image.isNull() ? readFile(controls.photo->currentPath())
                                         : readMetadata(image.metadata()) && inFile && canWriteFile(imagePath);
    controls.buttonBox->button(QDialogButtonBox::Save)->setEnabled(editable);
}

static QString saveQuestion()
{
    return MetadataDialog::tr("IPTC data has changed.\nDo you want to save your changes?");
}

bool MetadataDialog::mayLeave()
{
    if (!changed)
        return true;
    const int answer
        = DlgMessage::ask(this, group.toUpper(), saveQuestion(), DlgMessage::SaveIptcChanges, DlgMessage::YesNoCancel);
    if (answer == QMessageBox::Yes || answer == QMessageBox::Ok)
        return write(model);
    return answer != QMessageBox::Cancel;
}

// "Don't ask again" is meant for the way from photo to photo. Who closes the window may do so to leave all as it was.
bool MetadataDialog::mayClose()
{
    if (!changed || platform::ProcessEnd::isRequested())
        return true;
    QString question = saveQuestion();
    // Fields that show no photo are meant for all, until the user writes them to one.
    const bool forAll = hidden && !writtenToOne;
    if (forAll)
        question += "\n\n" + tr("This overwrites IPTC/XMP data for ALL files with the current values of the fields.");
    const auto answer
        = askUser(this, group.toUpper(), question, QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    if (answer != QMessageBox::Yes)
        return answer == QMessageBox::No;
    if (forAll)
        return writeAll();
    const bool inMemoryOnly = !image.isNull() && !controls.buttonBox->button(QDialogButtonBox::Save)->isEnabled();
    return write(inMemoryOnly ? nullptr : model);
}

// Without a list only the picture in memory takes the values.
bool MetadataDialog::write(ItemModel *list)
{
    if (!templatePath.isEmpty())
        return writeTemplate();
    if (!checkRequired())
        return false;
    if (list) {
        const QString path = image.isNull() ? controls.photo->currentPath() : imagePath;
        const int row = list->findRow(path);
        ItemSelection files;
        files.setModel(list);
        files.append(ItemSelection::Item(QPersistentModelIndex(list->index(row))));
        if (row < 0)
            ItemProcess::reportFailures(this, { path });
        if (row < 0 || !writeFiles(files, false))
            return false;
    }
    if (!image.isNull()) {
        const MetadataEdits::Change change = pictureChange();
        EditedMetadata trial(image.metadata());
        if (!change(&trial.blocks)) {
            ItemProcess::reportFailures(this, { imagePath });
            return false;
        }
        takeChange(change, !list);
    }
    noteWritten();
    writtenToOne = true;
    changed = false;
    if (controls.photo->files().count() < 2)
        reject();
    else
        readCurrent();
    return true;
}

bool MetadataDialog::writeTemplate()
{
    if (!saveTemplate(templatePath)) {
        reportTemplate(templatePath, true);
        return false;
    }
    changed = false;
    accept();
    return true;
}

// The fields may hold all that one photo says. "Don't ask again" is meant for those that began empty.
void MetadataDialog::askAndWriteAll()
{
    const QString question
        = tr("Are you sure to overwrite IPTC/XMP data for ALL files with the current values of the fields?");
    const QString warning
        = tr("The fields may hold more than you have typed: all others would also get the title, caption "
             "and keywords of \"%1\".")
              .arg(fileNameOfPath(controls.photo->currentPath()));
    if (hidden ? DlgMessage::ask(this, group.toUpper(), question, DlgMessage::OverwriteIptcOfAll, DlgMessage::YesNo)
                == QMessageBox::Ok
               : confirmWarning(this, group.toUpper(), warning + "\n\n" + question))
        writeAll();
}

bool MetadataDialog::writeAll()
{
    if (!checkRequired())
        return false;
    const ItemSelection &files = controls.photo->files();
    if (files.rows().isEmpty()) { // the folder has gone
        ItemProcess::reportFailures(this, { controls.photo->currentPath() });
        return false;
    }
    noteWritten();
    writtenToOne = false;
    const bool isComplete = writeFiles(files, true);
    if (isComplete)
        changed = false;
    readCurrent();
    return isComplete;
}

void MetadataDialog::askAndSaveTemplate()
{
    const QPointer<MetadataDialog> alive = this;
    const bool isXmp = group == "XMP";
    const QString path
        = DlgIptcTemplate::getTemplate(this, AppSettings::instance()->userDataFolder(), true, nullptr, isXmp);
    if (alive && !path.isEmpty() && mayReplace(this, tr("Save template"), path) && !saveTemplate(path))
        reportTemplate(path, true);
}

void MetadataDialog::reportTemplate(const QString &path, bool saving)
{
    const QString text
        = saving ? tr("The template \"%1\" cannot be written.") : tr("The template \"%1\" cannot be read.");
    showMessage(this, tr("Error"), text.arg(path), QMessageBox::Critical);
}

QString MetadataDialog::expandPlaceholder(const QString &placeholder) const
{
    QString text;
    expandTemplateString(
        placeholder, text, TemplateData::forMetadataOf(imagePath, imageInfo ? &imageInfo->info : nullptr));
    return text;
}

#include "moc_metadatadialog.cpp"
