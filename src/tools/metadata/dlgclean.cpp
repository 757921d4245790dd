/*
 * Lets the user choose which metadata to remove from files. `exec` sets the boxes from the stored
 * flags, runs the dialog, stores its state and answers the chosen flags. One table pairs each box
 * with its bit, and both reading and setting go through it.
 */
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
    // A hidden box keeps its stored state and still counts in `chosen`.
    for (QCheckBox *box : { ui->cbAPP, ui->cbOptimize, ui->cbExifThumb })
        box->setVisible(browserMode);
    const auto chosen = [&boxes] {
        int flags = 0;
        for (const auto &[box, bit] : boxes)
            flags |= box->isChecked() ? bit : 0;
        return flags;
    };

    // Both go with the EXIF data. What the user chose for files that keep the rest is stored, and comes back.
    constexpr int partsOfExif = ZOV_CLEAN_THUMBNAIL | ZOV_CLEAN_GPS;
    int ownFlags = storedFlags;
    const auto followExif = [&](bool all) {
        // Must be read before the loop below ticks the dependent boxes, or the user's own choice
        // would be lost.
        if (all)
            ownFlags = chosen();
        for (const auto &[box, bit] : boxes) {
            if (bit & partsOfExif) {
                box->setChecked(all || ownFlags & bit);
                box->setEnabled(!all);
            }
        }
    };
    // Called by hand for the initial state, since the signal is connected only afterwards.
    followExif(ui->cbExif->isChecked());
    // The slot refers to local variables, so its connection has to end with this object when the
    // function returns.
    const QObject untilClosed;
    connect(ui->cbExif, &QCheckBox::toggled, &untilClosed, followExif);

    // The dialog may be deleted while its event loop runs. No member may be touched then.
    const QPointer<DlgClean> alive = this;
    const bool accepted = QDialog::exec() == Accepted;
    if (!alive)
        return 0;

    const int flags = chosen();
    // Size and choices are kept after a cancel, too.
    store->setValue("geometry", saveGeometry());
    // If GPS was off before EXIF was ticked, the answer includes GPS, but it is stored as off.
    store->setValue("flags", ui->cbExif->isChecked() ? (flags & ~partsOfExif) | (ownFlags & partsOfExif) : flags);
    return accepted ? flags : 0;
}

#include "moc_dlgclean.cpp"
