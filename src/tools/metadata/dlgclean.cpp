#include "tools/metadata/dlgclean.h"

#include "core/appsettings.h"
#include "core/settingshelper.h"
#include "libzov/core/zov.h"
#include "ui_dlgclean.h"

constexpr int defaultFlags
    = ZOV_CLEAN_EXIF | ZOV_CLEAN_IPTC | ZOV_CLEAN_ICC | ZOV_CLEAN_THUMBNAIL | ZOV_CLEAN_XMP | ZOV_CLEAN_OPTIMIZE;

DlgClean::DlgClean(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgCleanClass)
{
    ui->setupUi(this);
}

DlgClean::~DlgClean() = default;

int DlgClean::exec(bool browserMode)
{
    const std::pair<QCheckBox *, int> boxes[] = {
        { ui->cbExif, ZOV_CLEAN_EXIF },
        { ui->cbIptc, ZOV_CLEAN_IPTC },
        { ui->cbIcc, ZOV_CLEAN_ICC },
        { ui->cbExifThumb, ZOV_CLEAN_THUMBNAIL },
        { ui->cbComment, ZOV_CLEAN_COMMENT },
        { ui->cbAPP, ZOV_CLEAN_OTHER },
        { ui->cbXmp, ZOV_CLEAN_XMP },
        { ui->cbGPS, ZOV_CLEAN_GPS },
        { ui->cbOptimize, ZOV_CLEAN_OPTIMIZE },
    };
    const auto store = AppSettings::instance()->openSettings();
    store->beginGroup("Clean");
    restoreDialogSize(this, store->value("geometry").toByteArray());
    const int storedFlags = store->value("flags", defaultFlags).toInt();
    for (const auto &[box, bit] : boxes)
        box->setChecked(storedFlags & bit);
    for (QCheckBox *box : { ui->cbAPP, ui->cbOptimize, ui->cbExifThumb })
        box->setVisible(browserMode);

    const QPointer<DlgClean> alive = this;
    const bool accepted = QDialog::exec() == Accepted;
    if (!alive)
        return 0;

    int flags = 0;
    for (const auto &[box, bit] : boxes)
        flags |= box->isChecked() ? bit : 0;
    store->setValue("geometry", saveGeometry());
    store->setValue("flags", flags);
    return accepted ? flags : 0;
}

#include "moc_dlgclean.cpp"
