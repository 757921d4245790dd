#include "tools/metadata/files/dlgeditgps.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/settingshelper.h"
#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/filewriters.h"
#include "items/operations/itemprocess.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmppackets.h"
#include "ui_dlgeditgps.h"
#include "widgets/diskanswer.h"
#include "widgets/fields/typeddate.h"
#include "widgets/notice.h"

#include <QClipboard>
#include <QMessageBox>
#include <QSettings>

static const QLatin1String geometryKey("EditGps/geometry");

DlgEditGps::DlgEditGps(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgEditGps)
{
    ui->setupUi(this);
    ui->photo->setQuickPreview(true);
    linkAngle(ui->sbLatitude, ui->leLatitude, "NS");
    linkAngle(ui->sbLongitude, ui->leLongitude, "EW");
    updateButtons();
    connect(ui->photo, &PhotoStepper::currentChanged, this, &DlgEditGps::updateCurrent);
    connect(ui->sbAltitude, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, [this] { hasAltitude = true; });
    connect(ui->tbCopy, &QToolButton::clicked, this, &DlgEditGps::onCopy);
    connect(ui->tbPaste, &QToolButton::clicked, this, &DlgEditGps::onPaste);
    connect(ui->pbWrite, &QPushButton::clicked, this, [this] { write(ui->photo->currentFile()); });
    connect(ui->pbWriteAll, &QPushButton::clicked, this, [this] { write(ui->photo->files()); });
}

DlgEditGps::~DlgEditGps() = default;

static QString notReadable(const QString &text, const QString &example)
{
    return DlgEditGps::tr("\"%1\" is no position. Please write it like %2.").arg(text, example);
}

// Each field follows the other, but only when the user types into that one.
void DlgEditGps::linkAngle(QDoubleSpinBox *degrees, QLineEdit *text, const char *letters)
{
    const auto showText = [=] { text->setText(sexagesimalText(degrees->value(), letters)); };
    connect(degrees, QOverload<double>::of(&QDoubleSpinBox::valueChanged), text, showText);
    // Who types the longitude of Greenwich changes no number.
    connect(degrees->findChild<QLineEdit *>(), &QLineEdit::textEdited, text, showText);
    connect(text, &QLineEdit::textChanged, this, [=](const QString &shown) {
        const bool isReadable = shown.isEmpty() || degreesOf(shown, letters);
        markUnreadable(text, isReadable ? QString() : notReadable(shown, sexagesimalText(degrees->value(), letters)));
        updateButtons();
    });
    connect(text, &QLineEdit::textEdited, degrees, [=](const QString &typed) {
        const QSignalBlocker noEcho(degrees);
        if (const auto angle = degreesOf(typed, letters))
            degrees->setValue(*angle);
    });
}

void DlgEditGps::updateButtons()
{
    const bool complete = degreesOf(ui->leLatitude->text(), "NS") && degreesOf(ui->leLongitude->text(), "EW");
    ui->pbWrite->setEnabled(complete);
    ui->pbWriteAll->setEnabled(complete);
}

bool DlgEditGps::execForSelection(const SelectionSource &source)
{
    const ItemSelection files = source.persistentSelection(SelectionSource::Selected | SelectionSource::ToChange);
    if (files.isEmpty())
        return false;
    if (!ExifTool::isInstalled()) {
        askUser(this, "ExifTool",
            tr("ExifTool is not installed. Please install it with the software manager of your system."),
            QMessageBox::Abort, QMessageBox::NoButton, QMessageBox::Critical);
        return false;
    }
    ui->pbWriteAll->setVisible(files.count() > 1);
    ui->photo->setFiles(files);
    QSettings &settings = AppSettings::instance()->settings();
    restoreDialogSize(this, settings.value(geometryKey).toByteArray());
    const QPointer<DlgEditGps> alive = this;
    exec();
    if (!alive)
        return false;
    settings.setValue(geometryKey, saveGeometry());
    return written;
}

static bool readPositionOf(const QString &path, double &latitude, double &longitude, double &altitude)
{
    ZovFileInfo file;
    return ZOV::loadInfo(path, file, true)
        && (zovExifGetGpsPosition(file.info.metadata, &latitude, &longitude, &altitude)
            || readPosition(file.info.metadata, latitude, longitude));
}

void DlgEditGps::updateCurrent()
{
    double latitude = 0, longitude = 0, altitude = 0;
    const QPointer<DlgEditGps> alive = this;
    const bool found = readPositionOf(ui->photo->currentPath(), latitude, longitude, altitude);
    if (!alive)
        return;
    ui->sbLatitude->setValue(latitude);
    ui->sbLongitude->setValue(longitude);
    ui->sbAltitude->setValue(altitude);
    hasAltitude = altitude != 0;
    shown = { found ? ui->sbLatitude->value() : qQNaN(), found ? ui->sbLongitude->value() : qQNaN(),
        ui->sbAltitude->value() };
    // Empty texts are no position; 0° N 0° E is one, off the coast of Africa.
    ui->leLatitude->setText(found ? sexagesimalText(latitude, "NS") : QString());
    ui->leLongitude->setText(found ? sexagesimalText(longitude, "EW") : QString());
}

// "48,51.39600000N"
static QString xmpAngle(double degrees, const char *letters)
{
    const double size = qAbs(degrees);
    return QStringLiteral("%1,%2%3").arg(int(size)).arg((size - int(size)) * 60, 0, 'f', 8).arg(letters[degrees < 0]);
}

// Programs that find a position in XMP don't look for it in EXIF.
static bool repeatInXmp(const Position &position, ZOV_METADATA_BLOCK **blocks)
{
    if (XmpMetadata(*blocks).value("exif.GPSLatitude").isEmpty())
        return true;
    QVariantMap fields{ { "exif.GPSLatitude", xmpAngle(position.latitude, "NS") },
        { "exif.GPSLongitude", xmpAngle(position.longitude, "EW") } };
    if (position.altitude) {
        fields["exif.GPSAltitude"] = QStringLiteral("%1/100").arg(qRound(qAbs(*position.altitude) * 100));
        fields["exif.GPSAltitudeRef"] = QString::number(*position.altitude < 0);
    }
    return applyXmpFields(blocks, fields, 0, MyThumbSettings::instance()->metadataOptions);
}

Written writePosition(const QString &path, const Position &position)
{
    const AppSettings *settings = AppSettings::instance();
    const KeptFileStamp stamp(path, settings->metaKeepDate);
    // Finer than the texts show, so that an angle that stays does stay.
    ExifTool::instance()->writeGps(path, sexagesimalText(position.latitude, "NS", 4),
        sexagesimalText(position.longitude, "EW", 4), position.altitude.value_or(qQNaN()), settings->lotherBackup);
    if (!ExifTool::instance()->succeeded())
        return Written::Failed;
    return writeIntoFile(
        path, [&](ZOV_METADATA_BLOCK **blocks) { return repeatInXmp(position, blocks); }, settings->metaKeepDate,
        WriteRepeated);
}

// An angle that nobody has typed may only be there because the shown file has it.
bool DlgEditGps::confirmShownAngles(const Position &position)
{
    const bool keepsLatitude = position.latitude == shown.latitude,
               keepsLongitude = position.longitude == shown.longitude;
    if (!keepsLatitude && !keepsLongitude)
        return true;
    const QPointer<DlgEditGps> alive = this;
    const auto replaces = askDiskForMany(QString(), [=, paths = ui->photo->files().filePaths()](LongWork &work) {
        constexpr double rounding = 1e-6;
        work.count = paths.size();
        return std::any_of(paths.begin(), paths.end(), [&](const QString &path) {
            double latitude = 0, longitude = 0, altitude = 0;
            ++work.done;
            return !work.stop && readPositionOf(path, latitude, longitude, altitude)
                && ((keepsLatitude && qAbs(latitude - position.latitude) > rounding)
                    || (keepsLongitude && qAbs(longitude - position.longitude) > rounding));
        });
    });
    if (!alive || !replaces || !*replaces)
        return alive && replaces;
    return confirmWarning(this, windowTitle(),
               tr("Other files have different positions.\nDo you want to replace them by that of the shown file?"))
        && alive;
}

void DlgEditGps::write(const ItemSelection &files)
{
    Position position{ ui->sbLatitude->value(), ui->sbLongitude->value(), {} };
    const bool several = files.count() > 1;
    if (several && !confirmShownAngles(position))
        return;
    // With a new position, the others keep their altitudes unless the user has typed one.
    const bool isNewPlace = position.latitude != shown.latitude || position.longitude != shown.longitude;
    if (hasAltitude && !(several && isNewPlace && ui->sbAltitude->value() == shown.altitude))
        position.altitude = ui->sbAltitude->value();
    const auto writeFile = [=](const QString &path) { return writePosition(path, position); };
    written = true;
    const QPointer<DlgEditGps> alive = this;
    const QStringList failed
        = ItemProcess::rewriteFiles(qobject_cast<ItemModel *>(files.model()), files.rows(), writeFile);
    if (!alive)
        return;
    ItemProcess::reportFailures(this, failed);
    if (failed.isEmpty() && files.count() == ui->photo->files().count())
        reject();
}

void DlgEditGps::onCopy()
{
    const QLocale plain = QLocale::c();
    const QStringList numbers{ plain.toString(ui->sbLatitude->value(), 'f', 8),
        plain.toString(ui->sbLongitude->value(), 'f', 8), plain.toString(ui->sbAltitude->value(), 'f', 2) };
    QApplication::clipboard()->setText(numbers.join(' '));
}

void DlgEditGps::onPaste()
{
    const QString text = QApplication::clipboard()->text();
    const auto position = positionOf(text);
    if (!position) {
        constexpr int longest = 100; // somebody may have copied a whole page
        showMessage(this, windowTitle(), notReadable(text.left(longest), "48.8566, 2.3522"), QMessageBox::Warning);
        return;
    }
    ui->sbLatitude->setValue(position->latitude);
    ui->sbLongitude->setValue(position->longitude);
    if (position->altitude)
        ui->sbAltitude->setValue(*position->altitude);
    ui->leLatitude->setText(sexagesimalText(ui->sbLatitude->value(), "NS"));
    ui->leLongitude->setText(sexagesimalText(ui->sbLongitude->value(), "EW"));
}

#include "moc_dlgeditgps.cpp"
