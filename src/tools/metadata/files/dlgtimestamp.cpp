#include "tools/metadata/files/dlgtimestamp.h"

#include "core/appsettings.h"
#include "core/calendarfields.h"
#include "core/settingshelper.h"
#include "items/model/itemdata.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/filewriters.h"
#include "items/operations/itemprocess.h"
#include "metadata/exiftool/exiftool.h"
#include "ui_dlgtimestamp.h"
#include "widgets/diskanswer.h"
#include "widgets/fields/datefields.h"
#include "widgets/formbinder.h"

#include <QSettings>

static Ui::DlgTimestampClass *setUp(QDialog *dialog)
{
    auto *ui = new Ui::DlgTimestampClass;
    ui->setupUi(dialog);
    return ui;
}

DlgTimestamp::DlgTimestamp(QWidget *parent)
    : QDialog(parent)
    , ui(setUp(this))
    , rows{ {
          { ui->cbCreate, ui->lCreate1, ui->lCreate2, TimestampParams::FileCreated, 0x1 },
          { ui->cbModify, ui->lModify1, ui->lModify2, TimestampParams::FileModified, 0x2 },
          { ui->cbExifTaken, ui->lExifTaken1, ui->lExifTaken2, TimestampParams::ExifTaken, 0x4 },
          { ui->cbExifModify, ui->lExifModify1, ui->lExifModify2, TimestampParams::ExifModified, 0x10 },
          { ui->cbExifDigit, ui->lExifDigit1, ui->lExifDigit2, TimestampParams::ExifDigitized, 0x20 },
      } }
{
    ui->photo->setQuickPreview(true);
    ui->photo->setWithEnds(true);
    ui->deSpecific->setDate(QDate::currentDate());
    readWholeDates(this);

    enableWith(ui->rbSpecific, { ui->deSpecific, ui->teSpecific });
    enableWith(ui->rbChoice, { ui->cbChoice, ui->cbDayList, ui->sbAdd, ui->cbHourList, ui->teAdd });
    enableWith(ui->cbCreateEXIF, { ui->cbForce });
    onEveryChange({ ui->rbCurrent, ui->rbSpecific, ui->rbChoice, ui->cbChoice, ui->cbDayList, ui->sbAdd, ui->cbHourList,
                      ui->sbIncr, ui->cbCreateEXIF },
        this, [this] { onUpdateDate(); });
    for (QDateTimeEdit *edit : QList<QDateTimeEdit *>{ ui->deSpecific, ui->teSpecific, ui->teAdd })
        connect(edit, &QDateTimeEdit::dateTimeChanged, this, &DlgTimestamp::onUpdateDate);
    for (const Row &row : rows)
        connect(row.box, &QCheckBox::toggled, this, &DlgTimestamp::onUpdateDate);
    connect(ui->photo, &PhotoStepper::currentChanged, this, &DlgTimestamp::updateCurrent);
    connect(ui->pbWrite, &QPushButton::clicked, this, [this] { write(ui->photo->currentFile()); });
    connect(ui->pbWriteAll, &QPushButton::clicked, this, [this] { write(ui->photo->files()); });
}

DlgTimestamp::~DlgTimestamp() = default;

bool DlgTimestamp::execForSelection(const SelectionSource &source)
{
    const ItemSelection files = source.persistentSelection(SelectionSource::Selected | SelectionSource::ToChange);
    if (files.isEmpty())
        return false;
    for (int i = 0; i < files.count(); ++i)
        places.insert(files.filePath(i), i);
    readSettings();
    showFiles(files);
    const QPointer<DlgTimestamp> alive = this;
    exec();
    if (!alive)
        return false;
    writeSettings();
    return written;
}

TimestampParams DlgTimestamp::parameters() const
{
    TimestampParams params;
    params.mode = ui->rbSpecific->isChecked() ? TimestampParams::SpecificDate
        : ui->rbChoice->isChecked()           ? TimestampParams::DateOfFile
                                              : TimestampParams::CurrentDate;
    params.specific = { ui->deSpecific->date(), ui->teSpecific->time(), Qt::UTC };
    params.source = ui->cbChoice->currentIndex();
    params.daySign = ui->cbDayList->currentIndex();
    params.days = ui->sbAdd->value();
    params.timeSign = ui->cbHourList->currentIndex();
    params.shiftTime = ui->teAdd->time();
    params.increment = ui->sbIncr->value();
    return params;
}

static QString textOf(const QDateTime &date)
{
    const QLocale locale;
    return date.isValid() ? locale.toString(date.date(), QLocale::ShortFormat) + ' '
            + locale.toString(date.time(), locale.timeFormat(QLocale::LongFormat).remove('t').trimmed())
                          : QString();
}

void DlgTimestamp::showFiles(const ItemSelection &files)
{
    ui->pbWriteAll->setVisible(files.count() > 1);
    ui->photo->setFiles(files);
}

void DlgTimestamp::updateCurrent()
{
    const QPointer<DlgTimestamp> alive = this;
    const auto read = askDisk([path = ui->photo->currentPath()] { return readFileDates(path); });
    if (!alive)
        return;
    dates = read.value_or(FileDates());
    onUpdateDate();
}

void DlgTimestamp::onUpdateDate()
{
    const QString newDate = textOf(computeNewDate(parameters(), dates, places.value(ui->photo->currentPath())));
    bool any = false;
    for (const Row &row : rows) {
        const bool isExif = row.source > TimestampParams::FileModified;
        // No call of the system sets the time at which a file was created.
        row.box->setEnabled(row.source != TimestampParams::FileCreated
            && (dates[row.source].isValid() || (isExif && ui->cbCreateEXIF->isChecked())));
        row.oldDate->setText(textOf(dates[row.source]));
        row.newDate->setText(row.box->isChecked() ? newDate : QString());
        any |= row.box->isChecked();
    }
    ui->pbWrite->setEnabled(any);
    ui->pbWriteAll->setEnabled(any);
}

void DlgTimestamp::write(const ItemSelection &files)
{
    if (!datesAreReadable(this))
        return;
    const TimestampParams params = parameters();
    const bool createExif = ui->cbCreateEXIF->isChecked(), force = createExif && ui->cbForce->isChecked();
    const bool modified = ui->cbModify->isChecked(), exifTaken = ui->cbExifTaken->isChecked(),
               exifDigitized = ui->cbExifDigit->isChecked(), exifModified = ui->cbExifModify->isChecked();
    QSet<QString> finished;
    const auto writeFile = [=, places = places, &finished](const QString &path) {
        const FileDates oldDates = readFileDates(path);
        const QDateTime date = computeNewDate(params, oldDates, places.value(path));
        finished.insert(path);
        if (!date.isValid())
            return Written::Nothing;
        NewFileDates newDates;
        if (modified)
            newDates.fileModified = dateTimeOf(calendarFields(date));
        const auto exifDate = [&](bool wanted, TimestampParams::Source source) {
            return wanted && (createExif || oldDates[source].isValid()) ? date : QDateTime();
        };
        newDates.taken = exifDate(exifTaken, TimestampParams::ExifTaken);
        newDates.digitized = exifDate(exifDigitized, TimestampParams::ExifDigitized);
        newDates.modified = exifDate(exifModified, TimestampParams::ExifModified);
        const Written done = writeDates(path, newDates, createExif, force);
        if (done == Written::Failed)
            finished.remove(path);
        return done;
    };
    written = true;
    const QPointer<DlgTimestamp> alive = this;
    const QStringList failed
        = ItemProcess::rewriteFiles(qobject_cast<ItemModel *>(files.model()), files.rows(), writeFile);
    if (!alive)
        return;
    ItemProcess::reportFailures(this, failed);
    if (files.count() < ui->photo->files().count())
        return updateCurrent();
    // Only these stay: a second try would shift the dates of the others once more.
    ItemSelection rest;
    rest.setModel(files.model());
    for (const ItemSelection::Item &file : files) {
        if (file.itemData() && file.itemData()->isRenamable() && !finished.contains(file.filePath()))
            rest.append(file);
    }
    if (rest.isEmpty())
        accept();
    else
        showFiles(rest);
}

void DlgTimestamp::readSettings()
{
    const auto store = AppSettings::instance()->openSettings();
    store->beginGroup("Timestamp");
    restoreDialogSize(this, store->value("geometry").toByteArray());
    const int type = store->value("type", 0).toInt();
    (type == 1 ? ui->rbSpecific : type == 2 ? ui->rbChoice : ui->rbCurrent)->setChecked(true);
    ui->deSpecific->setDate(store->value("date", ui->deSpecific->date()).toDate());
    ui->teSpecific->setTime(store->value("time", QTime(0, 0)).toTime());
    ui->cbChoice->setCurrentIndex(store->value("atype", TimestampParams::ExifTaken).toInt());
    ui->sbAdd->setValue(store->value("add", 0).toInt());
    ui->cbDayList->setCurrentIndex(store->value("aday", 0).toInt());
    ui->cbHourList->setCurrentIndex(store->value("timeFlag", 0).toInt());
    ui->teAdd->setTime(store->value("atime", QTime(0, 0)).toTime());
    ui->cbCreateEXIF->setChecked(store->value("exif", false).toBool());
    ui->cbForce->setChecked(store->value("force", false).toBool());
    ui->sbIncr->setValue(store->value("incr", 0).toInt());
    const int flags = store->value("flags", 0).toInt();
    for (const Row &row : rows)
        row.box->setChecked((flags & row.settingsBit) && row.source != TimestampParams::FileCreated);
}

void DlgTimestamp::writeSettings() const
{
    const auto store = AppSettings::instance()->openSettings();
    store->beginGroup("Timestamp");
    int flags = 0;
    for (const Row &row : rows)
        flags |= row.box->isChecked() ? row.settingsBit : 0;
    const std::pair<const char *, QVariant> values[] = {
        { "geometry", saveGeometry() },
        { "type", parameters().mode },
        { "date", ui->deSpecific->date() },
        { "time", ui->teSpecific->time() },
        { "atype", ui->cbChoice->currentIndex() },
        { "add", ui->sbAdd->value() },
        { "aday", ui->cbDayList->currentIndex() },
        { "timeFlag", ui->cbHourList->currentIndex() },
        { "atime", ui->teAdd->time() },
        { "exif", ui->cbCreateEXIF->isChecked() },
        { "force", ui->cbForce->isChecked() },
        { "incr", ui->sbIncr->value() },
        { "flags", flags },
    };
    for (const auto &[key, value] : values)
        store->setValue(key, value);
}

#include "moc_dlgtimestamp.cpp"
