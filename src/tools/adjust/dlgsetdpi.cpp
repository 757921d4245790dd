/*
 * Lets the user set the horizontal and vertical resolution of a picture, and shows the print size
 * that follows from it. exec() fills the boxes from the picture, couples them while the link
 * button is down, and writes the values back if the user accepts and something would change.
 */
#include "tools/adjust/dlgsetdpi.h"

#include "core/icons.h"
#include "core/settingshelper.h"
#include "image/bitmap.h"
#include "ui_dlgsetdpi.h"
#include "widgets/formbinder.h"

#include <QPointer>

DlgSetDpi::DlgSetDpi(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgSetDpi>())
{
    ui->setupUi(this);
    const auto showLink
        = [this] { ui->pbLink->setIcon(namedIcon(ui->pbLink->isChecked() ? "link2.png" : "link.png")); };
    connect(ui->pbLink, &QPushButton::toggled, this, showLink);
    showLink();
}

DlgSetDpi::~DlgSetDpi() = default;

void DlgSetDpi::showPrintSize(const QSize &size)
{
    const double x = ui->sbX->value(), y = ui->sbY->value();
    // A zero in either box clears the text, as it can't be divided by. Otherwise 3000 x 1500
    // pixels at 300 x 300 show as 10.00 x 5.00 in.
    if (x <= 0 || y <= 0)
        return ui->lInfo->clear();
    constexpr double centimetresPerInch = 30.479 / 12;
    const double width = size.width() / x, height = size.height() / y;
    ui->lInfo->setText(tr("%1 x %2 in\n%3 x %4 cm")
                           .arg(width, 0, 'f', 2)
                           .arg(height, 0, 'f', 2)
                           .arg(width * centimetresPerInch, 0, 'f', 2)
                           .arg(height * centimetresPerInch, 0, 'f', 2));
}

// False also when the user accepts values that would change nothing; the picture is not touched
// then.
bool DlgSetDpi::exec(Bitmap &image)
{
    SettingsHelper helper("SetDPI");
    helper.addPair({ ui->cbExif, "exif", true });
    helper.addPair({ ui->pbLink, "linked", true });
    restoreDialogState(helper, this);
    // Connected before the boxes are filled, so that filling them already updates the print size.
    onEveryChange({ ui->sbX, ui->sbY }, this, [this, size = image.size()] { showPrintSize(size); });
    ui->sbX->setValue(image.xDpi() > 0 ? image.xDpi() : 72);
    ui->sbY->setValue(image.yDpi() > 0 ? image.yDpi() : 72);
    // Only now: a picture may come with two resolutions. They stay when Return repeats the value.
    const auto link = [this](QSpinBox *edited, QSpinBox *other) {
        // Each connection keeps its own last value, beginning with what the box holds now. With
        // the link on, 300 in one box sets the other to 300. The answer finds 300 in the first box
        // already, so setValue() emits nothing and the exchange ends.
        connect(edited, qOverload<int>(&QSpinBox::valueChanged), other, [=, last = edited->value()](int value) mutable {
            if (std::exchange(last, value) != value && ui->pbLink->isChecked())
                other->setValue(value);
        });
    };
    link(ui->sbX, ui->sbY);
    link(ui->sbY, ui->sbX);

    const QPointer<DlgSetDpi> alive = this;
    const bool accepted = QDialog::exec() == Accepted;
    if (!alive)
        return false;
    saveDialogState(helper);
    const int x = ui->sbX->value(), y = ui->sbY->value();
    // A zero takes the value of the other side: 0 and 300 give 300 x 300. Two zeros give a null
    // point, which is turned down below.
    const QPoint chosen(x ? x : y, y ? y : x);
    int exifX = 0, exifY = 0;
    // The Exif data may hold another resolution than the picture. With the box checked, accepting
    // the picture's own numbers then still counts as a change.
    const bool changesExif = ui->cbExif->isChecked() && zovExifGetResolution(image.metadata(), &exifX, &exifY)
        && chosen != QPoint(exifX, exifY);
    if (!accepted || chosen.isNull() || (chosen == QPoint(image.xDpi(), image.yDpi()) && !changesExif))
        return false;
    // The image may be shared with another tab or with the browser's preview.
    image.detach();
    image.setDpi(chosen.x(), chosen.y(), ui->cbExif->isChecked());
    return true;
}

#include "moc_dlgsetdpi.cpp"
